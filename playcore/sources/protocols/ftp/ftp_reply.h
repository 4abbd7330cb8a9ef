// What an FTP server says on the control connection.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

struct FtpReply {
  // Its code is 0 when none comes, or one of more than 64 KiB.
  static FtpReply Read(Connection* control);

  bool IsPositive() const { return code >= 100 && code <= 399; }
  // Of "227 Passive (127,0,0,1,195,80)" and of "229 Extended (|||50000|)".
  std::optional<uint16_t> PassivePort() const;
  std::optional<uint16_t> ExtendedPassivePort() const;
  // Of "213 4096"; 0 when there is none.
  int64_t Size() const;

  int code = 0;
  std::string text;  // of its last line, behind the code
};

}  // namespace playcore
