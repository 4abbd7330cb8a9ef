#include "platform/base/logging.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>

#include "platform/base/log_filter.h"

namespace logging {
namespace {

std::atomic<int> min_level{LOG_WARNING};

struct {
  std::mutex mutex;
  std::shared_ptr<LogMessageHandler> handler;
} registered;

}  // namespace

void SetMinLogLevel(int level) { min_level = level; }
int GetMinLogLevel() {
  return LogFilter::Instance() ? LOG_INFO : min_level.load(std::memory_order_relaxed);
}

void SetLogMessageHandler(LogMessageHandler handler) {
  std::lock_guard hold(registered.mutex);
  registered.handler = handler ? std::make_shared<LogMessageHandler>(std::move(handler)) : nullptr;
}

LogMessage::LogMessage(const char* file, int line, int severity)
    : file_(file), line_(line), severity_(severity) {
  const char* slash = std::strrchr(file, '/');
  stream_ << (slash ? slash + 1 : file) << '(' << line << "): ";
  message_start_ = static_cast<size_t>(stream_.tellp());
}

LogMessage::~LogMessage() {
  const LogFilter* filter = LogFilter::Instance();
  if (filter && severity_ < LOG_FATAL && !filter->Match(file_)) return;
  stream_ << '\n';
  std::string text = stream_.str();
  std::shared_ptr<LogMessageHandler> handler;
  {
    std::lock_guard hold(registered.mutex);
    handler = registered.handler;
  }
  if (handler && (*handler)(severity_, file_, line_, message_start_, text)) return;
  std::fwrite(text.data(), 1, text.size(), stderr);
  if (severity_ >= LOG_FATAL) std::abort();
}

}  // namespace logging
