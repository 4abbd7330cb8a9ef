/*
 * Finds the sound, the marks, the index and the tags of a DSDIFF file in one pass over its chunks,
 * then hands out the sound frame by frame, 75 to the second. Tracks are cut after the pass and
 * kept in seconds; SelectTrack and SeekSeconds turn them into bytes through FrameAt and
 * FramePosition. Plain frames share one size, so their places are computed, while DST frames vary
 * and are looked up in the index or counted. ReadFrame goes on from the medium's own position, so
 * code that moves the medium has to seek before the next read.
 */
#include "playcore/formats/dsd/files/sacd_dsdiff.h"

#include <algorithm>
#include <string_view>

#include "common/big_endian.h"
#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/formats/dsd/files/dsd_tag.h"

namespace playcore {
namespace {

constexpr int kFramesPerSecond = 75;
constexpr int kFormHeaderSize = 12;
constexpr int kIndexEntrySize = 12;   // 8 bytes of position, 4 of length
constexpr int kFrameHeaderSize = 12;  // stands before each DST frame
constexpr int kMarkSize = 22;         // without its text

enum MarkType { kTrackStart = 0, kTrackStop = 1 };

template <class T>
bool ReadNumber(sacd_media_t* media, T* number) {
  uint8_t bytes[sizeof(T)];
  if (!media->ReadAll(bytes, sizeof(T))) return false;
  *number = zenmo::ReadBigEndian<T>(bytes);
  return true;
}

bool NextIs(sacd_media_t* media, const char* id) {
  char bytes[4];
  return media->ReadAll(bytes, 4) && std::memcmp(bytes, id, 4) == 0;
}

}  // namespace

bool sacd_dsdiff_t::Open(sacd_media_t* media) {
  media_ = media;
  uint64_t size;
  if (!NextIs(media, "FRM8") || !ReadNumber(media, &size) || !NextIs(media, "DSD ")) return false;
  const uint64_t available = media->Size() - kFormHeaderSize;

  std::vector<uint8_t> common_tag;
  // The size counts from behind the 12 bytes of header, so it includes the 4 of "DSD " just read.
  // One that claims more than the file holds is cut to the file's end.
  DsdiffChunks form(media, kFormHeaderSize + 4, kFormHeaderSize + std::min(size, available));
  for (DsdiffChunk chunk; form.Next(&chunk);) {
    if (chunk.Is("PROP")) {
      if (!ReadProperties(chunk, &common_tag)) return false;
    } else if (chunk.Is("DSD ")) {
      sound_start_ = chunk.begin;
      sound_end_ = chunk.end;
    } else if (chunk.Is("DST ")) {
      if (!ReadDstSound(chunk)) return false;
    } else if (chunk.Is("DSTI")) {
      index_start_ = chunk.begin;
      index_entries_ = chunk.size() / kIndexEntrySize;
    } else if (chunk.Is("DIIN")) {
      ReadMarks(chunk);
    } else if (chunk.Is("ID3 ")) {
      tags_.push_back(LoadDsdTag(media, chunk.size()));
    }
  }
  // Tags belong to tracks by their order. The one among the properties serves the first track, and
  // only when the form has none of its own.
  if (tags_.empty()) tags_.push_back(common_tag);

  if (!dst_) {
    // 2822400 Hz and 2 channels give 352800 * 2 / 75 = 9408 bytes. A remainder shorter than a
    // frame isn't counted, but a track that runs to the end still reaches it, since FramePosition
    // then gives sound_end_.
    frame_size_ = sample_rate_ / 8 * int64_t{channels_} / kFramesPerSecond;
    frame_count_ = frame_size_ > 0 ? (sound_end_ - sound_start_) / frame_size_ : 0;
  }
  if (sample_rate_ == 0 || channels_ == 0 || frame_count_ == 0) return false;
  CutIntoTracks();
  // Lets reading begin right after Open. SelectTrack doesn't look at the area, so this works for
  // multichannel files too.
  return SelectTrack(0, kTwoChannelArea);
}

bool sacd_dsdiff_t::ReadProperties(const DsdiffChunk& chunk, std::vector<uint8_t>* tag) {
  if (!NextIs(media_, "SND ")) return false;
  DsdiffChunks properties(media_, chunk.begin + 4, chunk.end);
  for (DsdiffChunk property; properties.Next(&property);) {
    if (property.Is("FS  ")) {
      if (!ReadNumber(media_, &sample_rate_)) return false;
    } else if (property.Is("CHNL")) {
      if (!ReadNumber(media_, &channels_)) return false;
      // The count alone settles the layout only for 2, 5 and 6 channels. An LSCO chunk that comes
      // later replaces it.
      speaker_layout_ = channels_ == 2 ? 0 : channels_ == 5 ? 3 : channels_ == 6 ? 4 : 65535;
    } else if (property.Is("LSCO")) {
      uint16_t layout;
      if (!ReadNumber(media_, &layout)) return false;
      speaker_layout_ = layout;
    } else if (property.Is("ID3 ")) {
      *tag = LoadDsdTag(media_, property.size());
    }
  }
  return true;
}

bool sacd_dsdiff_t::ReadDstSound(const DsdiffChunk& chunk) {
  DsdiffChunks chunks(media_, chunk.begin, chunk.end);
  DsdiffChunk information;
  uint32_t frames;
  if (!chunks.Next(&information) || !information.Is("FRTE") || information.size() != 6 ||
      !ReadNumber(media_, &frames)) {
    return false;
  }
  dst_ = true;
  frame_count_ = frames;
  sound_start_ = information.end;
  sound_end_ = chunk.end;
  return true;
}

void sacd_dsdiff_t::ReadMarks(const DsdiffChunk& chunk) {
  DsdiffChunks chunks(media_, chunk.begin, chunk.end);
  for (DsdiffChunk mark; chunks.Next(&mark);) {
    uint8_t bytes[kMarkSize];
    if (!mark.Is("MARK") || mark.size() < kMarkSize || !media_->ReadAll(bytes, kMarkSize)) continue;
    const int hours = zenmo::ReadBigEndian<uint16_t>(bytes);
    const int64_t samples = zenmo::ReadBigEndian<uint32_t>(bytes + 4);
    const int64_t offset = zenmo::ReadBigEndian<int32_t>(bytes + 8);
    marks_.push_back({.type = zenmo::ReadBigEndian<uint16_t>(bytes + 12),
                      .seconds = hours * 3600 + bytes[2] * 60 + bytes[3],
                      .samples = samples + offset});
  }
}

// The marks may stand before the sound whose length they need, so they wait
// until the whole file has been seen.
void sacd_dsdiff_t::CutIntoTracks() {
  const double end = static_cast<double>(frame_count_) / kFramesPerSecond;
  tracks_ = {{0, end}};
  bool marked = false;
  for (const Mark& mark : marks_) {
    const double time =
        std::clamp(mark.seconds + static_cast<double>(mark.samples) / sample_rate_, 0.0, end);
    if (mark.type == kTrackStart) {
      if (marked) {
        // The next start ends a track, unless a stop mark has already ended it earlier. Starts at
        // 3 s and then at 1 s make the first track run from 3 to 1, which has a duration of 0.
        tracks_.back().stop = std::min(tracks_.back().stop, time);
        tracks_.push_back({});
      }
      marked = true;
      tracks_.back() = {time, end};
    } else if (mark.type == kTrackStop) {
      tracks_.back().stop = time;
    }
  }
}

int sacd_dsdiff_t::TrackCount(SacdArea area) const {
  const bool here = area == kTwoChannelArea ? channels_ == 2 : channels_ > 2;
  return here ? static_cast<int>(tracks_.size()) : 0;
}

bool sacd_dsdiff_t::SelectTrack(int track, SacdArea area) {
  if (track < 0 || track >= static_cast<int>(tracks_.size())) return false;
  current_track_ = track;
  read_start_ = FramePosition(FrameAt(tracks_[track].start));
  // A track that stops before it starts gets no bytes, rather than a negative size.
  read_end_ = std::max(read_start_, FramePosition(FrameAt(tracks_[track].stop)));
  // Comes last, because FramePosition may have moved the medium while it looked for DST frames.
  return media_->Seek(read_start_);
}

double sacd_dsdiff_t::SeekSeconds(double seconds) {
  const Track& track = tracks_[current_track_];
  const int64_t frame = FrameAt(track.start + std::clamp(seconds, 0.0, track.duration()));
  media_->Seek(std::clamp(FramePosition(frame), read_start_, read_end_));
  // A track that starts at 1.5 s begins with frame 112, at 1.4933 s. Without the limit a seek to 0
  // would answer with a time below 0.
  return std::max(0.0, static_cast<double>(frame) / kFramesPerSecond - track.start);
}

int64_t sacd_dsdiff_t::FrameAt(double time) const {
  // A time at a frame's very beginning may come out a hair too early.
  const double frame = std::max(0.0, time * kFramesPerSecond + 1e-6);
  return frame >= frame_count_ ? frame_count_ : static_cast<int64_t>(frame);
}

int64_t sacd_dsdiff_t::FramePosition(int64_t frame) {
  if (frame >= frame_count_) return sound_end_;
  if (!dst_) return sound_start_ + frame * frame_size_;

  // Stays 0 when the index has no entry or can't be read. The position is then -12, before any
  // sound, and so leads to counting.
  uint64_t indexed = 0;
  if (frame < index_entries_ && media_->Seek(index_start_ + frame * kIndexEntrySize)) {
    ReadNumber(media_, &indexed);
  }
  // The index tells where a frame's bytes begin, but reading starts at the header before them.
  const int64_t position = static_cast<int64_t>(indexed) - kFrameHeaderSize;
  return position >= sound_start_ && position < sound_end_ ? position : CountedPosition(frame);
}

int64_t sacd_dsdiff_t::CountedPosition(int64_t frame) {
  const int64_t longest = sample_rate_ / 8 * int64_t{channels_} / kFramesPerSecond + 1;
  // Entry k is where the search for frame 75 * k begins. A first call for frame 160 walks there
  // from frame 0 and notes the places of 75 and 150; a later one for 200 starts at 150 and takes
  // 50 steps.
  if (counted_.empty()) counted_.push_back(sound_start_);
  const int64_t known = std::min<int64_t>(frame / kFramesPerSecond, std::ssize(counted_) - 1);
  int64_t position = counted_[known];
  for (int64_t at = known * kFramesPerSecond; at < frame;) {
    const std::optional<DstFrame> next = FindDstFrame(position, sound_end_, longest);
    if (!next) return sound_end_;
    position = next->end;
    if (++at == std::ssize(counted_) * kFramesPerSecond) counted_.push_back(position);
  }
  return position;
}

bool sacd_dsdiff_t::ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) {
  return dst_ ? ReadDstFrame(buffer, length, kind) : ReadPlainFrame(buffer, length, kind);
}

