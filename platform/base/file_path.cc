/*
 * Keeps a path in one form, with "/" between its pieces and none at the end but for the root
 * itself. The public constructor makes that form, so the methods that cut or join text pass their
 * result through it again.
 */
#include "platform/base/file_path.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/base/strings.h"

namespace base {

FilePath::FilePath(std::wstring_view path) : path_(path) {
  std::replace(path_.begin(), path_.end(), L'\\', L'/');
  while (path_.size() > 1 && path_.back() == L'/') path_.pop_back();
}

FilePath FilePath::FromUTF8(std::string_view path) { return FilePath(FileNameToWide(path)); }

std::string FilePath::AsUTF8() const { return WideToFileName(path_); }

FilePath FilePath::Append(std::wstring_view component) const {
  if (path_.empty()) return FilePath(component);
  if (component.empty()) return *this;
  return FilePath(path_ + (path_.back() == L'/' ? L"" : L"/") + std::wstring(component));
}

FilePath FilePath::DirName() const {
  size_t slash = path_.rfind(L'/');
  if (slash == path_.npos) return FilePath(L".");
  // At least one character stays, so the folder of "/a" is "/" and not an empty path.
  return FilePath(path_.substr(0, std::max<size_t>(slash, 1)));
}

FilePath FilePath::BaseName() const {
  size_t slash = path_.rfind(L'/');
  return slash == path_.npos || path_.size() == 1 ? *this : FilePath(path_.substr(slash + 1));
}

std::wstring FilePath::Extension() const {
  std::wstring name = BaseName().path_;
  size_t dot = name.rfind(L'.');
  // The dots of "." and ".." are no extension; without this, ".." would have the extension ".".
  if (dot == name.npos || name == L"." || name == L"..") return {};
  return name.substr(dot);
}

FilePath FilePath::RemoveExtension() const {
  // No slash ends a path, so the extension is its very tail and can be cut off by length.
  return FilePath(path_.substr(0, path_.size() - Extension().size()));
}

FilePath FilePath::ReplaceExtension(std::wstring_view extension) const {
  std::wstring dot = extension.empty() || extension[0] == L'.' ? L"" : L".";
  return FilePath(RemoveExtension().path_ + dot + std::wstring(extension));
}

bool FilePath::CompareEqualIgnoreCase(std::wstring_view a, std::wstring_view b) {
  return EqualsIgnoreCase(a, b);
}

}  // namespace base
