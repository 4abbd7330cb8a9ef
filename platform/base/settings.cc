/*
 * Finds a setting in the environment first, then in the file, then in the default. Nothing is kept
 * between calls, so each lookup that gets past the environment reads the file again. Hexadecimal
 * settings take the same way and replace the caller's bytes only as a whole.
 */
#include "platform/base/settings.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/path_service.h"
#include "platform/base/strings.h"

namespace base {
namespace {

constexpr int64_t kLargestFile = 1 << 20;

// The first line with the name wins. Only its first "=" separates: "a = b=c" gives "b=c" for "a".
bool ReadFromFile(std::string_view name, std::string* value) {
  FilePath folder;
  std::string text;
  if (!PathService::Get(DIR_CONFIG, &folder) ||
      !ReadFileToString(folder.Append(L"zenmo/settings.ini"), &text, kLargestFile)) {
    return false;
  }
  for (const std::string& line : SplitString(text, '\n')) {
    size_t equals = line.find('=');
    if (equals == line.npos || line[0] == '#' || line[0] == ';') continue;
    if (TrimWhitespace(std::string_view(line).substr(0, equals)) != name) continue;
    *value = TrimWhitespace(std::string_view(line).substr(equals + 1));
    return true;
  }
  return false;
}

}  // namespace

std::string GetSetting(std::string_view name, std::string_view default_value) {
  // A variable that is set but empty still counts, and hides the file's line.
  if (const char* value = getenv(("ZENMO_" + std::string(name)).c_str())) return value;
  std::string value;
  return ReadFromFile(name, &value) ? value : std::string(default_value);
}

void GetHexSetting(std::string_view name, std::span<uint8_t> bytes) {
  const std::string digits = GetSetting(name, "");
  if (digits.empty()) return;
  std::vector<uint8_t> value;
  // The sizes must agree because the copy writes all of `value`: 32 bytes need exactly 64 digits.
  if (HexStringToBytes(digits, &value) && value.size() == bytes.size()) {
    std::ranges::copy(value, bytes.begin());
    return;
  }
  // Whatever the log's level: nothing else would tell why all data seems damaged.
  std::fprintf(stderr, "zenmo: the setting %s is ignored: it must have %zu hexadecimal digits\n",
               std::string(name).c_str(), 2 * bytes.size());
}

}  // namespace base
