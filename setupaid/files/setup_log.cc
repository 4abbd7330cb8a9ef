#include "setupaid/files/setup_log.h"

#include <vector>

#include "platform/win32/private_profile.h"
#include "setupaid/files/file_checks.h"
#include "setupaid/frame/text_conversions.h"

namespace setupaid {

std::wstring JoinSetupLog(const base::FilePath& file) {
  constexpr size_t kLongestLog = 8190;
  std::wstring joined;
  for (std::wstring& line : GetPrivateProfileSection(L"SetupLog", file)) {
    if (const size_t blank = line.find(L' '); blank != line.npos) line[blank] = L'_';
    if (!joined.empty()) joined += L'|';
    joined += line;
  }
  return joined.substr(0, kLongestLog);
}

std::wstring EncodeSetupLog(const base::FilePath& file) {
  constexpr size_t kLongestEncodedLog = 8191;
  return UrlEncodeAnsi(JoinSetupLog(file)).substr(0, kLongestEncodedLog);
}

bool TrimIniSection(const base::FilePath& file, std::wstring_view section) {
  constexpr size_t kTooManyLines = 100;
  constexpr size_t kKeptLines = 51;
  if (file.empty() || section.empty()) return false;
  const base::FilePath target = BehindLinks(file);
  std::vector<std::wstring> lines = GetPrivateProfileSection(section, target);
  if (lines.size() < kTooManyLines) return true;
  lines.erase(lines.begin(), lines.end() - kKeptLines);
  return WritePrivateProfileSection(section, lines, target);
}

}  // namespace setupaid
