// The tap that feeds a sing-along recorder with the music, before any effect.
#pragma once

#include <cstdint>

namespace playcore {

// ASPManager calls it on the thread that streams the music.
class BranchCallback {
 public:
  // A block of integer samples, which lies `offset` (100 ns) beyond the place that is heard.
  // Answers how many of the frames stay in the block for those behind the tap.
  virtual int Receive(const void* pcm, int frames, int bytes_per_sample, int channels,
                      int sample_rate, int64_t offset) = 0;
  // From the sing-along controller: 100 leaves the music as it is.
  virtual void SetMusicVolume(int percent) = 0;
  // What comes next doesn't belong to what came before.
  virtual void Flush() = 0;
  // A new segment begins at this place of the song, in 100 ns.
  virtual void NewStream(int64_t segment_start) = 0;

 protected:
  ~BranchCallback() = default;
};

}  // namespace playcore
