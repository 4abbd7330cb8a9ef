/*
 * Reads a track in frames of 1/75 second and turns each into one packet. ReadPacket() takes a
 * frame from NextFrame(), which returns plain frames directly until the first DST frame appears;
 * from then on all frames pass through the pool, which keeps their order and hands them out late.
 * The frame is then packed as it is or converted to float PCM. time_stamp_ runs along with the
 * packets and is set anew by Seek(). Open() has to succeed first, as it makes the reader and sizes
 * the buffers.
 */
#include "playcore/formats/dsd/super_cd_decoder.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "common/unknown.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/include/dsd_media_type.h"

namespace playcore {
namespace {

constexpr int kPcmRate = 44100;
// 588 for any rate of the source, so pcm_ depends only on the number of channels.
constexpr int kPcmFrames = kPcmRate / 75;  // in a frame of one-bit samples

}  // namespace

bool SuperCDDecoder::Open(int track) {
  reader_ = sacd_reader_t::Create(media_->Kind());
  if (!reader_ || !reader_->Open(media_) || !SelectTrack(track)) return false;
  channels_ = reader_->ChannelCount();
  rate_ = reader_->SampleRate();
  // Refuses the numbers that would make no sense below.
  if (pcm_stage_.Init(channels_, rate_, kPcmRate) != 0) return false;
  // For two channels at 2,822,400 Hz this is 2 * 4704 = 9408 bytes.
  frame_size_ = channels_ * (rate_ / 8 / 75);
  inputs_.resize(DstDecoderPool::kSlots * (frame_size_ + 1));
  outputs_.resize(DstDecoderPool::kSlots * frame_size_);
  pcm_.resize(kPcmFrames * channels_);
  return true;
}

// A source that lists no tracks plays from where its reader stands.
bool SuperCDDecoder::SelectTrack(int track) {
  // Both areas share one numbering: after 10 two-channel tracks, track 12 is index 2 of the
  // multichannel area.
  const int two_channel = reader_->TrackCount(kTwoChannelArea);
  if (track < two_channel) return reader_->SelectTrack(track, kTwoChannelArea);
  track -= two_channel;
  return track >= reader_->TrackCount(kMultichannelArea) ||
         reader_->SelectTrack(track, kMultichannelArea);
}

int32_t SuperCDDecoder::BitRate() const {
  const double duration = Duration();
  if (duration <= 0) return 0;
  // The limit is the largest int32_t; converting a larger double would be undefined.
  return static_cast<int32_t>(std::min(reader_->DataSize() * 8 / duration, 0x1p31 - 1));
}

void SuperCDDecoder::DescribeDsd(AudioTrack* track) const {
  track->subtype = MEDIASUBTYPE_DSD;
  track->channels = channels_;
  track->sample_rate = rate_;
  track->bits_per_sample = 1;
  track->block_align = channels_;
  track->average_bytes_per_second = rate_ / 8 * channels_;
}

void SuperCDDecoder::DescribePcm(AudioTrack* track) const {
  track->format_tag = WAVE_FORMAT_IEEE_FLOAT;
  track->channels = channels_;
  track->sample_rate = kPcmRate;
  track->bits_per_sample = 32;
  track->block_align = 4 * channels_;
  track->average_bytes_per_second = 4 * channels_ * kPcmRate;
}

void SuperCDDecoder::Seek(int64_t target) {
  ended_ = false;
  // Frames read before the jump would otherwise come out after it, with the new times.
  while (Drain()) {
  }
  time_stamp_ = DsdTime(reader_->SeekSeconds(static_cast<double>(target) / kUnitsPerSecond));
}

bool SuperCDDecoder::ReadPacket(PacketList& packets, bool dsd_output) {
  if (ended_) return false;
  if (const uint8_t* frame = NextFrame()) {
    dsd_output ? AppendDsd(packets, frame) : AppendPcm(packets, frame);
    return true;
  }
  // PCM gets one more packet, with what the filters still hold, so the end is reported a call
  // later than for one-bit samples.
  ended_ = true;
  if (dsd_output) return false;
  AppendEnd(packets);
  return true;
}

// Null at the end of the track, and when the pool can't be made.
uint8_t* SuperCDDecoder::NextFrame() {
  // The pool returns null while it has no finished frame to give, so reading goes on until one
  // comes out.
  for (;;) {
    const int slot = pool_ ? pool_->current() : 0;
    uint8_t* input = inputs_.data() + slot * (frame_size_ + 1);
    // In and out: the room in the buffer, then the size of the frame. DST needs a byte more for
    // frames that aren't compressed.
    int length = frame_size_ + reader_->IsDst();
    SacdFrame kind;
    if (!reader_->ReadFrame(input, &length, &kind)) return Drain();

    if (kind == SacdFrame::kDamaged) std::fill_n(input, frame_size_, kDsdSilence);
    if (kind != SacdFrame::kDst) {
      if (!pool_) return input;
      // It mustn't overtake the frames that are being decoded.
      std::memmove(input + 1, input, frame_size_);
      // The byte in front makes this an uncompressed DST frame, which the pool takes like the
      // others.
      input[0] = 0;
      length = frame_size_ + 1;
    } else if (!pool_) {
      pool_ = std::make_unique<DstDecoderPool>();
      if (pool_->Start(channels_, rate_) != 0) {
        pool_.reset();
        return nullptr;
      }
    }
    uint8_t* output = outputs_.data() + slot * frame_size_;
    if (uint8_t* decoded = pool_->Decode(input, length, output)) return decoded;
  }
}

uint8_t* SuperCDDecoder::Drain() {
  // Null from one call doesn't mean that the pool is empty, so the other slots are asked too
  // before giving up.
  for (int i = 1; pool_ && i < DstDecoderPool::kSlots; ++i) {
    if (uint8_t* decoded = pool_->Decode(nullptr, 0, nullptr)) return decoded;
  }
  return nullptr;
}

void SuperCDDecoder::AppendDsd(PacketList& packets, const uint8_t* frame) {
  const int64_t start = time_stamp_;
  // A frame of 9408 bytes at 2,822,400 Hz advances the time by 133,333; the fraction is dropped.
  time_stamp_ += frame_size_ * 8 * kUnitsPerSecond / (int64_t{channels_} * rate_);
  packets.push_back(zenmo::Make<MediaPacket>(kStreamNumber, frame, frame_size_, start, time_stamp_,
                                             true, false, true));
}

void SuperCDDecoder::AppendPcm(PacketList& packets, const uint8_t* frame) {
  dsdpcm_converter_i& converter = pcm_stage_.converter();
  // Has to be asked before convert() puts the first frame through.
  const bool first = !converter.started();
  converter.convert(frame, pcm_.data(), frame_size_);
  // With a delay between 40 and 41 samples, 42 are skipped and the first packet keeps 546 of 588.
  int skip = 0;
  if (first) {
    // What comes before the sound has passed the filters.
    skip = static_cast<int>(std::ceil(converter.delay())) + 1;
    pcm_stage_.Declick(pcm_.data(), kPcmFrames, DsdPcmStage::kStart);
  }
  AppendSamples(packets, skip, kPcmFrames - skip);
}

// The sound that is still in the filters.
void SuperCDDecoder::AppendEnd(PacketList& packets) {
  // A frame of silence pushes the last sound out of the filters. The output buffers are free by
  // now, since NextFrame() has returned null.
  std::fill_n(outputs_.data(), frame_size_, kDsdSilence);
  pcm_stage_.converter().convert(outputs_.data(), pcm_.data(), frame_size_);
  pcm_stage_.Declick(pcm_.data(), kPcmFrames, DsdPcmStage::kEnd);
  AppendSamples(packets, 0, static_cast<int>(pcm_stage_.converter().delay()) - 1);
}

void SuperCDDecoder::AppendSamples(PacketList& packets, int first, int count) {
  const int64_t start = time_stamp_;
  // Both first and count are in samples per channel: 588 advance the time by 133,333, the 546 of a
  // first packet by 123,809.
  time_stamp_ += count * kUnitsPerSecond / kPcmRate;
  packets.push_back(zenmo::Make<MediaPacket>(kStreamNumber, pcm_.data() + first * channels_,
                                             count * channels_ * int{sizeof(float)}, start,
                                             time_stamp_, true, false, true));
}

}  // namespace playcore
