/*
 * Builds the picture of the crashed service from ptrace and /proc. The constructor depends on its
 * order: the other threads are stopped while the members are initialised, then the memory file is
 * opened, and only then is the memory map parsed and the module list drawn from it. Later reads of
 * memory go through that one descriptor, whose validity is also the answer of may_look().
 */
#include "peerhost/crash/crashed_process.h"

#include <elf.h>
#include <fcntl.h>

#include <algorithm>
#include <cstring>

namespace crash {
namespace {

// Brings the signal context's register array into the layout that ptrace fills for the other
// threads, so that all share one type. What isn't set here stays 0.
user_regs_struct FaultRegisters(const CrashRecord& record) {
  using Registers = user_regs_struct;
  constexpr std::pair<int, unsigned long long Registers::*> kPlaces[] = {
      {REG_RAX, &Registers::rax}, {REG_RBX, &Registers::rbx}, {REG_RCX, &Registers::rcx},
      {REG_RDX, &Registers::rdx}, {REG_RSI, &Registers::rsi}, {REG_RDI, &Registers::rdi},
      {REG_RBP, &Registers::rbp}, {REG_RSP, &Registers::rsp}, {REG_R8, &Registers::r8},
      {REG_R9, &Registers::r9},   {REG_R10, &Registers::r10}, {REG_R11, &Registers::r11},
      {REG_R12, &Registers::r12}, {REG_R13, &Registers::r13}, {REG_R14, &Registers::r14},
      {REG_R15, &Registers::r15}, {REG_RIP, &Registers::rip}, {REG_EFL, &Registers::eflags},
  };
  Registers registers = {};
  for (const auto& [index, member] : kPlaces) registers.*member = record.registers[index];
  // The word packs several selectors, with cs in the low 16 bits: 0x002B000000000033 gives 0x33.
  registers.cs = record.registers[REG_CSGSFS] & 0xFFFF;
  registers.orig_rax = ~0ull;  // in no system call
  registers.fs_base = record.thread_pointer;
  return registers;
}

}  // namespace

CrashedProcess::CrashedProcess(const CrashRecord& record)
    : record_(record),
      others_(record.process, record.thread),
      threads_{{record.thread, FaultRegisters(record)}} {
  // After a refusal the descriptor stays invalid, and BeginsElfFile turns to the files on disk.
  if (!others_.was_refused()) memory_.reset(open(ProcPath("mem").c_str(), O_RDONLY | O_CLOEXEC));
  // Appended behind the faulting thread, which must keep index 0 for faulting_thread().
  threads_.insert(threads_.end(), others_.states().begin(), others_.states().end());
  mappings_ = ParseMemoryMap(ReadProcFile("smaps"));
  FindModules();
}

const Module* CrashedProcess::ModuleAt(uint64_t address) const {
  const auto found = std::ranges::find_if(
      modules_, [address](const Module& module) { return module.range.Holds(address); });
  return found == modules_.end() ? nullptr : &*found;
}

bool CrashedProcess::ReadMemory(uint64_t address, void* bytes, size_t size) const {
  // File offsets are signed. A wild address such as 0xFFFFFFFFFF600000 is refused here, before the
  // cast could make it negative.
  return address <= INT64_MAX - size &&
         base::ReadFullyAt(memory_.get(), bytes, size, static_cast<int64_t>(address)) ==
             static_cast<int64_t>(size);
}

std::string CrashedProcess::ReadProcFile(const char* name) const {
  std::string text;
  base::ReadFileToString(base::FilePath::FromUTF8(ProcPath(name)), &text);
  return text;
}

std::string CrashedProcess::ProcPath(const char* name) const {
  return "/proc/" + std::to_string(id()) + "/" + name;
}

bool CrashedProcess::BeginsElfFile(const Mapping& mapping) const {
  if (mapping.file_offset != 0) return false;
  // Zeros don't match the ELF magic, so a read that fails means "no ELF file".
  char magic[SELFMAG] = {};
  if (may_look()) {
    ReadMemory(mapping.range.begin, magic, sizeof(magic));
  } else {
    // O_NONBLOCK keeps the open from waiting if the path names a FIFO.
    const base::ScopedFD file(open(mapping.name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    base::ReadFullyAt(file.get(), magic, sizeof(magic), 0);
  }
  return std::memcmp(magic, ELFMAG, SELFMAG) == 0;
}

void CrashedProcess::FindModules() {
  bool in_module = false;
  for (const Mapping& mapping : mappings_) {
    if (!mapping.is_file()) continue;
    // Mappings at 1000-2000 and 2000-5000 with one path become the module 1000-5000. Unnamed
    // mappings in between don't end it, but another file does. While in_module is true, modules_
    // has a last element.
    if (in_module && mapping.name == modules_.back().path) {
      modules_.back().range.end = mapping.range.end;
    } else if ((in_module = BeginsElfFile(mapping))) {
      modules_.push_back({mapping.range, mapping.name});
    }
  }
}

}  // namespace crash
