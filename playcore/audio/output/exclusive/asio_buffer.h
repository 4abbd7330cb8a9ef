// The queue of an ASIO output: frames go in, and each channel comes out by itself.
#pragma once

#include <cstdint>
#include <mutex>
#include <span>
#include <vector>

#include "platform/sound/asio/asio_driver.h"
#include "playcore/audio/ring_buffer.h"
#include "playcore/common/growing_buffer.h"

namespace playcore {

// A ring of one second for each output that plays: each has a channel of the stream, and the only
// one of a mono stream goes to all. A frame of a DSD type is a byte for each channel. One thread
// writes, another reads.
class ASIOBuffer {
 public:
  struct Layout {
    int stream_channels = 0;
    int outputs = 0;
    int rate = 0;
    ASIOSampleType type = ASIOSTInt16LSB;

    friend bool operator==(const Layout&, const Layout&) = default;
  };

  // The rings stay, with what they hold, when the layout is the same. False for one without
  // samples, channels or rate. Nobody reads meanwhile.
  bool Configure(const Layout& layout);

  // Both take as many frames as fit or are there, and answer how many. Read doesn't allocate,
  // and fills one half of the driver's buffers, one for each ring.
  int Write(const void* frames, int count);
  int Read(std::span<const ASIOBufferInfo> buffers, int half, int count);

  int FreeFrames() const;
  int HeldFrames() const;
  // What reads that found nothing have asked for since the last write.
  int64_t FramesAfterTheEnd() const;
  void Reset();

 private:
  int sample_size() const { return AsioSampleSize(layout_.type); }

  Layout layout_;
  GrowingBuffer<char> split_;  // the writer's: one channel after the other

  mutable std::mutex lock_;
  std::vector<zenmo::RingBuffer> rings_;
  int64_t after_the_end_ = 0;
};

}  // namespace playcore
