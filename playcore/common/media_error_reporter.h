// Through here modules tell every player of the process what went wrong.
//
//   ErrorModule* Errors() {
//     static ErrorModule* const module = base::DeleteAtExit(
//         new ErrorModule("Graph Builder", {{0, {3, kNoAudioDevice, "No device"}}}));
//     return module;
//   }
//   Errors()->Report(cookie, 0);
#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "playcore/common/error_code_registry.h"
#include "playcore/common/signal.h"

namespace playcore {

// Event types that players pass on to their hosts.
enum MediaErrorEvent : int {
  kGeneralError = 6,
  kNoAudioDevice = 9,
  kUnrecognizedMedia = 12,
};

struct MediaError {
  intptr_t cookie;  // of the open that it belongs to
  int code;         // module and code, see ErrorCodeRegistry
  uint32_t value1;
  int value2;
  std::string time_stamp;  // local: 20240105T093005
};

class MediaErrorReporter {
 public:
  static constexpr size_t kKeptErrors = 500;
  using ErrorSignal = Signal<intptr_t /*cookie*/, int /*event_type*/, uint32_t, int>;

  static MediaErrorReporter* GetInstance();

  // The listener is called on the thread that reports, and reports no errors
  // itself.
  [[nodiscard]] ErrorSignal::Connection Connect(
      std::function<void(intptr_t cookie, int event_type, uint32_t value1, int value2)> listener) {
    return signal_.Connect(std::move(listener));
  }

  // Returns when every listener knows, unless the code is not to be announced.
  void Report(MediaError error);

  std::vector<MediaError> recent_errors() const;  // the oldest first

 private:
  ErrorSignal signal_;
  mutable std::mutex lock_;
  std::deque<MediaError> errors_;
};

// One module's errors. It registers its table with the first one.
class ErrorModule {
 public:
  ErrorModule(std::string name, ErrorTable table)
      : name_(std::move(name)), table_(std::move(table)) {}

  void Report(intptr_t cookie, int code, uint32_t value1 = 0, int value2 = 0);

 private:
  const std::string name_;
  const ErrorTable table_;
  std::once_flag registered_;
  int id_ = 0;
};

}  // namespace playcore
