// What a sing-along recording leaves behind: the voice, its place in the song, and the
// host's choices for the mix. See IMixStream.
#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "common/unknown.h"
#include "platform/base/lock.h"
#include "playcore/include/mix_stream.h"

namespace playcore {

class MixJobRunner;

// Any thread may call it and release it. A job holds a reference until it has ended.
class MixStream : public zenmo::Implements<IMixStream> {
 public:
  // `voice`, which may be null, begins at `start_time` of the song and lasts `duration`
  // (100 ns). Jobs write to `path` until the host names another one.
  MixStream(scoped_refptr<ISourceStream> voice, int64_t start_time, std::wstring path,
            int64_t duration);
  ~MixStream() override;

  bool GetVoiceStream(ISourceStream** out) override;
  bool SetVoiceOffset(int milliseconds) override { return Set(&voice_offset_, milliseconds); }
  int64_t GetVoiceStart() override;
  int GetVoiceVolume() override { return voice_volume_; }
  bool SetVoiceVolume(int percent) override;
  int GetMusicVolume() override { return music_volume_; }
  bool SetMusicVolume(int percent) override;
  int64_t GetVoiceEnd() override { return start_time_ + duration_; }
  void SetPitch(int pitch) override { pitch_ = pitch; }
  int GetPitch() override { return pitch_; }
  bool MixStreamToFile(ISourceStream* music, IUnknown* reserved, IMixStreamEvents* events) override;
  bool CancelMix() override;
  bool SetOutputPath(const wchar_t* path) override;

 private:
  // False without a voice.
  bool Set(std::atomic<int>* setting, int value);

  const scoped_refptr<ISourceStream> voice_;
  const int64_t start_time_;
  const int64_t duration_;

  // Atomic, so that a streaming thread never waits for them.
  std::atomic<int> voice_offset_{0};  // milliseconds
  std::atomic<int> voice_volume_{100};
  std::atomic<int> music_volume_{100};
  std::atomic<int> pitch_{0};

  base::Lock path_lock_;
  std::wstring path_;

  std::unique_ptr<MixJobRunner> jobs_;
};

}  // namespace playcore
