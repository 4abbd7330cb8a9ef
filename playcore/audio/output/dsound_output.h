// Plays through DirectSound on the default device: a looping buffer of one
// second, written behind the play cursor.
#pragma once

#include <condition_variable>
#include <mutex>
#include <vector>

#include "platform/base/ref_counted.h"
#include "platform/sound/direct_sound.h"
#include "playcore/audio/output/i_output.h"

namespace playcore {

// It plays once a tenth of the buffer is queued: a sound shorter than that
// never starts. Sound that comes too late is heard as soon as it is there.
// Failures are those of DirectSound.
class DSoundOutput final : public IOutput {
 public:
  HRESULT Open(int sample_rate, int channels, int bits_per_sample, bool is_float) override;

  HRESULT StartIfReady() override;
  HRESULT Pause() override;
  HRESULT Stop() override { return Pause(); }
  HRESULT Reset() override;

  HRESULT Write(const void* data, int bytes, int channels, int sample_rate,
                int bits_per_sample) override;
  void Drain() override;
  int GetFreeSpace() override;

  HRESULT SetVolume(LONG volume) override { return buffer_->SetVolume(volume); }
  HRESULT GetVolume(LONG* volume) override { return buffer_->GetVolume(volume); }
  HRESULT SetPan(LONG pan) override { return buffer_->SetPan(pan); }
  HRESULT GetPan(LONG* pan) override { return buffer_->GetPan(pan); }

 private:
  using Hold = std::unique_lock<std::mutex>;

  HRESULT CreateBuffer(const WAVEFORMATEX& format);
  HRESULT StartLocked();
  // Queues as much of the data, or of silence when it is null, as there is
  // space for.
  HRESULT QueueLocked(const char* data, int bytes, int* taken);
  HRESULT CopyLocked(int offset, const char* data, int bytes);
  // False after a Reset.
  bool WaitForSpace(Hold* hold, int reset_count);
  // Asks how far the device has come.
  HRESULT FollowPlayCursorLocked();
  int FreeBytesLocked() const;

  scoped_refptr<IDirectSound8> device_;
  scoped_refptr<IDirectSoundBuffer> buffer_;
  int size_ = 0;
  BYTE silence_ = 0;

  std::mutex lock_;  // not held in a wait
  std::condition_variable changed_;
  int write_offset_ = 0;
  int play_cursor_ = 0;
  int queued_ = 0;  // bytes between the two
  bool playing_ = false;
  bool paused_ = false;
  int reset_count_ = 0;
  std::vector<char> unwritten_;  // of the last Write, while it waits or a pause has ended it
};

}  // namespace playcore
