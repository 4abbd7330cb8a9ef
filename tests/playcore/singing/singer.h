// A host that sings: notes down what the sing-along controller tells.
#pragma once

#include <stdlib.h>

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "common/unknown.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/include/player_config.h"
#include "playcore/include/singing_control.h"
#include "tests/support/media.h"

namespace test {

using Samples = std::vector<int16_t>;
using Events = std::vector<std::string>;

class Singer : public zenmo::Implements<ISingingControlSink> {
 public:
  // Called in each event, before a waiter hears of it. Set it before the controller is made.
  std::function<void(const std::string& event)> on_event;

  // The next `count` events, such as "state 0"; fewer when they don't come in time.
  Events Next(size_t count) {
    std::unique_lock hold(mutex_);
    changed_.wait_for(hold, kPatience, [&] { return events_.size() >= count; });
    const auto end = events_.begin() + std::min(count, events_.size());
    const Events next(events_.begin(), end);
    events_.erase(events_.begin(), end);
    return next;
  }
  bool HasEvents() const {
    std::lock_guard hold(mutex_);
    return !events_.empty();
  }

  // Levels are the microphone's clock: one comes for each 10 ms, while they are enabled.
  double SecondsSung() const {
    std::lock_guard hold(mutex_);
    return levels_ / 100.0;
  }
  // Waits for so many seconds more, and answers the last level; -1 when they don't come.
  int Sing(double seconds) {
    std::unique_lock hold(mutex_);
    const double end = levels_ + seconds * 100;
    return changed_.wait_for(hold, kPatience, [&] { return levels_ >= end; }) ? level_ : -1;
  }

  void OnInitialized(bool found) override { Note("initialized", found); }
  void OnMicError(int code) override { Note("mic error", code); }
  void OnRecordError(int code) override { Note("record error", code); }
  void OnStateChanged(int state) override { Note("state", state); }
  void OnVolume(int level) override {
    std::lock_guard hold(mutex_);
    level_ = level;
    ++levels_;
    changed_.notify_all();
  }

 private:
  static constexpr std::chrono::seconds kPatience{40};

  void Note(const std::string& what, int value) {
    const std::string event = what + " " + std::to_string(value);
    if (on_event) on_event(event);
    std::lock_guard hold(mutex_);
    events_.push_back(event);
    changed_.notify_all();
  }

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  Events events_;
  int levels_ = 0;
  int level_ = 0;
};

struct DeviceNames : zenmo::Implements<IDeviceNameSink> {
  void OnDevice(const wchar_t* name) override { all.push_back(name); }
  void OnSelectedDevice(const wchar_t* name) override { selected = name; }
  std::vector<std::wstring> all;
  std::wstring selected;
};

// The next controller hears these mono samples.
inline void SetMicrophone(int sample_rate, const Samples& samples) {
  const std::string wave = PlainWave(sample_rate, 1, 16, PcmBytes(samples));
  setenv("ZENMO_MICROPHONE", ("file:" + WriteFile("microphone.wav", wave)).c_str(), 1);
}

// The WAVE file of a recording's voice.
inline std::string VoiceOf(IMixStream* mix) {
  scoped_refptr<ISourceStream> voice;
  int64_t size = 0;
  if (!mix->GetVoiceStream(voice.Receive()) || FAILED(voice->GetSize(&size))) return {};
  std::string wave(size, 0);
  uint32_t read = 0;
  voice->Seek(0);
  voice->Read(wave.data(), static_cast<uint32_t>(size), &read);
  return wave.substr(0, read);
}

}  // namespace test
