#include "playcore/formats/mp4/mp4_samples.h"

#include <algorithm>

#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {

Mp4Samples::Mp4Samples(AVStream* stream, std::vector<int32_t> delays)
    : stream_(stream),
      delays_(std::move(delays)),
      count_(avformat_index_get_entries_count(stream)) {}

const AVIndexEntry& Mp4Samples::Entry(int sample) const {
  return *avformat_index_get_entry(stream_, sample);
}

int64_t Mp4Samples::position() const { return Entry(next_).pos; }
int32_t Mp4Samples::size() const { return Entry(next_).size; }
bool Mp4Samples::is_key() const { return Entry(next_).flags & AVINDEX_KEYFRAME; }

// libavformat lets the first sample begin before 0 when some are shown early.
int64_t Mp4Samples::Decoded(int sample) const {
  const int64_t time = Entry(std::min(sample, count_ - 1)).timestamp - Entry(0).timestamp;
  return sample < count_ ? time : std::max(time, stream_->duration);
}

int64_t Mp4Samples::Delay() const {
  return static_cast<size_t>(next_) < delays_.size() ? delays_[next_] : 0;
}

int64_t Mp4Samples::ToTime(int64_t timestamp) const {
  const int64_t time = Scale(timestamp, kUnitsPerSecond, stream_->time_base.den);
  return std::clamp(time, -kLargestTime, kLargestTime);
}

void Mp4Samples::Seek(int64_t time, bool to_key) {
  if (time >= ToTime(Decoded(count_))) return GoToEnd();
  const int64_t timestamp = av_rescale(time, stream_->time_base.den, kUnitsPerSecond);
  const int flags = AVSEEK_FLAG_BACKWARD | (to_key ? 0 : AVSEEK_FLAG_ANY);
  next_ = std::max(av_index_search_timestamp(stream_, Entry(0).timestamp + timestamp, flags), 0);
}

}  // namespace playcore
