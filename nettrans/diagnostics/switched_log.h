// A log that stays closed unless somebody asks for it.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "nettrans/common/log_file.h"

namespace zenmo_network::detail {

// From any thread. Callers look at is_open before they format a line.
class SwitchedLog {
 public:
  // Only when the switch file exists. A log that is open stays as it is.
  void Open(const base::FilePath& path, const base::FilePath& switch_file) {
    std::lock_guard hold(mutex_);
    if (is_open_ || !base::PathExists(switch_file)) return;
    is_open_ = file_.emplace(path).is_open();
  }
  bool is_open() const { return is_open_; }

  // These two need an open log.
  base::TimeDelta age() const { return file_->age(); }
  void WriteLine(std::string_view tag, std::string_view text) {
    std::lock_guard hold(mutex_);
    file_->WriteLine(tag, text);
  }

 private:
  std::mutex mutex_;
  std::optional<LogFile> file_;
  std::atomic<bool> is_open_{false};
};

}  // namespace zenmo_network::detail
