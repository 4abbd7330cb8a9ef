// The captured frames that wait to be played.
#pragma once

#include <webrtc/modules/interface/module_common_types.h>

#include <list>
#include <mutex>
#include <optional>

namespace playcore {

// One thread captures and one plays. Frames are reused, so nothing is allocated in steady
// state. Six wait at most: that bounds how late the singer hears the voice.
class FrameQueue {
 public:
  // One frame that the caller owns until it pushes or recycles it, or none.
  using Loan = std::list<webrtc::AudioFrame>;

  // Always a frame. When six wait it is the oldest of them, whose sound is lost.
  Loan TakeForCapture();
  void Push(Loan captured);

  // The oldest one that waits, if any.
  Loan TakeForPlayout();
  void Recycle(Loan used);

  // Zeros in the format of the first frame that was pushed; null before.
  const webrtc::AudioFrame* silence() const;

 private:
  mutable std::mutex mutex_;
  std::list<webrtc::AudioFrame> ready_;
  std::list<webrtc::AudioFrame> free_;
  std::optional<webrtc::AudioFrame> silence_;
};

}  // namespace playcore
