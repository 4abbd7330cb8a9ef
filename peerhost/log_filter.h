// Which source files of the service may log.
//
// Normally the service tells only what ends it. With the setting LOG_FILTER, a
// regular expression like "transfer_.*\.cc", all that the files of matching names
// log goes to standard error.
#pragma once

#include <optional>
#include <regex>
#include <string>

class LogFilter {
 public:
  // One for the process, made before there are other threads. With an
  // expression it lowers the log's minimum level.
  static LogFilter* Instance();

  // An empty text and one that is no expression match nothing.
  explicit LogFilter(const std::string& expression);

  // True when the whole name matches, without its folders.
  bool Match(const char* file) const;

 private:
  std::optional<std::regex> expression_;
};

// For logging::SetLogMessageHandler. Takes every line but the fatal ones.
bool HandleLogMessage(int severity, const char* file, int line, size_t message_start,
                      const std::string& text);
