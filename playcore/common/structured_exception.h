// A processor fault as a C++ exception, and how the host hears of it.
//
//   try {
//     container->ReadPacket();
//   } catch (const StructuredException& fault) {
//     ReportException(fault);
//   }
#pragma once

#include <exception>
#include <functional>

#include "playcore/include/exception_sink.h"

namespace playcore {

// Thrown on a SETranslatedThread by the instruction at fault.
class StructuredException : public std::exception {
 public:
  StructuredException(const EXCEPTION_RECORD& record, const CONTEXT& context)
      : record_(record), context_(context) {}

  const EXCEPTION_RECORD& record() const { return record_; }
  const CONTEXT& context() const { return context_; }
  const char* what() const noexcept override { return "processor fault"; }

 private:
  EXCEPTION_RECORD record_;
  CONTEXT context_;
};

// Hands a copy to the host's exception sink, if there is one.
void ReportException(const StructuredException& fault);

// From now on the calling thread's faults are thrown, or are left to whoever
// handled them before. Returns what was so until now.
bool TranslateFaultsOfThisThread(bool translate);

// On any thread. False when a fault has ended the work; it has been reported.
bool RunTranslated(const std::function<void()>& work);

}  // namespace playcore
