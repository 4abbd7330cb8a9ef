#include "peerhost/log_filter.h"

#include <cstdio>
#include <string_view>

#include "platform/base/logging.h"
#include "platform/base/settings.h"

LogFilter* LogFilter::Instance() {
  static LogFilter instance(base::GetSetting("LOG_FILTER", ""));
  return &instance;
}

LogFilter::LogFilter(const std::string& expression) {
  if (expression.empty()) return;
  try {
    expression_.emplace(expression);
  } catch (const std::regex_error&) {
    return;
  }
  logging::SetMinLogLevel(logging::LOG_INFO);
}

bool LogFilter::Match(const char* file) const {
  if (!expression_ || !file) return false;
  std::string_view name = file;
  name.remove_prefix(name.find_last_of("/\\") + 1);
  return std::regex_match(name.begin(), name.end(), *expression_);
}

bool HandleLogMessage(int severity, const char* file, int, size_t, const std::string& text) {
  if (severity >= logging::LOG_FATAL) return false;
  if (LogFilter::Instance()->Match(file)) std::fwrite(text.data(), 1, text.size(), stderr);
  return true;
}
