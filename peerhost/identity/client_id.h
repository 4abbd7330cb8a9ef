// The random id of this installation.
#pragma once

#include <string>

// It is kept in the data folder as "<id>|<adapters>". When none of these adapters is there
// any more, the folder was copied to another machine, which gets an id of its own.
class ClientId {
 public:
  // 32 hexadecimal digits, the same for the life of the process, also when the file can't
  // be written. From any thread.
  static std::string Get();

  // What Get does at its first call, with HardwareInfo's list of adapters.
  static std::string LoadOrMake(const std::string& mac_list);
};
