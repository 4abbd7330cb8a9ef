/*
 * Checks the headers of a DSF file, then joins the channels, which the file keeps in separate
 * blocks, into sound that changes channel with each byte. `next_` counts bytes of one channel, and
 * `blocks_` holds the group of blocks it lies in. ReadFrame loads a group only when `next_` stands
 * on a group's border, so SelectTrack and SeekSeconds must set `next_` and the medium to the same
 * border. GetTrackInfo borrows the medium for the tag and puts it back.
 */
#include "playcore/formats/dsd/files/sacd_dsf.h"

#include <algorithm>
#include <cstring>

#include "playcore/common/reversed_bits.h"
#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/formats/dsd/files/dsd_tag.h"

namespace playcore {
namespace {

#pragma pack(push, 1)
// ReadChunk fills these structs straight from the file, so they can't have padding: aligned as
// usual, this one would take 32 bytes instead of 28. Numbers are taken in the machine's byte
// order, which has to be little-endian like the file's.
struct DsdChunk {
  char id[4];  // "DSD "
  uint64_t size;
  uint64_t file_size;
  uint64_t tag_position;  // 0 for none
};
static_assert(sizeof(DsdChunk) == 28);

struct FormatChunk {
  char id[4];  // "fmt "
  uint64_t size;
  uint32_t version;
  uint32_t format;  // 0
  uint32_t channel_type;
  uint32_t channels;
  uint32_t sample_rate;
  uint32_t bits;     // 1 when the oldest sample is the lowest bit, 8 when it is the highest
  uint64_t samples;  // of each channel
  uint32_t block_size;
  uint32_t reserved;
};
static_assert(sizeof(FormatChunk) == 52);

struct DataChunk {
  char id[4];  // "data"
  uint64_t size;
};
static_assert(sizeof(DataChunk) == 12);
#pragma pack(pop)

constexpr int kSpeakerLayouts[] = {5, 0, 6, 1, 2, 3, 4};  // by channel type, from 1 on
// Keeps `blocks_` to 6 MB, with 6 channels at most.
constexpr uint32_t kMaxBlockSize = 1 << 20;
constexpr uint64_t kMaxSamples = uint64_t{1} << 48;  // keeps sizes and times in 64 bits

template <class Chunk>
bool ReadChunk(sacd_media_t* media, const char* id, Chunk* chunk) {
  return media->ReadAll(chunk, sizeof(*chunk)) && std::memcmp(chunk->id, id, 4) == 0;
}

}  // namespace

bool sacd_dsf_t::Open(sacd_media_t* media) {
  media_ = media;
  DsdChunk head;
  if (!ReadChunk(media, "DSD ", &head) || head.size != sizeof(head)) return false;
  tag_position_ = head.tag_position;

  FormatChunk format;
  if (!ReadChunk(media, "fmt ", &format) || format.format != 0) return false;
  if (format.channel_type < 1 || format.channel_type > std::size(kSpeakerLayouts)) return false;
  if (format.channels < 1 || format.channels > 6) return false;
  if (format.bits != 1 && format.bits != 8) return false;
  // ReadFrame and SeekSeconds divide by the block size, so it can't be 0.
  if (format.block_size < 1 || format.block_size > kMaxBlockSize) return false;
  if (format.samples > kMaxSamples) return false;
  channels_ = format.channels;
  speaker_layout_ = kSpeakerLayouts[format.channel_type - 1];
  sample_rate_ = format.sample_rate;
  samples_ = format.samples;
  lowest_bit_first_ = format.bits == 1;
  block_size_ = format.block_size;
  channel_size_ = samples_ / 8;
  blocks_.resize(channels_ * block_size_);

  DataChunk data;
  // The chunk's size includes its id and the size itself, so the sum leads to the data even when
  // the chunk is longer than the 52 bytes read.
  if (!media->Seek(sizeof(head) + format.size) || !ReadChunk(media, "data", &data)) return false;
  // The medium stands here now and `next_` is 0, so reading can begin without SelectTrack.
  data_start_ = sizeof(head) + format.size + sizeof(data);
  return true;
}

int sacd_dsf_t::TrackCount(SacdArea area) const {
  return area == kTwoChannelArea ? channels_ == 2 : channels_ > 2;
}

bool sacd_dsf_t::SelectTrack(int track, SacdArea area) {
  if (track != 0) return false;
  next_ = 0;
  return media_->Seek(data_start_);
}

double sacd_dsf_t::CurrentDuration() const {
  return sample_rate_ > 0 ? static_cast<double>(samples_ / sample_rate_) : 0;
}

bool sacd_dsf_t::ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) {
  const int64_t wanted = *length / channels_;
  int64_t done = 0;
  while (done < wanted && next_ < channel_size_) {
    const int64_t offset = next_ % block_size_;
    // With blocks of 4096 bytes, a frame of 4704 takes 4096 from one group and 608 from the next.
    // The next call goes on at 608 in the group already loaded.
    if (offset == 0 && !ReadBlocks()) break;
    const int64_t count = std::min({wanted - done, block_size_ - offset, channel_size_ - next_});
    for (int c = 0; c < channels_; ++c) {
      const uint8_t* from = blocks_.data() + c * block_size_ + offset;
      uint8_t* to = buffer + done * channels_ + c;
      for (int64_t i = 0; i < count; ++i) to[i * channels_] = from[i];
    }
    done += count;
    next_ += count;
  }
  *kind = done > 0 ? SacdFrame::kDsd : SacdFrame::kDamaged;
  if (done == 0) *length = 0;
  std::fill(buffer + done * channels_, buffer + *length, kDsdSilence);
  return done > 0;
}

// What the file lacks is silence. False when nothing is left of it.
bool sacd_dsf_t::ReadBlocks() {
  const int64_t read = media_->Read(blocks_.data(), blocks_.size());
  if (lowest_bit_first_) {
    for (int64_t i = 0; i < read; ++i) blocks_[i] = kReversedBits[blocks_[i]];
  }
  std::fill(blocks_.begin() + read, blocks_.end(), kDsdSilence);
  return read > 0;
}

double sacd_dsf_t::SeekSeconds(double seconds) {
  // Limited while still a double, as a time far out wouldn't fit the integer.
  const double byte = std::clamp<double>(seconds * sample_rate_ / 8, 0, channel_size_);
  // 1.5 s at 2822400 Hz is byte 529200, in group 129, so `next_` becomes 528384 and the answer
  // about 1.498 s. Any other place than a border would make ReadFrame go on with the old group.
  next_ = static_cast<int64_t>(byte) / block_size_ * block_size_;
  media_->Seek(data_start_ + next_ * channels_);
  return sample_rate_ > 0 ? next_ * 8.0 / sample_rate_ : 0;
}

void sacd_dsf_t::GetTrackInfo(int track, SacdTrackInfo* info) const {
  info->duration = track == 0 ? CurrentDuration() : 0;
  const auto size = static_cast<uint64_t>(media_->Size());
  if (tag_position_ == 0 || tag_position_ >= size) return;
  // Playing may be under way, and ReadBlocks goes on from wherever the medium stands.
  const int64_t position = media_->Position();
  media_->Seek(tag_position_);
  ReadDsdTag(LoadDsdTag(media_, size - tag_position_), info);
  media_->Seek(position);
}

}  // namespace playcore