// Fills up the track's last frame with silence.
bool sacd_dsdiff_t::ReadPlainFrame(uint8_t* buffer, int* length, SacdFrame* kind) {
  const int64_t left = std::max<int64_t>(0, read_end_ - media_->Position());
  int64_t read = media_->Read(buffer, std::min<int64_t>(*length, left));
  read -= read % channels_;
  *kind = read > 0 ? SacdFrame::kDsd : SacdFrame::kDamaged;
  if (read == 0) *length = 0;
  std::fill(buffer + read, buffer + *length, kDsdSilence);
  return read > 0;
}

bool sacd_dsdiff_t::ReadDstFrame(uint8_t* buffer, int* length, SacdFrame* kind) {
  // On the way in, the length is the room in the buffer, and a frame that needs more is passed
  // over like damage. On the way out it is the frame's size.
  const std::optional<DstFrame> frame = FindDstFrame(media_->Position(), read_end_, *length);
  const bool read = frame && media_->Seek(frame->begin) && media_->ReadAll(buffer, frame->size);
  if (read) media_->Seek(frame->end);
  *length = read ? static_cast<int>(frame->size) : 0;
  *kind = read ? SacdFrame::kDst : SacdFrame::kDamaged;
  return read;
}

// Between the frames stand checksums, and in a damaged file anything.
std::optional<sacd_dsdiff_t::DstFrame> sacd_dsdiff_t::FindDstFrame(int64_t position, int64_t end,
                                                                   int64_t longest) {
  while (position < end) {
    uint8_t header[kFrameHeaderSize];
    if (!media_->Seek(position) || !media_->ReadAll(header, sizeof(header))) break;
    const auto size = zenmo::ReadBigEndian<uint64_t>(header + 4);
    // Must hold before `next` is used. A checksum with a size of 2^64 - 12 would make `next` equal
    // to the position, and the loop would never end.
    const bool fits = size > 0 && size <= static_cast<uint64_t>(longest);
    const int64_t begin = position + kFrameHeaderSize;
    const int64_t next = begin + static_cast<int64_t>(size + size % 2);
    if (fits && std::memcmp(header, "DSTF", 4) == 0) {
      return DstFrame{begin, static_cast<int64_t>(size), next};
    }
    // The search begins one byte further on, or it would find the same id again.
    position = fits && std::memcmp(header, "DSTC", 4) == 0 ? next : SkipDamage(position + 1, end);
  }
  return std::nullopt;
}

int64_t sacd_dsdiff_t::SkipDamage(int64_t position, int64_t end) {
  constexpr std::string_view kId = "DST";  // of frames and checksums
  char block[4096];
  while (position < end && media_->Seek(position)) {
    const std::string_view bytes(block, media_->Read(block, sizeof(block)));
    const size_t found = bytes.find(kId);
    if (found != bytes.npos) return position + static_cast<int64_t>(found);
    if (bytes.size() < kId.size()) break;
    // Goes back over the last 2 bytes, so that an id cut by the block's border is found: a full
    // block moves the position by 4094. With fewer than 3 bytes it wouldn't move forward at all,
    // hence the check above.
    position += std::ssize(bytes) - std::ssize(kId) + 1;
  }
  return end;
}

void sacd_dsdiff_t::GetTrackInfo(int track, SacdTrackInfo* info) const {
  // A negative track becomes a huge index, and fails both tests below.
  const size_t index = track;
  info->duration = index < tracks_.size() ? tracks_[index].duration() : 0;
  if (index < tags_.size()) ReadDsdTag(tags_[index], info);
}

}  // namespace playcore
