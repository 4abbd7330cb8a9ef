// Which generation of the system's interfaces the platform layer offers.
#pragma once

namespace base::win {

enum Version {
  VERSION_PRE_XP,
  VERSION_XP,
  VERSION_SERVER_2003,
  VERSION_VISTA,
  VERSION_WIN7,
  VERSION_WIN8,
  VERSION_WIN8_1,
};

inline Version GetVersion() { return VERSION_WIN8_1; }

}  // namespace base::win
