#include "setupaid/files/start_menu.h"

#include <filesystem>
#include <optional>
#include <string>

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/md5.h"
#include "platform/base/path_service.h"
#include "platform/base/strings.h"

namespace setupaid {
namespace {

struct Pin {
  base::FilePath target;  // absolute
  base::FilePath entry;
};

std::optional<Pin> LocatePin(const base::FilePath& path) {
  base::FilePath data_folder;
  std::error_code error;
  const std::string target = std::filesystem::absolute(path.AsUTF8(), error).lexically_normal();
  if (error || path == path.BaseName() || !base::PathExists(path) ||
      !base::PathService::Get(base::DIR_APP_DATA, &data_folder)) {
    return std::nullopt;
  }
  const std::string entry = "applications/zenmo-" + base::MD5String(target) + ".desktop";
  return Pin{base::FilePath::FromUTF8(target), data_folder.Append(base::UTF8ToWide(entry))};
}

// As one word of an Exec line, in which nothing is expanded.
std::string QuoteArgument(std::string_view argument) {
  std::string quoted = "\"";
  for (const char c : argument) {
    if (c == '"' || c == '`' || c == '$' || c == '\\') quoted += '\\';
    if (c == '%') quoted += '%';
    quoted += c;
  }
  return quoted + '"';
}

std::string CommandFor(const std::string& program) {
  // Desktops look for the first word before they turn "%%" into "%", and wouldn't find it.
  const bool needs_launcher = program.find('%') != program.npos;
  return (needs_launcher ? "nice -n 0 " : "") + QuoteArgument(program);
}

std::string EscapeValue(std::string_view value) {
  std::string escaped;
  for (const char c : value) {
    switch (c) {
      case '\\': escaped += "\\\\"; break;
      case '\n': escaped += "\\n"; break;
      case '\r': escaped += "\\r"; break;
      case '\t': escaped += "\\t"; break;
      default: escaped += c;
    }
  }
  return escaped;
}

std::optional<std::string> MakeEntry(const base::FilePath& target) {
  constexpr int64_t kLargestEntry = 1 << 20;
  std::string text;
  if (base::EqualsIgnoreCase(target.Extension(), L".desktop")) {
    if (!base::ReadFileToString(target, &text, kLargestEntry)) return std::nullopt;
    return text;
  }
  text = "[Desktop Entry]\nType=Application\nName=" + EscapeValue(target.BaseName().AsUTF8()) +
         "\nExec=" + EscapeValue(CommandFor(target.AsUTF8())) + "\n";
  if (!base::IsStringUTF8(text)) return std::nullopt;
  return text;
}

}  // namespace

bool PinToStartMenu(const base::FilePath& path) {
  const std::optional<Pin> pin = LocatePin(path);
  if (!pin) return false;
  const std::optional<std::string> text = MakeEntry(pin->target);
  return text && base::CreateDirectory(pin->entry.DirName()) &&
         base::ReplaceFile(pin->entry, *text);
}

bool UnpinFromStartMenu(const base::FilePath& path) {
  const std::optional<Pin> pin = LocatePin(path);
  return pin && base::DeleteFile(pin->entry);
}

}  // namespace setupaid
