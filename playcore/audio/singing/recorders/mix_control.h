// The real-time recorder: mixes voice and music while the song plays, into an M4A file.
#pragma once

#include <memory>

#include "playcore/audio/ring_buffer.h"
#include "playcore/audio/singing/closable_thread.h"
#include "playcore/audio/singing/fade_in.h"
#include "playcore/audio/singing/recorders/i_mix_control.h"
#include "playcore/audio/singing/recorders/voice_placer.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {

// Voice and music wait for each other, 15 seconds at most: older voice is written alone,
// older music is dropped. Each new segment of the music starts the file anew.
//
// Music comes before it is heard, up to a second. A recording that begins in mid-song so
// has the voice alone until the listener has got to the first block. What the song plays while
// the recording is paused isn't in the file, unless that is two seconds at most: a song that is
// paused, too, fades on, and the host may pause or resume the two a little apart.
class MixControl final : public IMixControl {
 public:
  // Null, with the reason in errno, when the file or the encoder can't be opened.
  static std::shared_ptr<MixControl> Create(const std::wstring& path, GetSongTime get_song_time,
                                            base::Closure on_failure);
  ~MixControl() override { Stop(); }

  int RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                 int sample_rate, int64_t time) override;
  int Receive(const void* pcm, int frames, int bytes_per_sample, int channels, int sample_rate,
              int64_t offset) override;
  void SetMusicVolume(int percent) override { music_volume_ = percent; }
  void Flush() override;
  void NewStream(int64_t segment_start) override;
  void Stop() override;

 private:
  static constexpr int kSampleRate = 44100;
  static constexpr int kMostKept = 2 * kSampleRate;  // frames of music from a pause
  static constexpr int kBufferBytes = 15 * kSampleRate * StereoBlock::kFrameBytes;

  MixControl(base::FilePath path, scoped_refptr<Encoder> encoder, GetSongTime get_song_time,
             base::Closure on_failure);

  // Frames and times of the song.
  static int64_t FrameAt(int64_t place) { return place * kSampleRate / kUnitsPerSecond; }
  static int64_t TimeOf(int64_t frame) { return frame * kUnitsPerSecond / kSampleRate; }

  // All that follows runs on "Audio Mixer".
  void AddVoice(const Voice& voice);
  void AppendVoice(std::span<const int16_t> samples);
  void BringToItsPlace(const Voice& voice);
  // Goes on at this frame of the song. Without the music before it, if that is more than kMostKept.
  void SkipTo(int64_t frame);
  void AddMusic(const StereoBlock& block, int64_t place, int64_t lead);
  void DropMusic(int bytes);
  // All behind this place of the song: it won't be heard, since the track has changed.
  void DropMusicBehind(int64_t place);
  void StartSegment(int64_t start);
  void Finish();
  // As much as there is of both.
  void Mix();
  void EncodeVoiceAlone(int bytes);
  void Encode(int16_t* samples, int bytes);

  const base::FilePath path_;
  scoped_refptr<Encoder> encoder_;
  std::atomic<int> music_volume_{100};
  zenmo::RingBuffer voice_{kBufferBytes};
  zenmo::RingBuffer music_{kBufferBytes};
  BlockResampler voice_resampler_{kSampleRate};
  BlockResampler music_resampler_{kSampleRate};
  bool awaits_music_ = true;           // whose first block is placed by its time
  std::optional<int64_t> next_frame_;  // of the song: what is written next
  VoicePlacer placer_;
  FadeIn fade_;
  ClosableThread thread_{"Audio Mixer"};
};

}  // namespace playcore
