// The samples of one track of an MP4 file, and the next one to be read.
#pragma once

#include <cstdint>
#include <vector>

#include "playcore/formats/mp4/mp4_tables.h"

struct AVIndexEntry;
struct AVStream;

namespace playcore {

// Times are in units of 100 ns, and those of the movie. The stream, with its table, outlives the
// object.
class Mp4Samples {
 public:
  // There is at least one sample.
  Mp4Samples(AVStream* stream, const Mp4Tables& tables);

  bool at_end() const { return next_ >= count_; }
  void Next() { ++next_; }
  void GoToEnd() { next_ = count_; }
  // To the last key picture that is shown by then.
  void SeekPicture(int64_t time);
  // To the sample before the one that is heard then: decoders need it.
  void SeekSound(int64_t time);

  // Of the next sample. At the end there is none to ask about.
  int64_t start() const { return ToTime(Decoded(next_) + Delay() - origin_); }
  int64_t stop() const { return ToTime(Decoded(next_ + 1) + Delay() - origin_); }
  int64_t position() const;  // in the file
  int32_t size() const;
  bool is_key() const;
  bool is_last() const { return next_ + 1 == count_; }

 private:
  const AVIndexEntry& Entry(int sample) const;
  // The one that is being decoded then, or the first one.
  int SampleAt(int64_t time) const;
  int64_t Decoded(int sample) const;
  int64_t Delay() const;
  int64_t ToTime(int64_t timestamp) const;

  AVStream* stream_;
  std::vector<int32_t> delays_;
  int64_t origin_;
  int count_;
  int next_ = 0;
};

}  // namespace playcore
