/*
 * Crashes the process in the way that the script names. FaultAsScripted looks the fault up in a
 * table or in another library, prepares the process as asked, and lets threads run into it
 * together through CallerOfTheFault, so that a known frame lies under the fault. Volatile
 * variables and work placed behind calls keep the compiler from removing or reshaping the crash.
 * With a fault in the script the call doesn't return.
 */
#include "peerhost/testing/scripted_nettrans/faults.h"

#include <dlfcn.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <latch>
#include <map>
#include <stdexcept>

#include "platform/base/native_library.h"
#include "platform/base/thread.h"

// It stays a function of its own, and no sanitizer catches its fault first.
#define FAULTY __attribute__((noipa, no_sanitize("address", "thread", "undefined")))

ZENMO_EXPORT const char* scripted_heap_text;
const char* scripted_heap_text;

// FaultAsScripted looks this function up by its plain name in another library, so the name has to
// stay. The pointer itself is volatile too, so the compiler can't know that it is null.
ZENMO_EXPORT FAULTY void WriteThroughNull() {
  volatile int* volatile pointer = nullptr;
  *pointer = 1;
}

namespace {

using Fault = void (*)();

// It starts as 0, on which Divide and Overflow depend.
volatile int sink;

FAULTY void CallerOfTheFault(Fault fault) {
  fault();
  sink = 0;  // or the call would be a jump
}

FAULTY void Divide() { sink = 7 / sink; }

// The mapping itself succeeds, but its page lies wholly beyond the end of the empty file, so the
// read raises SIGBUS and not SIGSEGV.
FAULTY void ReadBeyondAFile() {
  const int empty = memfd_create("empty", 0);
  sink = *static_cast<int*>(mmap(nullptr, 4096, PROT_READ, MAP_SHARED, empty, 0));
}

FAULTY void FreeTwice() {
  // Too large for the thread's cache, so that the C library aborts with the heap locked.
  void* volatile block = std::malloc(5000);
  std::free(block);
  std::free(block);
  sink = 0;
}

// The read of frame behind the call keeps the recursion from becoming a loop. At 200 bytes or more
// a call, 8 MiB of stack are gone within 41,944 calls.
FAULTY void Overflow() {
  volatile char frame[200];
  frame[0] = 0;
  if (sink == 0) Overflow();
  sink = frame[0];
}

const std::map<std::string, Fault> kFaults = {
    {"write", &WriteThroughNull},
    {"call", nullptr},
    {"divide", &Divide},
    {"illegal", [] { __builtin_trap(); }},
    {"bus", &ReadBeyondAFile},
    {"throw", [] { throw std::runtime_error("nobody catches this"); }},
    {"double free", &FreeTwice},
    {"overflow", &Overflow},
    {"lost", [] { asm volatile("xor %esp, %esp; jmp *%rsp"); }},
};

// For this thread, and all threads and programs that it starts.
void RefusePtrace() {
  // The number of the system call is loaded and compared: ptrace falls through to EPERM, and
  // another number skips one rule to be allowed.
  sock_filter rules[] = {
      BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
      BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_ptrace, 0, 1),
      BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EPERM),
      BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
  };
  const sock_fprog filter = {std::size(rules), rules};
  // Without this an unprivileged process may not install the filter.
  prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
  prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter);
}

FAULTY void UseUpDescriptors() {
  const rlimit few = {64, 64};
  setrlimit(RLIMIT_NOFILE, &few);
  while (dup(STDERR_FILENO) >= 0) {
  }
}

void PutTextOnTheHeap() {
  // Backwards here, so that a test finds it nowhere but on the heap.
  const volatile char* const backwards = "paeh eht no txet";
  char* const text = new char[17]();
  for (int i = 0; i < 16; ++i) text[i] = backwards[15 - i];
  scripted_heap_text = text;
}

bool IsSet(const base::DictionaryValue& script, const char* key) {
  bool set = false;
  script.GetBoolean(key, &set);
  return set;
}

}  // namespace

void FaultAsScripted(const base::DictionaryValue& script) {
  std::string kind, library;
  if (!script.GetString("fault.kind", &kind)) return;
  // An unknown kind throws here, even when a library is named; "call" gives the null pointer that
  // is called later.
  Fault fault = kFaults.at(kind);
  if (script.GetString("fault.library", &library)) {
    fault = reinterpret_cast<Fault>(dlsym(dlopen(library.c_str(), RTLD_NOW), "WriteThroughNull"));
  }
  // Before the threads start, because they inherit the filter from this one.
  if (IsSet(script, "fault.noPtrace")) RefusePtrace();
  PutTextOnTheHeap();
  int count = 1;
  script.GetInteger("fault.threads", &count);
  if (count == 0) CallerOfTheFault(fault);

  const bool no_descriptors = IsSet(script, "fault.noDescriptors");
  // One more than the threads, for the count_down below: with 8 threads the latch waits for 9, so
  // none goes on before the last has its task. The tasks hold the latch by reference, which works
  // because this function never leaves its frame.
  std::latch together(count + 1);
  for (int i = 0; i < count; ++i) {
    auto* const thread = new base::Thread("faulty");  // it never ends
    thread->Start();
    thread->task_runner()->PostTask(FROM_HERE, [&together, fault, no_descriptors] {
      together.arrive_and_wait();
      if (no_descriptors) UseUpDescriptors();
      CallerOfTheFault(fault);
    });
  }
  together.count_down();
  for (;;) pause();
}
