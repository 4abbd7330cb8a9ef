/*
 * Takes the voice on the capture thread, copies it, and lets the thread "Audio Mixer" bring the
 * blocks to their place in the song, fade them, convert them to the voice file's rate and append
 * them. start_time_ and the file's duration together tell where in the song the next sample falls,
 * so a new segment empties the file and sets the time in one task. Stop closes the thread with
 * Finish, which hands over the file as a stream.
 */
#include "playcore/audio/singing/recorders/file_mix_control.h"

#include <algorithm>

#include "playcore/common/samples/sample_volume.h"

namespace playcore {

std::shared_ptr<FileMixControl> FileMixControl::Create(const std::wstring& path,
                                                       GetSongTime get_song_time,
                                                       base::Closure on_failure) {
  std::unique_ptr<VoiceFile> file = VoiceFile::Create();
  if (!file) return nullptr;
  std::shared_ptr<FileMixControl> recorder(
      new FileMixControl(path, std::move(file), std::move(get_song_time), std::move(on_failure)));
  return recorder->thread_.IsOpen() ? recorder : nullptr;
}

FileMixControl::FileMixControl(std::wstring path, std::unique_ptr<VoiceFile> file,
                               GetSongTime get_song_time, base::Closure on_failure)
    : IMixControl(std::move(get_song_time), std::move(on_failure)),
      path_(std::move(path)),
      file_(std::move(file)) {}

int FileMixControl::RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                               int sample_rate, int64_t) {
  const auto block = StereoBlock::Copy(samples, frames, bytes_per_sample, channels, sample_rate);
  // A refused block must not reach Accept, which would use up the mark that the recording resumes.
  if (!block || !thread_.IsOpen()) return -1;
  const std::optional<Voice> voice = Accept(block);
  if (!voice) return 0;
  return thread_.Post("FileMixControl::RecordData", [this, voice] { Write(*voice); }) ? 0 : -1;
}

void FileMixControl::NewStream(int64_t segment_start) {
  thread_.Post("FileMixControl::NewStream", [this, segment_start] { StartSegment(segment_start); });
}

void FileMixControl::Stop() {
  thread_.Close("FileMixControl::Stop", [this] { Finish(); });
}

// ---- On "Audio Mixer"

void FileMixControl::Write(const Voice& voice) {
  if (error()) return;
  if (!BringToItsPlace(voice)) return Fail();
  StereoBlock* const block = voice.block.get();
  if (block->frames() == 0) return;
  ApplyVolumePercent(block->samples.data(), static_cast<int>(block->samples.size()),
                     fade_.NextPercent(block->frames(), block->sample_rate), StereoBlock::kBits);
  if (!file_->Append(resampler_.Convert(*block))) Fail();
}

bool FileMixControl::BringToItsPlace(const Voice& voice) {
  if (!voice.song) return true;
  const int64_t length = voice.duration();
  // While the file is empty its start may still move, but not before the segment's: a first block
  // of 10 ms that ends at 10.01 s begins the voice at 10 s.
  if (file_->duration() == 0) start_time_ = std::max(voice.song->place - length, start_time_);
  const int64_t end = start_time_ + file_->duration() + length;
  const int64_t missing = placer_.Correct(end, length, *voice.song, voice.resumes);
  if (missing < 0) voice.block->DropFirst(-missing);
  return missing <= 0 || file_->AppendSilence(missing);
}

void FileMixControl::StartSegment(int64_t start) {
  if (error()) return;
  // The new start is set only once the file is empty; until then the old one belongs to the voice
  // in it.
  if (!file_->Clear()) return Fail();
  resampler_.Reset();
  start_time_ = start;
  fade_ = {};
}

void FileMixControl::Finish() {
  voice_stream_ = file_->TakeStream();
  if (!voice_stream_) Fail();
}

}  // namespace playcore
