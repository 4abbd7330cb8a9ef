// Names of files and folders.
#pragma once

#include <compare>
#include <functional>
#include <string>
#include <string_view>

namespace base {

// Takes "/" and "\" and gives "/", without one at the end. Wide inside, UTF-8
// where the system gets it. Bytes of a name that are no UTF-8 survive both ways.
class FilePath {
 public:
  FilePath() = default;
  explicit FilePath(std::wstring_view path);
  static FilePath FromUTF8(std::string_view path);

  const std::wstring& value() const { return path_; }
  std::string AsUTF8() const;
  bool empty() const { return path_.empty(); }

  FilePath Append(std::wstring_view component) const;
  FilePath Append(const FilePath& component) const { return Append(component.path_); }
  // "." when there is none in front.
  FilePath DirName() const;
  FilePath BaseName() const;
  // With its dot, the last one of the name; empty when the name has none.
  std::wstring Extension() const;
  FilePath RemoveExtension() const;
  // An extension with or without its dot.
  FilePath ReplaceExtension(std::wstring_view extension) const;
  bool IsAbsolute() const { return !path_.empty() && path_[0] == L'/'; }

  static bool CompareEqualIgnoreCase(std::wstring_view a, std::wstring_view b);
  auto operator<=>(const FilePath&) const = default;

 private:
  std::wstring path_;
};

}  // namespace base
