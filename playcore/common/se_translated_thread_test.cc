/*
 * Causes real processor faults and checks where they end up. On a SETranslatedThread the fault
 * unwinds the task as an exception, ReportException passes a record to the registered sink, and
 * the test reads the exception code there. The death tests fault on a thread without translation,
 * where the process must end or the handler that was there earlier must be called. Another test
 * has a sink that takes back its registration during its own call.
 */
#include "playcore/common/se_translated_thread.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include "common/unknown.h"
#include "platform/base/location.h"
#include "playcore/common/structured_exception.h"

namespace playcore {
namespace {

class Sink : public zenmo::ImplementsOn<zenmo::Unknown, IExceptionSink> {
 public:
  void OnException(IExceptionRecord* record) override { last = record; }
  scoped_refptr<IExceptionRecord> last;
};

// The variables themselves are volatile, so the compiler must load their values at run time and
// can't reason the faults away.
int* volatile nowhere = nullptr;
void (*volatile no_function)() = nullptr;
volatile int zero = 0;
volatile int result;

// A sanitizer would see the faults coming.
#define FAULTY __attribute__((no_sanitize("undefined")))
FAULTY void Read() { result = *nowhere; }
FAULTY void Write() { *nowhere = 1; }
FAULTY void Call() {
  no_function();
  // Work after the call keeps it from becoming a plain jump, so the return address that UndoCall
  // finds on the stack lies in this function.
  result = 0;
}
FAULTY void Divide() { result = 1 / zero; }

TEST(SETranslatedThread, SurvivesFaultsAndTellsTheHost) {
  const struct {
    const char* what;
    void (*fault)();
    DWORD code;
  } cases[] = {
      {"null pointer", &Read, EXCEPTION_ACCESS_VIOLATION},
      {"write to a null pointer", &Write, EXCEPTION_ACCESS_VIOLATION},
      {"call through a null pointer", &Call, EXCEPTION_ACCESS_VIOLATION},
      {"division by zero", &Divide, EXCEPTION_INT_DIVIDE_BY_ZERO},
  };
  auto sink = zenmo::Make<Sink>();
  SetExceptionSink(sink.get());
  SETranslatedThread thread("faulty");
  thread.Start();
  bool unwound = false;
  for (const auto& c : cases) {
    // The captured references stay good because Stop, below, returns only when the task is done.
    thread.message_loop()->PostTask(FROM_HERE, [&c, &unwound] {
      struct Unwinding {
        bool* done;
        // Shows that the exception ran the destructors between the fault and the catch.
        ~Unwinding() { *done = true; }
      };
      try {
        Unwinding cleans_up{&unwound};
        c.fault();
      } catch (const StructuredException& fault) {
        ReportException(fault);
      }
    });
    thread.Stop();  // runs the task first
    SCOPED_TRACE(c.what);
    EXPECT_TRUE(std::exchange(unwound, false));
    ASSERT_TRUE(sink->last);
    EXPECT_EQ(sink->last->GetExceptionPointers()->ExceptionRecord->ExceptionCode, c.code);
    // Without this a fault that went unreported in the next case would pass with the old record.
    sink->last = nullptr;
    thread.Start();
  }
  thread.Stop();
  // The one reference left is `sink` itself; a higher count would mean that a report had kept one.
  EXPECT_EQ(ClearExceptionSink(sink.get()), 1u);
}

class LeavingSink : public zenmo::ImplementsOn<zenmo::Unknown, IExceptionSink> {
 public:
  explicit LeavingSink(bool* gone) : gone_(gone) {}
  ~LeavingSink() override { *gone_ = true; }

  void OnException(IExceptionRecord*) override {
    // Copied first, because the member couldn't be read any more if the next call destroyed this
    // object.
    bool* const gone = gone_;
    ClearExceptionSink(this);
    EXPECT_FALSE(*gone);
  }

 private:
  bool* const gone_;
};

TEST(ExceptionSink, IsKeptWhileItIsCalled) {
  bool gone = false;
  // The temporary reference ends with this statement, so the registration alone keeps the sink.
  // ReportException must hold one of its own until OnException returns.
  SetExceptionSink(zenmo::Make<LeavingSink>(&gone).get());
  ReportException(StructuredException(EXCEPTION_RECORD(), CONTEXT()));
  EXPECT_TRUE(gone);
}

TEST(SETranslatedThreadDeathTest, LeavesOtherThreadsAlone) {
  EXPECT_DEATH(
      {
        SETranslatedThread thread("innocent");
        thread.Start();
        Read();
      },
      "");
}

TEST(SETranslatedThreadDeathTest, LeavesTheirFaultsToTheHostsHandler) {
  // A fresh process, in which the host's handler is there first.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // Code 7 comes from the handler set by signal(). It has to be installed before Start first
  // reaches the FaultHandler, which remembers it and passes on the main thread's fault.
  EXPECT_EXIT(
      {
        signal(SIGSEGV, [](int) { _exit(7); });
        SETranslatedThread thread("innocent");
        thread.Start();
        thread.Stop();
        Read();
      },
      testing::ExitedWithCode(7), "");
}

}  // namespace
}  // namespace playcore
