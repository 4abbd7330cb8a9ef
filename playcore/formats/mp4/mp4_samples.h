// The samples of one track of an MP4 file, and the next one to be read.
#pragma once

#include <cstdint>
#include <vector>

struct AVIndexEntry;
struct AVStream;

namespace playcore {

// Times are in units of 100 ns. The stream, with its table, outlives the object.
class Mp4Samples {
 public:
  // There is at least one sample. `delays` tells for the first ones how much later
  // than decoded each is shown, in the track's unit.
  Mp4Samples(AVStream* stream, std::vector<int32_t> delays);

  bool at_end() const { return next_ >= count_; }
  void Next() { ++next_; }
  void GoToEnd() { next_ = count_; }
  // To the sample that holds the time, or to the last key sample up to there. To the
  // end when the track has ended by then.
  void Seek(int64_t time, bool to_key);

  // Of the next sample. At the end there is none to ask about.
  int64_t start() const { return ToTime(Decoded(next_) + Delay()); }
  int64_t stop() const { return ToTime(Decoded(next_ + 1) + Delay()); }
  int64_t position() const;  // in the file
  int32_t size() const;
  bool is_key() const;

 private:
  const AVIndexEntry& Entry(int sample) const;
  int64_t Decoded(int sample) const;
  int64_t Delay() const;
  int64_t ToTime(int64_t timestamp) const;

  AVStream* stream_;
  std::vector<int32_t> delays_;
  int count_;
  int next_ = 0;
};

}  // namespace playcore
