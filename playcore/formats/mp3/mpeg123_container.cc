#include "playcore/formats/mp3/mpeg123_container.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "common/unknown.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/mp3/mpeg_audio_track.h"
#include "playcore/formats/mp3/mpeg_junk.h"
#include "playcore/formats/splitter/stream_reader.h"
#include "playcore/sources/windowed_stream.h"

namespace playcore {
namespace {

constexpr int64_t kNoEnd = std::numeric_limits<int64_t>::max();
constexpr int64_t kLongestSearch = 1'729'000;  // bytes
constexpr size_t kFramesToOpen = 6;
// A stream that arrives is indexed this many frames at a time, once so many
// have come beyond the index.
constexpr int kFramesPerStep = 5;
constexpr int kFramesAhead = 500;
constexpr int kHeaderSize = 4;
// Growing the index step by step takes longer than finding the frames. These are 40 minutes.
constexpr int64_t kMostReservedFrames = 100'000;

bool ReadHeader(ISourceStream* stream, MpegAudioHeader* header) {
  return ReadExact(stream, header->raw, kHeaderSize) == ReadResult::kComplete &&
         MpegAudioHeader::IsValid(header->raw);
}

int64_t FrameDuration(const MpegAudioHeader& header) {
  return header.SamplesPerFrame() * kUnitsPerSecond / header.SampleRate();
}

}  // namespace

MPEG123Container::MPEG123Container(ISourceStream* stream)
    : MediaContainer(stream), input_(stream), data_end_(std::max<int64_t>(SizeOf(stream), 0)) {}

MPEG123Container::~MPEG123Container() = default;

bool MPEG123Container::Open() {
  buffering_ = zenmo::Query<ISourceStreamBuffering>(stream);
  if (FAILED(stream->Seek(0)) || !BuildIndex()) return false;
  input_ = stream;
  return SUCCEEDED(stream->Seek(data_start_));
}

bool MPEG123Container::BuildIndex() {
  data_start_ = FindEndOfJunk(stream.get());
  // A stream may learn its size with the first bytes that arrive.
  if (data_end_ == 0 || data_end_ == kNoEnd) {
    const int64_t size = SizeOf(stream.get());
    data_end_ = size < 0 ? kNoEnd : size;
  }
  if (FAILED(stream->Seek(data_start_))) return false;
  if (strictStart && !StartsWithHeader()) return false;
  // No earlier: songs of other formats are to wait for no more of their bytes than they need.
  if (!buffering_) input_ = zenmo::Make<WindowedStream>(stream.get());
  if (FAILED(input_->Seek(data_start_))) return false;
  if (!CollectFirstFrames() || !DropInfoFrame()) return false;

  bool bit_rate_varies = false;
  if (buffering_) {
    durationKnown = false;
  } else {
    ScanAllFrames(&bit_rate_varies);
  }
  data_start_ = frames_.front().position;
  BuildTrack(bit_rate_varies);
  return true;
}

bool MPEG123Container::StartsWithHeader() {
  MpegAudioHeader header;
  return ReadHeader(stream.get(), &header) && SUCCEEDED(stream->Seek(data_start_));
}

// Six frames in a row of one version. A large download that is no song would else be searched as it
// arrives, to its end.
bool MPEG123Container::CollectFirstFrames() {
  const int64_t limit = buffering_ ? std::min(data_end_, data_start_ + kLongestSearch) : data_end_;
  int version = MpegAudioHeader::kReserved;
  while (frames_.size() < kFramesToOpen) {
    const Found found = FindNextFrameHeader(limit, Source::kStream, &header_);
    Frame frame;
    if (found == Found::kNothing || !ParseFrame(header_, &frame)) return false;
    if (found == Found::kBehindJunk) ClearIndex();
    if (version != MpegAudioHeader::kReserved && header_.version() != version) {
      ClearIndex();
      version = MpegAudioHeader::kReserved;
    } else {
      AppendFrame(frame);
      version = header_.version();
    }
    if (FAILED(input_->Seek(std::min(frame.end(), data_end_)))) return false;
  }
  return true;
}

// Many encoders begin with a frame of silence that carries a table of their
// own. False only when the stream fails.
bool MPEG123Container::DropInfoFrame() {
  uint8_t bytes[40];
  if (FAILED(input_->Seek(frames_.front().position))) return false;
  if (ReadExact(input_.get(), bytes, sizeof(bytes)) != ReadResult::kComplete) return true;
  MpegAudioHeader first;
  std::memcpy(first.raw, bytes, kHeaderSize);
  auto has_tag = [&bytes](int offset, const char* tag) {
    return std::memcmp(bytes + offset, tag, 4) == 0;
  };
  const int offset = first.InfoTagOffset();
  const bool is_info = has_tag(36, "VBRI") ||
                       (first.layer() == 3 && (has_tag(offset, "Xing") || has_tag(offset, "Info")));
  if (!is_info) return true;

  std::vector<Frame> others(frames_.begin() + 1, frames_.end());
  ClearIndex();
  for (const Frame& frame : others) AppendFrame(frame);
  return SUCCEEDED(input_->Seek(frames_.front().position)) && ReadHeader(input_.get(), &header_);
}

void MPEG123Container::ScanAllFrames(bool* bit_rate_varies) {
  const int64_t likely_count = (data_end_ - data_start_) / frames_.front().length;
  frames_.reserve(std::clamp<int64_t>(likely_count, 0, kMostReservedFrames));
  int first_bit_rate = 0;
  while (SUCCEEDED(input_->Seek(IndexedEnd()))) {
    MpegAudioHeader header;
    Frame frame;
    if (FindNextFrameHeader(data_end_, Source::kStream, &header) == Found::kNothing ||
        !ParseFrame(header, &frame)) {
      bool eof = false;
      index_complete_ = SUCCEEDED(input_->IsEOF(&eof)) && eof;
      if (data_end_ == kNoEnd) data_end_ = IndexedEnd();
      return;
    }
    if (first_bit_rate == 0) first_bit_rate = header.BitRateKbps();
    if (header.BitRateKbps() != first_bit_rate) *bit_rate_varies = true;
    AppendFrame(frame);
  }
}

MPEG123Container::Found MPEG123Container::FindNextFrameHeader(int64_t limit, Source source,
                                                              MpegAudioHeader* header) {
  const int64_t from = PositionOf(input_.get());
  if (from < 0) return Found::kNothing;
  auto read = [&](uint8_t* bytes, uint32_t size) {
    if (source == Source::kStream) {
      return ReadExact(input_.get(), bytes, size) == ReadResult::kComplete;
    }
    uint32_t count = 0;
    buffering_->ReadBuffered(bytes, size, &count);
    return count == size;
  };

  const int64_t end = from + std::min(limit - from, kLongestSearch);
  uint8_t before = 0;
  for (int64_t at = from; at < end; ++at) {
    uint8_t bytes[kHeaderSize] = {before};
    if (!read(bytes + 1, 1)) return Found::kNothing;
    before = bytes[1];
    if (bytes[0] != 0xFF || (bytes[1] & 0xE0) != 0xE0) continue;
    if (!read(bytes + 2, 2)) return Found::kNothing;
    if (MpegAudioHeader::IsValid(bytes)) {
      std::memcpy(header->raw, bytes, kHeaderSize);
      return at == from + 1 ? Found::kHere : Found::kBehindJunk;
    }
    if (FAILED(input_->Seek(at + 1))) return Found::kNothing;
  }
  return Found::kNothing;
}

bool MPEG123Container::ParseFrame(const MpegAudioHeader& header, Frame* frame) {
  const int64_t position = PositionOf(input_.get());
  *frame = {.start = 0,
            .position = position - kHeaderSize,
            .duration = FrameDuration(header),
            .length = header.FrameBytes()};
  return position >= kHeaderSize;
}

void MPEG123Container::AppendFrame(const Frame& frame) {
  const int64_t start = IndexedTime();
  frames_.push_back(frame);
  frames_.back().start = start;
  indexed_bytes_ += frame.length;
}

void MPEG123Container::ClearIndex() {
  frames_.clear();
  indexed_bytes_ = 0;
}

int64_t MPEG123Container::IndexedEnd() const {
  return frames_.empty() ? data_start_ : std::min(frames_.back().end(), data_end_);
}

void MPEG123Container::BuildTrack(bool bit_rate_varies) {
  const int64_t average = Scale(indexed_bytes_, kUnitsPerSecond, IndexedTime());
  const bool is_average_needed = bit_rate_varies || !index_complete_;
  index_complete_ ? SetExactDuration() : EstimateDuration();

  const Frame& first = frames_.front();
  const int64_t bits_per_second =
      duration == kUnknownDuration || duration == 0
          ? Scale(first.length * 8, kUnitsPerSecond, first.duration)
          : Scale(data_end_ - data_start_, 8 * kUnitsPerSecond, duration);
  bitRate = static_cast<int32_t>(std::min<int64_t>(bits_per_second, INT32_MAX));

  track_ = new AudioTrack(1);
  DescribeMpegAudio(header_, track_.get());
  if (is_average_needed) track_->average_bytes_per_second = static_cast<int32_t>(average);
  track_->BuildMediaType();
}

bool MPEG123Container::GetTracks(std::vector<scoped_refptr<Track>>& tracks) {
  if (!track_) return false;
  tracks.push_back(track_);
  return true;
}

int32_t MPEG123Container::GetDataOffset() { return static_cast<int32_t>(data_start_); }

int64_t MPEG123Container::GetDataSize() { return IndexedEnd() - data_start_; }

bool MPEG123Container::ReadPacket(PacketList& packets) {
  uint8_t start[kHeaderSize];
  ReadResult result = ReadExact(input_.get(), start, kHeaderSize);
  if (result != ReadResult::kComplete) return result == ReadResult::kEnd;
  // The tag that some programs put behind the audio.
  if (std::memcmp(start, "APET", kHeaderSize) == 0) return true;

  MpegAudioHeader header;
  int64_t junk = 0;
  if (MpegAudioHeader::IsValid(start)) {
    std::memcpy(header.raw, start, kHeaderSize);
  } else {
    const int64_t from = PositionOf(input_.get()) - kHeaderSize;
    if (!FindFrameBehindJunk(from, &header)) return false;
    junk = PositionOf(input_.get()) - kHeaderSize - from;
    if (junk < 0 || FAILED(input_->Seek(from + kHeaderSize))) return false;
  }

  const int32_t length = static_cast<int32_t>(junk) + header.FrameBytes();
  const int64_t stop = next_time_ + FrameDuration(header);
  scoped_refptr<MediaPacket> packet =
      new MediaPacket(1, nullptr, length, next_time_, stop, true, false, false);
  uint8_t* data = packet->data.TakeWritable();
  std::memcpy(data, start, kHeaderSize);
  result = ReadExact(input_.get(), data + kHeaderSize, length - kHeaderSize);
  if (result != ReadResult::kComplete) return result == ReadResult::kEnd;
  packets.push_back(std::move(packet));
  next_time_ = stop;
  return true;
}

bool MPEG123Container::FindFrameBehindJunk(int64_t from, MpegAudioHeader* header) {
  auto indexed = std::lower_bound(
      frames_.begin(), frames_.end(), from + 1,
      [](const Frame& frame, int64_t position) { return frame.position < position; });
  const int64_t next = indexed == frames_.end() ? from + 1 : indexed->position;
  return SUCCEEDED(input_->Seek(next)) &&
         FindNextFrameHeader(data_end_, Source::kStream, header) != Found::kNothing;
}

bool MPEG123Container::Seek(int64_t target, int64_t* actual) {
  auto frame =
      std::lower_bound(frames_.begin(), frames_.end(), target,
                       [](const Frame& frame, int64_t time) { return frame.start < time; });
  int64_t position;
  if (frame == frames_.end()) {
    position = GuessPosition(target);
  } else {
    if (frame != frames_.begin()) --frame;
    position = frame->position;
  }
  if (FAILED(input_->Seek(position))) return false;
  next_time_ = target;
  if (actual) *actual = target;
  return true;
}

// Somewhere between the last frame that is known and the end.
int64_t MPEG123Container::GuessPosition(int64_t time) const {
  const Frame& last = frames_.back();
  const int64_t beyond = time - last.start;
  const int64_t rest = data_end_ - last.position;
  const int64_t ahead = duration == kUnknownDuration
                            ? Scale(beyond, indexed_bytes_, IndexedTime())
                            : Scale(rest, beyond, std::max<int64_t>(duration - last.start, 1));
  return last.position + std::min(ahead, rest);
}

void MPEG123Container::OnBufferingProgress() {
  if (!buffering_ || index_complete_) return;
  buffering_->SetFlag(FALSE);
  int64_t available = 0;
  const int64_t position = PositionOf(input_.get());
  if (position >= 0 && SUCCEEDED(buffering_->GetBufferedAhead(0, &available))) {
    ExtendIndex(available);
    input_->Seek(position);
  }
  buffering_->SetFlag(TRUE);
}

void MPEG123Container::ExtendIndex(int64_t available) {
  const int64_t length = frames_.back().length;
  if (available != data_end_ && available < frames_.back().position + kFramesAhead * length) return;

  scan_position_ = std::max(scan_position_, frames_.back().end());
  if (FAILED(input_->Seek(scan_position_))) return;
  int64_t budget = std::min(kFramesPerStep * length, available - scan_position_);
  // What is left at the end may be too short for a header.
  const bool at_end = budget <= kHeaderSize;
  while (budget > kHeaderSize) {
    MpegAudioHeader header;
    Frame frame;
    if (FindNextFrameHeader(available, Source::kArrived, &header) == Found::kNothing) {
      // Junk isn't searched twice, but a header may lie across its end.
      scan_position_ = std::max(scan_position_, PositionOf(input_.get()) - (kHeaderSize - 1));
      break;
    }
    if (!ParseFrame(header, &frame)) return;
    AppendFrame(frame);
    budget -= frame.length;
    if (FAILED(input_->Seek(frame.end()))) return;
  }
  if (available < data_end_) {
    EstimateDuration();
  } else if (at_end) {
    index_complete_ = true;
    durationKnown = true;
    SetExactDuration();
  }
}

void MPEG123Container::SetExactDuration() {
  duration = Scale(static_cast<int64_t>(frames_.size()) * header_.SamplesPerFrame(),
                   kUnitsPerSecond, header_.SampleRate());
}

// As if the rest were like the part that is known.
void MPEG123Container::EstimateDuration() {
  if (data_end_ == kNoEnd) {
    duration = kUnknownDuration;
    return;
  }
  duration = IndexedTime() + Scale(data_end_ - IndexedEnd(), IndexedTime(), indexed_bytes_);
}

}  // namespace playcore
