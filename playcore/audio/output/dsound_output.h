// Plays through DirectSound on the default device: a looping buffer of one
// second, written behind the play cursor.
#pragma once

#include <condition_variable>
#include <mutex>
#include <vector>

#include "platform/base/ref_counted.h"
#include "platform/sound/pcm_format.h"
#include "platform/sound/renderers/direct_sound.h"
#include "playcore/audio/output/i_output.h"

namespace playcore {

// It plays once a tenth of the buffer is queued: a sound shorter than that
// never starts. When nothing new comes for longer than what is queued, the old
// second is heard again.
// Failures are those of DirectSound.
class DSoundOutput final : public IOutput {
 public:
  HRESULT Open(int sample_rate, int channels, int bits_per_sample, bool is_float) override;

  HRESULT StartIfReady() override;
  HRESULT Pause() override;
  HRESULT Reset() override;

  HRESULT Write(const void* data, int bytes) override;
  void Drain() override;
  int GetFreeSpace() override;

  HRESULT SetVolume(LONG volume) override { return buffer_->SetVolume(volume); }
  HRESULT GetVolume(LONG* volume) override { return buffer_->GetVolume(volume); }
  HRESULT SetPan(LONG pan) override { return buffer_->SetPan(pan); }
  HRESULT GetPan(LONG* pan) override { return buffer_->GetPan(pan); }

 private:
  using Hold = std::unique_lock<std::mutex>;

  HRESULT CreateBuffer(const sound::PcmFormat& format);
  HRESULT StartLocked();
  // Returns when all is queued or forgotten, or when a pause comes.
  HRESULT QueueUnwritten(Hold* hold);
  HRESULT QueueWhatFitsLocked();
  // Null data is silence.
  HRESULT CopyLocked(int offset, const char* data, int bytes);
  // Asks how far the device has come.
  HRESULT FollowPlayCursorLocked();
  int FreeBytesLocked() const;

  scoped_refptr<IDirectSound8> device_;
  scoped_refptr<IDirectSoundBuffer> buffer_;
  int size_ = 0;
  int frame_size_ = 0;
  BYTE silence_ = 0;

  std::mutex lock_;  // not held in a wait
  std::condition_variable changed_;
  int write_offset_ = 0;
  int play_cursor_ = 0;
  int queued_ = 0;  // bytes between the two
  bool playing_ = false;
  bool paused_ = false;
  std::vector<char> unwritten_;  // what waits for space
};

}  // namespace playcore
