// Reads DSF files: one track of one-bit audio, stored in turn by blocks of a
// few kilobytes for each channel.
#pragma once

#include <vector>

#include "playcore/formats/dsd/sacd_reader.h"

namespace playcore {

class sacd_dsf_t : public sacd_reader_t {
 public:
  bool Open(sacd_media_t* media) override;

  int TrackCount(SacdArea area) const override;
  int ChannelCount() const override { return channels_; }
  int SpeakerLayout() const override { return speaker_layout_; }
  int SampleRate() const override { return sample_rate_; }

  bool SelectTrack(int track, SacdArea area) override;
  bool IsDst() const override { return false; }
  int64_t DataSize() const override { return channel_size_ * channels_; }
  // In whole seconds.
  double CurrentDuration() const override;

  bool ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) override;
  // To the beginning of a group of blocks.
  double SeekSeconds(double seconds) override;

  // Reads the tag: a song that is still arriving shouldn't wait for its end before it plays.
  void GetTrackInfo(int track, SacdTrackInfo* info) const override;

 private:
  bool ReadBlocks();

  sacd_media_t* media_ = nullptr;
  int channels_ = 0;
  int speaker_layout_ = 0;
  int sample_rate_ = 0;
  int64_t samples_ = 0;
  bool lowest_bit_first_ = false;
  int block_size_ = 0;
  int64_t data_start_ = 0;
  int64_t channel_size_ = 0;     // bytes of each channel that hold sound
  int64_t next_ = 0;             // of those, the byte that the next frame begins with
  std::vector<uint8_t> blocks_;  // one of each channel
  uint64_t tag_position_ = 0;    // behind the sound, 0 for none
};

}  // namespace playcore
