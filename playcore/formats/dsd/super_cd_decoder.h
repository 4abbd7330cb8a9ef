// Turns one track of a DSD source into packets: its one-bit samples as they
// are, or float PCM at 44,100 Hz.
//
// One thread at a time uses a decoder. The threads of its pool touch only
// frames that it has handed them.
#pragma once

#include <memory>
#include <vector>

#include "playcore/formats/dsd/dst/dst_decoder_pool.h"
#include "playcore/formats/dsd/pcm/dsd_pcm_stage.h"
#include "playcore/formats/dsd/sacd_reader.h"
#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/splitter/media_packet.h"

namespace playcore {

class SuperCDDecoder {
 public:
  static constexpr int32_t kStreamNumber = 1;  // of all packets

  // The medium outlives the decoder.
  explicit SuperCDDecoder(sacd_media_t* media) : media_(media) {}

  // Tracks count from 0, those with two channels first. False when the source
  // or the track can't be played.
  bool Open(int track);

  double Duration() const { return reader_->CurrentDuration(); }  // seconds
  int32_t BitRate() const;                                        // bits per second
  void DescribeDsd(AudioTrack* track) const;
  void DescribePcm(AudioTrack* track) const;

  // In units of 100 ns. The next packet tells the time that was reached, which may be a little
  // earlier.
  void Seek(int64_t target);
  // Appends the next packet; false at the end of the track.
  bool ReadPacket(PacketList& packets, bool dsd_output);

 private:
  bool SelectTrack(int track);
  uint8_t* NextFrame();
  uint8_t* Drain();
  void AppendDsd(PacketList& packets, const uint8_t* frame);
  void AppendPcm(PacketList& packets, const uint8_t* frame);
  void AppendEnd(PacketList& packets);
  void AppendSamples(PacketList& packets, int first, int count);

  sacd_media_t* const media_;
  std::unique_ptr<sacd_reader_t> reader_;
  int channels_ = 0;
  int rate_ = 0;        // of the one-bit samples
  int frame_size_ = 0;  // bytes of all channels in 1/75 second
  // A frame as read, and as decoded, for each slot of the pool. A DST frame
  // that isn't compressed is one byte longer than what it holds.
  std::vector<uint8_t> inputs_;
  std::vector<uint8_t> outputs_;
  std::unique_ptr<DstDecoderPool> pool_;  // from the first DST frame on

  DsdPcmStage pcm_stage_;
  std::vector<float> pcm_;
  bool ended_ = false;
  int64_t time_stamp_ = 0;  // of the next packet, in units of 100 ns
};

}  // namespace playcore
