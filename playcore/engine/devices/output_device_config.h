// The host's choice of outputs, for all players of the process.
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>

#include "platform/win32/guid.h"

namespace playcore {

// Any thread. Graphs that are built later follow the choice.
class OutputDeviceConfig {
 public:
  static OutputDeviceConfig* GetInstance();

  // By its exact name in AudioOutputDeviceList. False, and the old choice stays,
  // when there is none.
  bool SelectDeviceByName(std::wstring_view name);
  // An index outside the list selects the first.
  void SelectDeviceByIndex(int index);
  std::wstring GetSelectedDeviceName() const;

  // An index into the list.
  int selected_audio_device() const { return selected_audio_device_; }

  // What video tries first.
  struct VideoOutput {
    GUID renderer{};  // GUID_NULL for no preference
    int kind = 0;     // of three ways to set it up
  };
  VideoOutput video_output() const {
    std::lock_guard hold(lock_);
    return video_output_;
  }
  void set_video_output(const VideoOutput& output) {
    std::lock_guard hold(lock_);
    video_output_ = output;
  }

 private:
  std::atomic<int> selected_audio_device_{0};
  mutable std::mutex lock_;
  VideoOutput video_output_;
};

}  // namespace playcore
