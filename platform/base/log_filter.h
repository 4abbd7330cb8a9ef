// Which source files may log.
#pragma once

#include <optional>
#include <regex>
#include <string>

namespace logging {

class LogFilter {
 public:
  // That of the setting LOG_FILTER, read once; null unless it holds an expression.
  static const LogFilter* Instance();

  // A regular expression like "transfer_.*\.cc".
  explicit LogFilter(const std::string& expression);

  // False for an empty text and for one that is no expression: they match nothing.
  bool is_valid() const { return expression_.has_value(); }
  // True when the whole name matches, without its folders.
  bool Match(const char* file) const;

 private:
  std::optional<std::regex> expression_;
};

}  // namespace logging
