// Writes the sound that passes into a file.
#pragma once

#include "playcore/audio/asp.h"
#include "playcore/include/recording_event.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {

// It never changes the sound: when the file can't take any more, the music plays on.
// The file is complete when the longest duration is reached or, before that, the format
// changes. Without a limit it is complete when the object has gone.
class RecordASP : public ASP {
 public:
  // `max_duration` in units of 100 ns, 0 for none; `sink` may be null.
  RecordASP(scoped_refptr<Encoder> encoder, int64_t max_duration,
            scoped_refptr<IAsyncEventSink> sink, int id);

  int Process(void* data, int* bytes, int sample_rate, int channels, int bits_per_sample) override;
  // What is heard goes on.
  void Reset() override {}
  Kind GetKind() const override { return kRecording; }

 private:
  struct Format {
    int sample_rate = 0;
    int channels = 0;
    int bits_per_sample = 0;
    bool operator==(const Format&) const = default;

    int frame_bytes() const { return bits_per_sample / 8 * channels; }
  };

  ~RecordASP() override;

  int64_t Recorded() const;  // in units of 100 ns
  void Tell(bool is_final);

  const scoped_refptr<Encoder> encoder_;
  const int64_t max_duration_;
  const scoped_refptr<IAsyncEventSink> sink_;
  const int id_;
  Format format_;  // of the first block, and of the file
  int64_t frames_ = 0;
  bool finished_ = false;
};

}  // namespace playcore
