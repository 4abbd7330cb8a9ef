#include "peerhost/crash/dump_ranges.h"

#include <link.h>

#include <algorithm>
#include <cstring>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace crash {
namespace {

using Ranges = std::vector<AddressRange>;

constexpr uint64_t kMostOfAStack = 256 * 1024;
// A function may use so much below the stack pointer.
constexpr uint64_t kRedZone = 128;
// After an overflow the stack pointer lies below its stack, by the size of a frame at most.
constexpr uint64_t kLargestFrame = 1024 * 1024;
// Bounds for tables that the crash may have damaged.
constexpr uint64_t kMostProgramHeaders = 256;
constexpr uint64_t kLargestDynamicSection = 64 * 1024;
constexpr int kMostLinkMaps = 4096;

// 0 when the system doesn't tell.
uint64_t EnvironmentStart(const CrashedProcess& process) {
  // The fields count from 1. The second is the program's name, which may hold anything.
  constexpr size_t kNameField = 2, kEnvironmentField = 50;
  const std::string stat = process.ReadProcFile("stat");
  const std::vector<std::string> fields = base::SplitString(stat.substr(stat.rfind(')') + 1), ' ');
  int64_t address = 0;
  if (fields.size() > kEnvironmentField - kNameField) {
    base::StringToInt64(fields[kEnvironmentField - kNameField], &address);
  }
  return static_cast<uint64_t>(address);
}

void AddStack(const CrashedProcess& process, const user_regs_struct& registers, Ranges* ranges) {
  const uint64_t pointer = registers.rsp;
  const auto stack = std::ranges::find_if(process.mappings(), [pointer](const Mapping& mapping) {
    return mapping.readable && mapping.range.end > pointer;
  });
  if (stack == process.mappings().end() || stack->name == "[heap]" ||
      stack->range.begin > pointer + kLargestFrame) {
    return;
  }
  const uint64_t begin = std::max(stack->range.begin, pointer - std::min(pointer, kRedZone));
  uint64_t end = std::min(stack->range.end, begin + kMostOfAStack);
  if (stack->name == "[stack]") {
    end = std::min(end, EnvironmentStart(process));
  } else if (stack->range.Holds(registers.fs_base)) {
    // The thread's control block tops its stack. The system may have joined a heap to it.
    end = std::min<uint64_t>(end, registers.fs_base);
  }
  if (begin < end) ranges->push_back({begin, end});
}

uint64_t AuxiliaryValue(const std::string& auxv, uint64_t type) {
  Elf64_auxv_t entry;
  for (size_t at = 0; at + sizeof(entry) <= auxv.size(); at += sizeof(entry)) {
    std::memcpy(&entry, &auxv[at], sizeof(entry));
    if (entry.a_type == type) return entry.a_un.a_val;
  }
  return 0;
}

AddressRange FindDynamicSection(const CrashedProcess& process) {
  const std::string auxv = process.ReadProcFile("auxv");
  const uint64_t table = AuxiliaryValue(auxv, AT_PHDR);
  const uint64_t count = std::min(AuxiliaryValue(auxv, AT_PHNUM), kMostProgramHeaders);
  uint64_t load_bias = 0;
  Elf64_Phdr dynamic = {};
  for (uint64_t i = 0; i < count; ++i) {
    const auto header = process.Read<Elf64_Phdr>(table + i * sizeof(Elf64_Phdr));
    if (header && header->p_type == PT_PHDR) load_bias = table - header->p_vaddr;
    if (header && header->p_type == PT_DYNAMIC) dynamic = *header;
  }
  const uint64_t begin = load_bias + dynamic.p_vaddr;
  return {begin, begin + std::min(dynamic.p_memsz, kLargestDynamicSection)};
}

// Adds the object at the address, when it can be read.
template <class T>
std::optional<T> AddObject(const CrashedProcess& process, uint64_t address, Ranges* ranges) {
  const std::optional<T> object = process.Read<T>(address);
  if (object) ranges->push_back({address, address + sizeof(T)});
  return object;
}

// Up to its zero byte and no further: its neighbours are the heap.
void AddString(const CrashedProcess& process, uint64_t address, Ranges* ranges) {
  for (uint64_t size = 1; size <= PATH_MAX; ++size) {
    const std::optional<char> character = process.Read<char>(address + size - 1);
    if (!character) return;
    if (*character == 0) return ranges->push_back({address, address + size});
  }
}

uint64_t AddressOf(const void* pointer) { return reinterpret_cast<uint64_t>(pointer); }

// The way by which a debugger finds the libraries: from the program's dynamic section to
// r_debug, and on along the link maps.
void AddLoaderTables(const CrashedProcess& process, Ranges* ranges) {
  const AddressRange dynamic = FindDynamicSection(process);
  uint64_t debug_address = 0;
  for (uint64_t at = dynamic.begin; at < dynamic.end; at += sizeof(Elf64_Dyn)) {
    const auto entry = AddObject<Elf64_Dyn>(process, at, ranges);
    if (entry && entry->d_tag == DT_DEBUG) debug_address = entry->d_un.d_ptr;
  }
  const auto debug = AddObject<r_debug_extended>(process, debug_address, ranges);
  uint64_t next = debug ? AddressOf(debug->base.r_map) : 0;
  for (int i = 0; next != 0 && i < kMostLinkMaps; ++i) {
    const auto map = AddObject<link_map>(process, next, ranges);
    if (!map) return;
    AddString(process, AddressOf(map->l_name), ranges);
    next = AddressOf(map->l_next);
  }
}

Ranges Join(Ranges ranges) {
  std::ranges::sort(ranges, {}, &AddressRange::begin);
  Ranges joined;
  for (const AddressRange& range : ranges) {
    if (joined.empty() || range.begin > joined.back().end) joined.push_back(range);
    joined.back().end = std::max(joined.back().end, range.end);
  }
  return joined;
}

}  // namespace

Ranges ChooseDumpRanges(const CrashedProcess& process, DumpType type) {
  Ranges ranges;
  for (const ThreadState& thread : process.threads()) AddStack(process, thread.registers, &ranges);
  // The first page holds the build id.
  for (const Module& module : process.modules()) {
    ranges.push_back({module.range.begin, module.range.begin + kPageSize});
  }
  AddLoaderTables(process, &ranges);
  for (const Mapping& mapping : process.mappings()) {
    // The kernel's own library has no file that gdb could read instead.
    if (mapping.name == "[vdso]" ||
        (type == DumpType::kFullMemory && mapping.readable && !mapping.dont_dump)) {
      ranges.push_back(mapping.range);
    }
  }
  return Join(std::move(ranges));
}

}  // namespace crash
