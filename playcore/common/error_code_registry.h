// What the error codes of the player core's modules mean.
//
// A full code holds the module's id above 20 bits of the module's own code.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>

namespace playcore {

struct ErrorMeaning {
  int level;
  int event_type;  // what hosts are told; -1 is recorded only
  const char* message;
};
using ErrorTable = std::map<int, ErrorMeaning>;

class ErrorCodeRegistry {
 public:
  static constexpr int kNotAnnounced = -1;

  static ErrorCodeRegistry* GetInstance();

  // Returns the module's id: 1, 2 ... in the order of their first errors.
  int RegisterModule(std::string name, ErrorTable table);
  // kNotAnnounced also for a code that nobody has registered.
  int GetEventType(int code) const;

  static int FullCode(int module, int code) { return (module & 0x3FF) << 20 | (code & 0xFFFFF); }

 private:
  struct Module {
    std::string name;
    ErrorTable table;
  };
  mutable std::mutex lock_;
  std::map<int, Module> modules_;
};

}  // namespace playcore
