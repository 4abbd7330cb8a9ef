// Reads the voice of a mix stream in step with the music, and adds it to the music.
#pragma once

#include <cstdint>
#include <span>

#include "platform/base/ref_counted.h"
#include "playcore/common/growing_buffer.h"
#include "playcore/common/samples/pcm_format.h"
#include "playcore/include/mix_stream.h"

namespace playcore {

// One thread at a time uses a reader. Several readers may share a voice's stream:
// each keeps its own position.
class MixVoiceReader {
 public:
  explicit MixVoiceReader(scoped_refptr<IMixStream> mix_stream)
      : mix_stream_(std::move(mix_stream)) {}

  // False unless the voice is a WAVE file of integer samples with 8, 16, 24 or 32
  // bits. Once it has worked it does nothing more.
  bool Open();
  // Of the open voice.
  const PcmFormat& format() const { return format_; }

  // The next block begins at this position of the song (100 ns). Only here is the mix
  // stream asked where the voice begins.
  void SeekTo(int64_t song_position);
  // Gives the next block of music, which has the voice's format, its volume and what
  // the voice has at that time. A voice that can't be read is none.
  void MixInto(std::span<uint8_t> music);

 private:
  // The whole frames that cover so much time.
  int64_t FramesIn(int64_t time) const;
  int64_t ByteOffsetFor(int64_t voice_position) const;

  const scoped_refptr<IMixStream> mix_stream_;
  scoped_refptr<ISourceStream> stream_;  // null until it is open
  PcmFormat format_;
  int64_t bytes_before_voice_ = 0;  // of the music that is to come
  int64_t position_ = 0;            // in the stream
  GrowingBuffer<uint8_t> voice_;
};

}  // namespace playcore
