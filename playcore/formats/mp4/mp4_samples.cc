/*
 * Walks through libavformat's index of a stream, with next_ as the current sample. Times inside
 * are ticks counted from the first entry; ToTime and SampleAt convert between them and player
 * time, and the seeks only move next_.
 */
#include "playcore/formats/mp4/mp4_samples.h"

#include <algorithm>

#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {

Mp4Samples::Mp4Samples(AVStream* stream, const Mp4Tables& tables)
    : stream_(stream),
      delays_(tables.delays),
      origin_(tables.origin),
      count_(avformat_index_get_entries_count(stream)) {
  if (origin_ >= Decoded(count_)) origin_ = 0;  // nothing would be left to play
}

const AVIndexEntry& Mp4Samples::Entry(int sample) const {
  return *avformat_index_get_entry(stream_, sample);
}

int64_t Mp4Samples::position() const { return Entry(next_).pos; }
int32_t Mp4Samples::size() const { return Entry(next_).size; }
bool Mp4Samples::is_key() const { return Entry(next_).flags & AVINDEX_KEYFRAME; }

// libavformat lets the first sample begin before 0 when some are shown early.
int64_t Mp4Samples::Decoded(int sample) const {
  const int64_t time = Entry(std::min(sample, count_ - 1)).timestamp - Entry(0).timestamp;
  // Behind the last sample it answers the end of the stream, but never less than that sample's own
  // time.
  return sample < count_ ? time : std::max(time, stream_->duration);
}

int64_t Mp4Samples::Delay() const {
  return static_cast<size_t>(next_) < delays_.size() ? delays_[next_] : 0;
}

int64_t Mp4Samples::ToTime(int64_t timestamp) const {
  const int64_t time = Scale(timestamp, kUnitsPerSecond, stream_->time_base.den);
  return std::clamp(time, -kLargestTime, kLargestTime);
}

void Mp4Samples::SeekPicture(int64_t time) {
  // Steps back to a key picture that is shown no later than `time`, or to sample 0. A delay can
  // put a picture's start behind the time that SampleAt went by.
  next_ = SampleAt(time);
  while (next_ > 0 && (!is_key() || start() > time)) --next_;
}

void Mp4Samples::SeekSound(int64_t time) { next_ = std::max(SampleAt(time) - 1, 0); }

int Mp4Samples::SampleAt(int64_t time) const {
  // ToTime has rounded down.
  const int64_t timestamp = Scale(time + 1, stream_->time_base.den, kUnitsPerSecond);
  const int64_t decoded = std::min(timestamp, kLargestTime) + origin_;
  // Finds the last sample at or before the time, key or not. A negative answer means none, and
  // becomes sample 0.
  return std::max(av_index_search_timestamp(stream_, Entry(0).timestamp + decoded,
                                            AVSEEK_FLAG_BACKWARD | AVSEEK_FLAG_ANY),
                  0);
}

}  // namespace playcore
