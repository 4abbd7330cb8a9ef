// Decodes DST frames on eight threads at once.
//
// Frames go in one by one and come out in the same order, 7 calls later. One
// thread uses the pool. Its buffers belong to the caller: those of a frame are
// the pool's own until that frame has come out.
#pragma once

#include <array>
#include <cstdint>
#include <thread>

#include "platform/base/waitable_event.h"
#include "playcore/formats/dsd/dst/dst_frame_decoder.h"

namespace playcore {

class DstDecoderPool {
 public:
  static constexpr int kSlots = 8;

  DstDecoderPool() = default;
  DstDecoderPool(const DstDecoderPool&) = delete;
  DstDecoderPool& operator=(const DstDecoderPool&) = delete;
  // Waits for the frames that are under way.
  ~DstDecoderPool();

  // Once. Returns 0, or -1 when the format is none that the decoder knows or
  // the system has no threads left.
  int Start(int channels, int dsd_rate);

  // The slot that the next frame goes to. A caller with a pair of buffers for
  // each slot never touches one that is in use.
  int current() const { return current_; }

  // Takes a frame, or nothing when the length is 0, and returns the output of
  // the oldest frame that is due, or null. What can't be decoded, also because
  // the decoder crashed on it, comes out as silence.
  uint8_t* Decode(const uint8_t* input, int length, uint8_t* output);

 private:
  struct Slot {
    void Run();

    DstFrameDecoder decoder;
    int channels;
    int rate_factor;
    int frame_size;

    // The caller's until `start`, the worker's until `done`.
    const uint8_t* input = nullptr;  // null ends the worker
    int length;
    uint8_t* output;
    int frame_number;

    bool in_use = false;
    base::WaitableEvent start{false, false};
    base::WaitableEvent done{false, false};
    std::thread worker;
  };

  std::array<Slot, kSlots> slots_;
  int current_ = 0;
  int frame_counter_ = 0;
};

}  // namespace playcore
