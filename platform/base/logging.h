// Lines for whoever looks for a fault:
//
//   LOG(WARNING) << "[" << base::CurrentThreadName() << "] no answer from " << host;
//
// Nothing behind LOG is evaluated below the minimum level. Never log a secret.
//
// Each library and program has a level of its own, but all obey the setting
// LOG_FILTER: with it, all that the source files of matching names log goes to
// standard error, and of the others only what is fatal.
#pragma once

#include <functional>
#include <sstream>
#include <string>

namespace logging {

enum Severity { LOG_INFO = 0, LOG_WARNING = 1, LOG_ERROR = 2, LOG_FATAL = 3 };

// Warnings and above, until a program says otherwise.
void SetMinLogLevel(int level);
int GetMinLogLevel();

// Gets each line, "file.cc(12): text" with its line break, and where the text
// begins. True means that it has taken the line; others go to standard error.
// A fatal line that nobody takes ends the process. Null removes the handler.
using LogMessageHandler = std::function<bool(int severity, const char* file, int line,
                                             size_t message_start, const std::string& text)>;
void SetLogMessageHandler(LogMessageHandler handler);

class LogMessage {
 public:
  LogMessage(const char* file, int line, int severity);
  ~LogMessage();
  std::ostream& stream() { return stream_; }

 private:
  const char* const file_;
  const int line_;
  const int severity_;
  std::ostringstream stream_;
  size_t message_start_;
};

}  // namespace logging

#define LOG(severity)                                            \
  if (::logging::LOG_##severity < ::logging::GetMinLogLevel()) { \
  } else                                                         \
    ::logging::LogMessage(__FILE__, __LINE__, ::logging::LOG_##severity).stream()
