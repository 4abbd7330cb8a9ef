#include "playcore/common/structured_exception.h"

#include <pthread.h>
#include <signal.h>
#include <ucontext.h>

#include <iterator>
#include <mutex>

#include "common/unknown.h"
#include "platform/base/at_exit.h"
#include "platform/base/native_library.h"

namespace playcore {
namespace {

constexpr int kFaultSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL};

void OnFault(int signal, siginfo_t* info, void* context);

// Takes the process's fault signals for as long as the library is loaded.
class FaultHandler {
 public:
  FaultHandler() {
    pthread_key_create(&translated_, nullptr);
    struct sigaction action = {};
    action.sa_sigaction = &OnFault;
    // The handler may be left by an exception, which wouldn't unblock signals.
    action.sa_flags = SA_SIGINFO | SA_NODEFER | SA_ONSTACK;
    for (size_t i = 0; i < std::size(kFaultSignals); ++i) {
      sigaction(kFaultSignals[i], &action, &previous_[i]);
    }
  }
  ~FaultHandler() {
    for (size_t i = 0; i < std::size(kFaultSignals); ++i) {
      struct sigaction current;
      sigaction(kFaultSignals[i], nullptr, &current);
      if (current.sa_sigaction == &OnFault) sigaction(kFaultSignals[i], &previous_[i], nullptr);
    }
    pthread_key_delete(translated_);
  }

  // Whether the calling thread's faults are thrown.
  bool IsTranslated() const { return pthread_getspecific(translated_) != nullptr; }
  void SetTranslated(bool translated) {
    pthread_setspecific(translated_, translated ? this : nullptr);
  }

  void CallPrevious(int signal, siginfo_t* info, void* context) const {
    const struct sigaction& previous = previous_[IndexOf(signal)];
    if (previous.sa_flags & SA_SIGINFO) {
      previous.sa_sigaction(signal, info, context);
    } else if (previous.sa_handler != SIG_DFL && previous.sa_handler != SIG_IGN) {
      previous.sa_handler(signal);
    } else {
      // The instruction runs again and ends the process; a signal that somebody
      // sent has to be sent again.
      sigaction(signal, &previous, nullptr);
      if (info->si_code <= 0) raise(signal);
    }
  }

 private:
  static size_t IndexOf(int signal) {
    size_t i = 0;
    while (kFaultSignals[i] != signal) ++i;
    return i;
  }

  // A thread_local variable of a library may be allocated at its first use,
  // which a signal handler can't do.
  pthread_key_t translated_;
  struct sigaction previous_[std::size(kFaultSignals)];
};

DWORD ExceptionCode(int signal, int code) {
  switch (signal) {
    case SIGFPE:
      return code == FPE_INTDIV || code == FPE_INTOVF ? EXCEPTION_INT_DIVIDE_BY_ZERO
                                                      : EXCEPTION_FLT_INVALID_OPERATION;
    case SIGILL: return EXCEPTION_ILLEGAL_INSTRUCTION;
    default: return EXCEPTION_ACCESS_VIOLATION;
  }
}

// After a call to an address without code nothing can be unwound from there: the
// fault becomes one of the calling instruction.
void UndoCall(mcontext_t* registers) {
  const greg_t return_address = *reinterpret_cast<const greg_t*>(registers->gregs[REG_RSP]);
  registers->gregs[REG_RIP] = return_address - 1;
  registers->gregs[REG_RSP] += sizeof(greg_t);
}

void OnFault(int signal, siginfo_t* info, void* context) {
  bool from_the_processor = info->si_code > 0;
  auto* handler = base::LazyInstance<FaultHandler>::Get();
  if (!handler->IsTranslated() || !from_the_processor) {
    return handler->CallPrevious(signal, info, context);
  }
  mcontext_t* interrupted = &static_cast<ucontext_t*>(context)->uc_mcontext;
  CONTEXT registers = *interrupted;
  registers.fpregs = nullptr;  // they lie in this handler's frame
  const bool is_access = signal == SIGSEGV || signal == SIGBUS;
  if (is_access && info->si_addr == reinterpret_cast<void*>(registers.gregs[REG_RIP])) {
    UndoCall(interrupted);
  }
  throw StructuredException({ExceptionCode(signal, info->si_code),
                             reinterpret_cast<void*>(registers.gregs[REG_RIP]), info->si_addr},
                            registers);
}

// What the host gets: it may outlive the exception.
class ExceptionRecord : public zenmo::ImplementsOn<zenmo::Unknown, IExceptionRecord> {
 public:
  explicit ExceptionRecord(const StructuredException& fault)
      : record_(fault.record()), context_(fault.context()) {}

  EXCEPTION_POINTERS* GetExceptionPointers() override { return &pointers_; }

 private:
  EXCEPTION_RECORD record_;
  CONTEXT context_;
  EXCEPTION_POINTERS pointers_{&record_, &context_};
};

struct {
  std::mutex mutex;
  IExceptionSink* sink = nullptr;  // the host gives its reference back
} registered;

void SetRegistered(IExceptionSink* sink) {
  std::lock_guard hold(registered.mutex);
  registered.sink = sink;
}

}  // namespace

bool TranslateFaultsOfThisThread(bool translate) {
  auto* handler = base::LazyInstance<FaultHandler>::Get();
  bool before = handler->IsTranslated();
  handler->SetTranslated(translate);
  return before;
}

bool RunTranslated(const std::function<void()>& work) {
  struct Translation {
    const bool before = TranslateFaultsOfThisThread(true);
    ~Translation() { TranslateFaultsOfThisThread(before); }
  } translation;
  try {
    work();
    return true;
  } catch (const StructuredException& fault) {
    ReportException(fault);
    return false;
  }
}

void ReportException(const StructuredException& fault) {
  scoped_refptr<IExceptionSink> sink;  // the host may clear it during the call
  {
    std::lock_guard hold(registered.mutex);
    sink = registered.sink;
  }
  if (sink) sink->OnException(zenmo::Make<ExceptionRecord>(fault).get());
}

}  // namespace playcore

ZENMO_EXPORT ULONG SetExceptionSink(IExceptionSink* sink) {
  ULONG references = sink->AddRef();
  playcore::SetRegistered(sink);
  return references;
}
ZENMO_ORDINAL(8, SetExceptionSink)

ZENMO_EXPORT ULONG ClearExceptionSink(IExceptionSink* sink) {
  playcore::SetRegistered(nullptr);
  return sink->Release();
}
ZENMO_ORDINAL(9, ClearExceptionSink)
