#include "platform/win32/private_profile.h"

#include <fcntl.h>
#include <sys/file.h>

#include <algorithm>
#include <cerrno>
#include <functional>
#include <optional>
#include <ranges>

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "platform/base/utf16.h"

namespace {

constexpr std::string_view kUtf16Mark = "\xFF\xFE";
constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

struct Line {
  std::string bytes;  // as they stand in the file, with the line end
  std::wstring text;  // trimmed

  bool IsHeader() const { return text.starts_with(L'['); }
  bool IsEntry() const { return !text.empty() && !IsHeader() && !text.starts_with(L';'); }
  std::wstring SectionName() const {
    return base::TrimWhitespace(text.substr(0, text.rfind(L']')).substr(1));
  }
  bool HasKey(std::wstring_view key) const {
    const size_t equals = text.find(L'=');
    return IsEntry() && equals != text.npos &&
           base::EqualsIgnoreCase(base::TrimWhitespace(text.substr(0, equals)),
                                  base::TrimWhitespace(key));
  }
  std::wstring Value() const { return base::TrimWhitespace(text.substr(text.find(L'=') + 1)); }
};

// The lines of one file.
class Profile {
 public:
  using Range = std::ranges::subrange<std::vector<Line>::iterator>;

  explicit Profile(std::string_view bytes) {
    for (std::string_view mark : {kUtf16Mark, kUtf8Mark}) {
      if (bytes.starts_with(mark)) mark_ = mark;
    }
    bytes.remove_prefix(mark_.size());
    if (mark_.empty() && !base::IsStringUTF8(bytes)) code_page_ = 936;
    const std::string feed = Encode(L"\n");
    bytes.remove_suffix(bytes.size() % feed.size());
    for (size_t start = 0, end = 0; end < bytes.size();) {
      end += feed.size();
      const std::string_view line = bytes.substr(start, end - start);
      if (!line.ends_with(feed) && end < bytes.size()) continue;
      const std::wstring text = Decode(line);
      if (start == 0 && text.ends_with(L"\r\n")) line_end_ = L"\r\n";
      lines_.push_back({std::string(line), base::TrimWhitespace(text)});
      start = end;
    }
  }

  const std::vector<Line>& lines() const { return lines_; }

  // The lines below the section's header, without the empty ones at their end.
  std::optional<Range> FindSection(std::wstring_view name) {
    const auto header = std::ranges::find_if(lines_, [name](const Line& line) {
      return line.IsHeader() &&
             base::EqualsIgnoreCase(line.SectionName(), base::TrimWhitespace(name));
    });
    if (header == lines_.end()) return std::nullopt;
    auto end = std::ranges::find_if(header + 1, lines_.end(), &Line::IsHeader);
    while (end[-1].text.empty()) --end;
    return Range(header + 1, end);
  }

  Range FindOrAddSection(std::wstring_view name) {
    if (const std::optional<Range> section = FindSection(name)) return *section;
    Replace({lines_.end(), lines_.end()}, {L"[" + std::wstring(name) + L"]"});
    return {lines_.end(), lines_.end()};
  }

  void Replace(Range old_lines, const std::vector<std::wstring>& texts) {
    auto next = lines_.erase(old_lines.begin(), old_lines.end());
    if (next != lines_.begin() && !next[-1].bytes.ends_with(Encode(L"\n"))) {
      next[-1].bytes += Encode(line_end_);
    }
    for (const std::wstring& text : texts) {
      next = lines_.insert(next, {Encode(text + line_end_), text}) + 1;
    }
  }

  std::string Bytes() const {
    std::string bytes(mark_);
    for (const Line& line : lines_) bytes += line.bytes;
    return bytes;
  }

 private:
  std::wstring Decode(std::string_view bytes) const {
    return mark_ == kUtf16Mark ? base::UTF16LEToWide(bytes)
                               : base::SysMultiByteToWide(bytes, code_page_);
  }

