// How a URL request ends. Servers and hosts are told the numbers.
#pragma once

namespace net {

enum Error : int {
  OK = 0,
  ERR_FAILED = -2,  // all that has no number of its own
  ERR_ABORTED = -3,
  ERR_TIMED_OUT = -7,
  ERR_UNEXPECTED = -9,
  ERR_NAME_NOT_RESOLVED = -105,
};

}  // namespace net
