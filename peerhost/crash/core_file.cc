// The file is its ELF header, a program header for the notes and one for each range of
// memory, the notes, and the memory.
#include "peerhost/crash/core_file.h"

#include <elf.h>
#include <fcntl.h>
#include <sys/procfs.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace crash {
namespace {

template <class T>
std::string BytesOf(const T& object) {
  return std::string(reinterpret_cast<const char*>(&object), sizeof(object));
}

std::string Padded(std::string bytes) {
  bytes.resize((bytes.size() + 3) / 4 * 4);
  return bytes;
}

std::string Note(uint32_t type, const std::string& content) {
  constexpr char kOwner[] = "CORE";
  return BytesOf(Elf64_Nhdr{sizeof(kOwner), static_cast<uint32_t>(content.size()), type}) +
         Padded(BytesOf(kOwner)) + Padded(content);
}

std::string ThreadNote(const ThreadState& thread, int signal) {
  elf_prstatus status;
  std::memset(&status, 0, sizeof(status));
  status.pr_info.si_signo = signal;
  status.pr_cursig = static_cast<short>(signal);
  status.pr_pid = thread.id;
  static_assert(sizeof(status.pr_reg) == sizeof(thread.registers));
  std::memcpy(status.pr_reg, &thread.registers, sizeof(status.pr_reg));
  return Note(NT_PRSTATUS, BytesOf(status));
}

// The count and the size of a page; begin, end and first page of each mapping; their paths.
std::string FileNote(const std::vector<Mapping>& mappings) {
  uint64_t count = 0;
  std::string table, paths;
  for (const Mapping& mapping : mappings) {
    if (!mapping.is_file()) continue;
    ++count;
    table += BytesOf(mapping.range) + BytesOf(mapping.file_offset / kPageSize);
    paths += mapping.name + '\0';
  }
  return Note(NT_FILE, BytesOf(count) + BytesOf(kPageSize) + table + paths);
}

// gdb selects the first thread, and gives the signal's note to the thread before it.
std::string Notes(const CrashedProcess& process) {
  const int signal = process.signal().si_signo;  // in every thread's note, as the kernel has it
  std::string notes = ThreadNote(process.faulting_thread(), signal) +
                      Note(NT_SIGINFO, BytesOf(process.signal())) +
                      Note(NT_AUXV, process.ReadProcFile("auxv")) + FileNote(process.mappings());
  for (size_t i = 1; i < process.threads().size(); ++i) {
    notes += ThreadNote(process.threads()[i], signal);
  }
  return notes;
}

Elf64_Ehdr ElfHeader(size_t segments) {
  Elf64_Ehdr header = {};
  std::memcpy(header.e_ident, ELFMAG, SELFMAG);
  header.e_ident[EI_CLASS] = ELFCLASS64;
  header.e_ident[EI_DATA] = ELFDATA2LSB;
  header.e_ident[EI_VERSION] = EV_CURRENT;
  header.e_type = ET_CORE;
  header.e_machine = EM_X86_64;
  header.e_version = EV_CURRENT;
  header.e_phoff = sizeof(Elf64_Ehdr);
  header.e_ehsize = sizeof(Elf64_Ehdr);
  header.e_phentsize = sizeof(Elf64_Phdr);
  header.e_phnum = static_cast<uint16_t>(segments);
  return header;
}

// All that comes before the memory.
std::string Head(const std::vector<AddressRange>& ranges, const std::string& notes) {
  const size_t segments = 1 + ranges.size();
  uint64_t offset = sizeof(Elf64_Ehdr) + segments * sizeof(Elf64_Phdr);
  std::string head = BytesOf(ElfHeader(segments));
  head += BytesOf(Elf64_Phdr{PT_NOTE, 0, offset, 0, 0, notes.size(), 0, 4});
  offset += notes.size();
  for (const AddressRange& range : ranges) {
    head += BytesOf(
        Elf64_Phdr{PT_LOAD, PF_R | PF_W, offset, range.begin, 0, range.size(), range.size(), 1});
    offset += range.size();
  }
  return head + notes;
}

// Pages of zeros, as most of a stack is, and those that can't be read become holes.
bool CopyMemory(const CrashedProcess& process, const AddressRange& range, int file) {
  static constexpr char kZeros[kPageSize] = {};
  char page[kPageSize];
  for (uint64_t at = range.begin, size; at < range.end; at += size) {
    size = std::min(range.end - at, kPageSize - at % kPageSize);
    const bool has_data =
        process.ReadMemory(at, page, size) && std::memcmp(page, kZeros, size) != 0;
    const bool copied = has_data ? base::WriteFully(file, page, size)
                                 : lseek(file, static_cast<off_t>(size), SEEK_CUR) >= 0;
    if (!copied) return false;
  }
  return true;
}

bool WriteContents(const CrashedProcess& process, DumpType type, int file) {
  std::vector<AddressRange> ranges = ChooseDumpRanges(process, type);
  ranges.resize(std::min<size_t>(ranges.size(), PN_XNUM - 2));  // e_phnum has 16 bits
  const std::string head = Head(ranges, Notes(process));
  if (!base::WriteFully(file, head.data(), head.size())) return false;
  for (const AddressRange& range : ranges) {
    if (!CopyMemory(process, range, file)) return false;
  }
  return ftruncate(file, lseek(file, 0, SEEK_CUR)) == 0;  // it may end with a hole
}

}  // namespace

bool WriteCoreFile(const CrashedProcess& process, DumpType type, const base::FilePath& path) {
  // In any case, or an older dump would be uploaded for this crash.
  base::DeleteFile(path);
  if (!process.may_look()) return false;
  base::ScopedFD file(open(path.AsUTF8().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
  if (!file.is_valid()) return false;
  // Some file systems tell of a full disk only at the close.
  if (WriteContents(process, type, file.get()) && close(file.release()) == 0) return true;
  base::DeleteFile(path);
  return false;
}

}  // namespace crash
