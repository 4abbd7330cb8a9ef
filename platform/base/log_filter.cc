/*
 * Tells whether a source file's name fits the regular expression in the LOG_FILTER setting. The
 * setting is read once, at the first call of Instance, which gives null when it is empty or
 * malformed.
 */
#include "platform/base/log_filter.h"

#include <memory>
#include <string_view>

#include "platform/base/settings.h"

namespace logging {

const LogFilter* LogFilter::Instance() {
  // Never destroyed: threads may log until the very end.
  static const LogFilter* const instance = [] {
    auto filter = std::make_unique<LogFilter>(base::GetSetting("LOG_FILTER", ""));
    return filter->is_valid() ? filter.release() : nullptr;
  }();
  return instance;
}

LogFilter::LogFilter(const std::string& expression) {
  if (expression.empty()) return;
  try {
    expression_.emplace(expression);
  } catch (const std::regex_error&) {
    // It stays invalid.
  }
}

bool LogFilter::Match(const char* file) const {
  if (!expression_ || !file) return false;
  std::string_view name = file;
  // Without a slash, npos + 1 is 0 and the name stays whole.
  name.remove_prefix(name.find_last_of("/\\") + 1);
  return std::regex_match(name.begin(), name.end(), *expression_);
}

}  // namespace logging
