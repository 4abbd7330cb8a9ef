/*
 * Follows the faulting thread's stack with libdwfl and hashes where its frames lie. The walk
 * starts from the registers of the fault, and libdwfl fetches the thread, its registers and its
 * memory through callbacks that share one Walk. Program counters outside all modules are dropped,
 * the others are made relative to their module, and the fault's own place is added last.
 */
#include "peerhost/crash/stack_hash.h"

#include <elfutils/libdwfl.h>

#include <memory>

#include "platform/base/md5.h"

namespace crash {
namespace {

// Ends a walk that a damaged stack would keep going.
constexpr size_t kMostFrames = 1 << 20;

// What libdw's callbacks share.
struct Walk {
  const CrashedProcess& process;
  user_regs_struct registers;
  std::vector<uint64_t> frames = {};  // their program counters
};

// The search for debug files could ask servers on the network.
int FindNoDebugFile(Dwfl_Module*, void**, const char*, Dwarf_Addr, const char*, const char*,
                    GElf_Word, char**) {
  return -1;
}

// Offers the faulting thread alone. The context is null on the first call and set from then on, so
// the second call returns 0, which ends the list.
pid_t NextThread(Dwfl*, void* walk, void** thread_context) {
  if (*thread_context) return 0;
  *thread_context = walk;
  return static_cast<Walk*>(walk)->process.faulting_thread().id;
}

bool ReadWord(Dwfl*, Dwarf_Addr address, Dwarf_Word* word, void* walk) {
  return static_cast<Walk*>(walk)->process.ReadMemory(address, word, sizeof(*word));
}

bool SetRegisters(Dwfl_Thread* thread, void* walk) {
  const user_regs_struct& r = static_cast<Walk*>(walk)->registers;
  // DWARF numbers the x86-64 registers in its own way: rdx is 1, rcx 2 and rbx 3. Number 16 is the
  // return address, for which rip stands.
  const Dwarf_Word in_dwarf_order[] = {r.rax, r.rdx, r.rcx, r.rbx, r.rsi, r.rdi, r.rbp, r.rsp, r.r8,
                                       r.r9,  r.r10, r.r11, r.r12, r.r13, r.r14, r.r15, r.rip};
  return dwfl_thread_state_registers(thread, 0, std::size(in_dwarf_order), in_dwarf_order);
}

int AddFrame(Dwfl_Frame* frame, void* walk) {
  std::vector<uint64_t>& frames = static_cast<Walk*>(walk)->frames;
  Dwarf_Addr counter;
  // Aborting loses nothing, as the frames found so far are already in the Walk.
  if (!dwfl_frame_pc(frame, &counter, nullptr) || counter == 0) return DWARF_CB_ABORT;
  frames.push_back(counter);
  return frames.size() < kMostFrames ? DWARF_CB_OK : DWARF_CB_ABORT;
}

// The program counters from these registers outwards, as far as the stack can be followed.
std::vector<uint64_t> Unwind(const CrashedProcess& process, const user_regs_struct& registers) {
  Dwfl_Callbacks files = {};
  files.find_elf = &dwfl_linux_proc_find_elf;
  files.find_debuginfo = &FindNoDebugFile;
  Dwfl_Thread_Callbacks state = {};
  state.next_thread = &NextThread;
  state.memory_read = &ReadWord;
  state.set_initial_registers = &SetRegisters;

  // Declared before dwfl and so destroyed after it, because the session keeps a pointer to it.
  Walk walk{process, registers};
  const std::unique_ptr<Dwfl, void (*)(Dwfl*)> dwfl(dwfl_begin(&files), &dwfl_end);
  // The order matters: the modules are reported and the report is closed before the thread state
  // is attached. If a step fails, no frame is walked.
  if (dwfl && process.may_look() && dwfl_linux_proc_report(dwfl.get(), process.id()) == 0 &&
      dwfl_report_end(dwfl.get(), nullptr, nullptr) == 0 &&
      dwfl_attach_state(dwfl.get(), nullptr, process.id(), &state, &walk)) {
    dwfl_getthread_frames(dwfl.get(), process.faulting_thread().id, &AddFrame, &walk);
  }
  // The result is never empty, and WalkFaultingStack relies on that when it writes frames[0].
  if (walk.frames.empty()) walk.frames.push_back(registers.rip);
  return std::move(walk.frames);
}

std::vector<uint64_t> WalkFaultingStack(const CrashedProcess& process) {
  user_regs_struct registers = process.faulting_thread().registers;
  if (process.ModuleAt(registers.rip)) return Unwind(process, registers);

  // A call through a bad pointer, which has left its return address on top of the stack.
  const std::optional<uint64_t> return_address = process.Read<uint64_t>(registers.rsp);
  if (!return_address) return {};
  registers.rsp += sizeof(*return_address);
  // For a return address of 0x401005 the unwinder looks up 0x401004, which still belongs to the
  // call.
  registers.rip = *return_address - 1;  // inside the call, which may end its function
  std::vector<uint64_t> frames = Unwind(process, registers);
  // The first frame gets the unshifted address back, like the return addresses further out.
  frames[0] = *return_address;
  return frames;
}

}  // namespace

std::optional<std::string> HashFaultingStack(const CrashedProcess& process) {
  std::vector<uint64_t> offsets;
  for (uint64_t frame : WalkFaultingStack(process)) {
    const Module* const module = process.ModuleAt(frame);
    // A frame at 0x7F0000001234 in a module that begins at 0x7F0000000000 counts as 0x1234.
    if (module) offsets.push_back(frame - module->range.begin);
  }
  if (offsets.empty()) return std::nullopt;

  const uint64_t fault = process.faulting_thread().registers.rip;
  const Module* const module = process.ModuleAt(fault);
  // Outside all modules the address itself goes in, so a call through a null pointer adds 0.
  offsets.push_back(fault - (module ? module->range.begin : 0));
  base::MD5Digest digest;
  base::MD5Sum(offsets.data(), offsets.size() * sizeof(offsets[0]), &digest);
  return base::MD5DigestToBase16(digest);
}

}  // namespace crash
