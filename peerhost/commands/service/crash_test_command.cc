#include "peerhost/commands/service/crash_test_command.h"

#include <cstdlib>
#include <stdexcept>

#include "platform/base/settings.h"

namespace transfer {
namespace {

enum Command { kBadWrite = 1, kAbort = 2, kThrow = 4, kIllegalInstruction = 5 };

// A sanitizer would end the process in its own way.
[[gnu::noinline, gnu::no_sanitize("address", "thread", "undefined")]] void WriteToBadAddress() {
  volatile int* volatile nowhere = nullptr;
  *nowhere = 1;
}

}  // namespace

void CrashTest::ExceptionTest(const Request& request) {
  if (base::GetSetting("CRASH_TEST", "") != "1") return;
  switch (request.Integer("command", -1)) {
    case kBadWrite: return WriteToBadAddress();
    case kAbort: std::abort();
    case kThrow: throw std::runtime_error("the host has asked for a crash");
    case kIllegalInstruction: __builtin_trap();
  }
}

}  // namespace transfer
