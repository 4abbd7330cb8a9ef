// RIFF/WAVE files: PCM, float, A-law and mu-law in packets of 50 ms, and ADPCM
// and GSM block by block.
#pragma once

#include "playcore/formats/splitter/media_container.h"

namespace playcore {

class AudioTrack;

// Durations and seeks are in whole seconds, cut off; the packets carry the true
// times of their own place in the file.
class WaveContainer : public MediaContainer {
 public:
  explicit WaveContainer(ISourceStream* stream);
  ~WaveContainer() override;

  bool Open() override;
  bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) override;
  bool Prepare() override { return false; }
  bool Seek(int64_t target, int64_t* actual) override;
  std::string GetFormatName() override { return "WAV"; }
  bool ReadPacket(PacketList& packets) override;

 private:
  // Leaves the stream behind the header of the chunk.
  bool FindChunk(const char* id, uint32_t* size);
  bool ReadFormat();
  bool SetPacket(const WAVEFORMATEX& wave, const std::vector<uint8_t>& format);
  bool FindData();

  int64_t TimeAt(int64_t data_position) const;
  int64_t WholeFrames(int64_t size) const;

  scoped_refptr<AudioTrack> track_;
  int64_t data_start_ = 0;
  int64_t data_size_ = 0;
  int64_t packet_bytes_ = 0;
  int64_t samples_per_packet_ = 0;
  int64_t sample_rate_ = 0;
  int64_t frame_bytes_ = 0;  // what can't be cut: a sample of all channels, or a block
};

}  // namespace playcore