  std::string Encode(std::wstring_view text) const {
    return mark_ == kUtf16Mark ? base::WideToUTF16LE(text)
                               : base::SysWideToMultiByte(text, code_page_);
  }

  std::string_view mark_;
  int code_page_ = 65001;
  std::wstring line_end_ = L"\n";
  std::vector<Line> lines_;
};

Profile Read(const base::FilePath& file) {
  std::string bytes;
  base::ReadFileToString(file, &bytes);
  return Profile(bytes);
}

bool IsOneLine(std::wstring_view text) { return text.find_first_of(L"\r\n") == text.npos; }

bool IsEntry(const std::wstring& text) {
  return IsOneLine(text) && Line{{}, base::TrimWhitespace(text)}.IsEntry();
}

bool EditSection(std::wstring_view section, const base::FilePath& file,
                 const std::function<void(Profile*, Profile::Range)>& edit) {
  if (file.empty() || !IsOneLine(section)) return false;
  // Writers take turns, or one would undo the other's change. The lock is on the folder,
  // since the file gets replaced.
  const base::ScopedFD folder(open(file.DirName().AsUTF8().c_str(), O_RDONLY | O_CLOEXEC));
  while (flock(folder.get(), LOCK_EX) != 0 && errno == EINTR) {
  }
  std::string bytes;
  if (!base::ReadFileToString(file, &bytes) && base::PathExists(file)) return false;
  Profile profile(bytes);
  edit(&profile, profile.FindOrAddSection(section));
  return base::ReplaceFile(file, profile.Bytes());
}

auto FindKey(Profile::Range lines, std::wstring_view key) {
  return std::ranges::find_if(lines, [key](const Line& line) { return line.HasKey(key); });
}

}  // namespace

std::wstring GetPrivateProfileString(std::wstring_view section, std::wstring_view key,
                                     std::wstring_view default_value, const base::FilePath& file) {
  Profile profile = Read(file);
  if (const auto lines = profile.FindSection(section)) {
    const auto line = FindKey(*lines, key);
    if (line != lines->end()) return line->Value();
  }
  return std::wstring(default_value);
}

int GetPrivateProfileInt(std::wstring_view section, std::wstring_view key, int default_value,
                         const base::FilePath& file) {
  const std::wstring text = GetPrivateProfileString(section, key, L"", file);
  if (text.empty()) return default_value;
  int number = 0;
  base::StringToInt(text, &number);
  return number;
}

std::vector<std::wstring> GetPrivateProfileSection(std::wstring_view section,
                                                   const base::FilePath& file) {
  Profile profile = Read(file);
  std::vector<std::wstring> texts;
  for (const Line& line : profile.FindSection(section).value_or(Profile::Range())) {
    if (line.IsEntry()) texts.push_back(line.text);
  }
  return texts;
}

std::vector<std::wstring> GetPrivateProfileSectionNames(const base::FilePath& file) {
  const Profile profile = Read(file);
  std::vector<std::wstring> names;
  for (const Line& line : profile.lines()) {
    if (line.IsHeader()) names.push_back(line.SectionName());
  }
  return names;
}

bool WritePrivateProfileString(std::wstring_view section, std::wstring_view key,
                               std::wstring_view value, const base::FilePath& file) {
  const std::wstring text = std::wstring(key) + L"=" + std::wstring(value);
  if (key.find(L'=') != key.npos || !IsEntry(text)) return false;
  return EditSection(section, file, [&](Profile* profile, Profile::Range lines) {
    const auto line = FindKey(lines, key);
    profile->Replace({line, line == lines.end() ? line : line + 1}, {text});
  });
}

bool WritePrivateProfileSection(std::wstring_view section, const std::vector<std::wstring>& lines,
                                const base::FilePath& file) {
  if (!std::ranges::all_of(lines, &IsEntry)) return false;
  return EditSection(section, file, [&](Profile* profile, Profile::Range old_lines) {
    profile->Replace(old_lines, lines);
  });
}
