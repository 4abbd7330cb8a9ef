// The crashed service, as the reporter sees it from outside.
#pragma once

#include <optional>

#include "peerhost/crash/crash_record.h"
#include "peerhost/crash/memory_map.h"
#include "peerhost/crash/stopped_threads.h"
#include "platform/base/files.h"

namespace crash {

inline constexpr uint64_t kPageSize = 4096;

// The process stands still while this lives. Nothing that is read from its memory can be
// trusted.
class CrashedProcess {
 public:
  explicit CrashedProcess(const CrashRecord& record);

  pid_t id() const { return record_.process; }
  const siginfo_t& signal() const { return record_.signal; }

  // False where the system forbids ptrace: then no memory can be read, and only the faulting
  // thread is known.
  bool may_look() const { return memory_.is_valid(); }

  // With the registers of the fault, not those of the handler.
  const ThreadState& faulting_thread() const { return threads_[0]; }
  // The faulting one first.
  const std::vector<ThreadState>& threads() const { return threads_; }

  const std::vector<Mapping>& mappings() const { return mappings_; }
  const std::vector<Module>& modules() const { return modules_; }
  // Null when none holds the address.
  const Module* ModuleAt(uint64_t address) const;

  // False unless all bytes could be read.
  bool ReadMemory(uint64_t address, void* bytes, size_t size) const;
  template <class T>
  std::optional<T> Read(uint64_t address) const {
    T value;
    return ReadMemory(address, &value, sizeof(value)) ? std::optional(value) : std::nullopt;
  }

  // "auxv", "stat" or another file of /proc/<pid>; empty when it can't be read.
  std::string ReadProcFile(const char* name) const;

 private:
  std::string ProcPath(const char* name) const;
  bool BeginsElfFile(const Mapping& mapping) const;
  void FindModules();

  const CrashRecord& record_;
  const StoppedThreads others_;
  base::ScopedFD memory_;
  std::vector<ThreadState> threads_;
  std::vector<Mapping> mappings_;
  std::vector<Module> modules_;
};

}  // namespace crash
