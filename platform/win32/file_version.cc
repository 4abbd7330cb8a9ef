#include "platform/win32/file_version.h"

#include <fcntl.h>
#include <gelf.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "platform/base/files.h"
#include "platform/base/values.h"

namespace {

// The text of the section's first note; empty when there is none.
std::string ReadPackageNote(Elf* elf) {
  size_t names;
  if (elf_getshdrstrndx(elf, &names) != 0) return {};
  for (Elf_Scn* section = nullptr; (section = elf_nextscn(elf, section));) {
    GElf_Shdr header;
    if (!gelf_getshdr(section, &header)) continue;
    const char* const name = elf_strptr(elf, names, header.sh_name);
    if (!name || std::strcmp(name, ".note.package") != 0) continue;

    Elf_Data* const data = elf_getdata(section, nullptr);
    GElf_Nhdr note;
    size_t owner_offset, text_offset;
    if (!data || gelf_getnote(data, 0, &note, &owner_offset, &text_offset) == 0) return {};
    const char* const text = static_cast<const char*>(data->d_buf) + text_offset;
    return std::string(text, strnlen(text, note.n_descsz));
  }
  return {};
}

std::array<uint16_t, 4> LeadingNumbers(std::wstring_view text) {
  std::array<uint16_t, 4> fields = {};
  size_t index = 0;
  for (wchar_t c : text) {
    if (c >= L'0' && c <= L'9') {
      fields[index] = static_cast<uint16_t>(std::min(fields[index] * 10 + (c - L'0'), 0xFFFF));
    } else if (c != L'.' || ++index == fields.size()) {
      break;
    }
  }
  return fields;
}

}  // namespace

std::optional<FileVersion> GetFileVersion(const base::FilePath& path) {
  static const bool library_ready = elf_version(EV_CURRENT) != EV_NONE;
  // A named pipe would hold up the caller.
  const base::ScopedFD file(open(path.AsUTF8().c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  if (!library_ready || !file.is_valid()) return std::nullopt;
  const std::unique_ptr<Elf, int (*)(Elf*)> elf(elf_begin(file.get(), ELF_C_READ, nullptr),
                                                &elf_end);
  if (!elf) return std::nullopt;

  const std::unique_ptr<base::Value> json = base::JSONReader::Read(ReadPackageNote(elf.get()));
  FileVersion version;
  if (!json || !json->AsDictionary() ||
      !json->AsDictionary()->GetString("version", &version.text)) {
    return std::nullopt;
  }
  version.fields = LeadingNumbers(version.text);
  return version;
}
