// The file-mode recorder: keeps the voice apart, to be mixed with its song afterwards.
#pragma once

#include <memory>

#include "playcore/audio/singing/closable_thread.h"
#include "playcore/audio/singing/fade_in.h"
#include "playcore/audio/singing/recorders/i_mix_control.h"
#include "playcore/audio/singing/recorders/voice_file.h"
#include "playcore/audio/singing/recorders/voice_placer.h"

namespace playcore {

// Of the music it takes only that a segment begins, where the voice starts anew. After a
// failure the voice that was written until then is still there.
class FileMixControl final : public IMixControl {
 public:
  // `path` is only kept. Null, with the reason in errno, when the voice file can't be made.
  static std::shared_ptr<FileMixControl> Create(const std::wstring& path, GetSongTime get_song_time,
                                                base::Closure on_failure);
  ~FileMixControl() override { Stop(); }

  int RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                 int sample_rate, int64_t time) override;
  int Receive(const void*, int frames, int, int, int, int64_t) override { return frames; }
  void SetMusicVolume(int) override {}
  void Flush() override {}
  void NewStream(int64_t segment_start) override;
  void Stop() override;
  scoped_refptr<ISourceStream> GetVoiceStream() override { return voice_stream_; }
  int64_t GetStartTime() const override { return start_time_; }
  int64_t GetDuration() const override { return file_->duration(); }
  std::wstring GetPath() const override { return path_; }

 private:
  FileMixControl(std::wstring path, std::unique_ptr<VoiceFile> file, GetSongTime get_song_time,
                 base::Closure on_failure);

  // These run on "Audio Mixer".
  void Write(const Voice& voice);
  bool BringToItsPlace(const Voice& voice);
  void StartSegment(int64_t start);
  void Finish();

  const std::wstring path_;
  const std::unique_ptr<VoiceFile> file_;
  scoped_refptr<ISourceStream> voice_stream_;
  int64_t start_time_ = 0;
  VoicePlacer placer_;
  BlockResampler resampler_{VoiceFile::kSampleRate};
  FadeIn fade_;
  ClosableThread thread_{"Audio Mixer"};
};

}  // namespace playcore
