// All that this process logs while the object lives.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>

#include "platform/base/logging.h"

namespace transfer {

// One at a time; from any thread.
class RecordedLog {
 public:
  RecordedLog() {
    logging::SetMinLogLevel(logging::LOG_INFO);
    logging::SetLogMessageHandler(
        [state = state_](int, const char*, int, size_t, const std::string& line) {
          std::lock_guard hold(state->mutex);
          state->text += line;
          state->grown.notify_all();
          return true;
        });
  }
  ~RecordedLog() {
    logging::SetLogMessageHandler(nullptr);
    logging::SetMinLogLevel(level_before_);
  }

  static int Count(const std::string& text, const std::string& part) {
    int count = 0;
    for (size_t at = 0; (at = text.find(part, at)) != std::string::npos; ++at) ++count;
    return count;
  }

  std::string text() const { return Await("", 0); }
  // The text, once it holds that part so many times. Throws when it never does.
  std::string Await(const std::string& part, int times = 1) const {
    std::unique_lock hold(state_->mutex);
    const auto is_there = [&] { return Count(state_->text, part) >= times; };
    if (!state_->grown.wait_for(hold, std::chrono::seconds(30), is_there)) {
      throw std::runtime_error("no " + part + " in:\n" + state_->text);
    }
    return state_->text;
  }

 private:
  struct State {
    std::mutex mutex;
    std::condition_variable grown;
    std::string text;
  };

  const int level_before_ = logging::GetMinLogLevel();
  const std::shared_ptr<State> state_ = std::make_shared<State>();
};

}  // namespace transfer
