#include "setupaid/files/gbk_conversion.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <string>

#include "common/gbk.h"
#include "platform/base/utf16.h"
#include "setupaid/files/file_checks.h"

namespace setupaid {
namespace {

std::string ToMarkedUtf16(std::wstring_view text) { return "\xFF\xFE" + base::WideToUTF16LE(text); }

bool ConvertGbkFile(const base::FilePath& path, std::string (*encode)(std::wstring_view)) {
  // Once: the link may lead elsewhere by the end.
  const base::FilePath target = BehindLinks(path);
  const base::ScopedFD file = OpenWithoutSharing(target, O_RDWR);
  struct stat status;
  if (fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode)) return false;
  std::string bytes(status.st_size, '\0');
  if (base::ReadFullyAt(file.get(), bytes.data(), bytes.size(), 0) != status.st_size ||
      bytes.find('\0') != bytes.npos) {
    return false;
  }
  const std::wstring text = zenmo::FromGbk(bytes);
  // Bad bytes become U+FFFD, which the code page lacks. Without a converter nothing comes.
  if (text.find(L'\uFFFD') != text.npos || text.empty() != bytes.empty()) return false;
  return base::ReplaceFile(target, encode(text));
}

}  // namespace

bool ConvertGbkFileToUtf16(const base::FilePath& path) {
  return ConvertGbkFile(path, &ToMarkedUtf16);
}

bool ConvertGbkFileToUtf8(const base::FilePath& path) {
  return ConvertGbkFile(path, &base::WideToUTF8);
}

}  // namespace setupaid
