#include "playcore/audio/singing/recorders/file_mix_control.h"

#include "playcore/common/samples/sample_volume.h"

namespace playcore {

std::shared_ptr<FileMixControl> FileMixControl::Create(const std::wstring& path,
                                                       base::Closure on_failure) {
  std::unique_ptr<VoiceFile> file = VoiceFile::Create();
  if (!file) return nullptr;
  std::shared_ptr<FileMixControl> recorder(
      new FileMixControl(path, std::move(file), std::move(on_failure)));
  return recorder->thread_.IsOpen() ? recorder : nullptr;
}

FileMixControl::FileMixControl(std::wstring path, std::unique_ptr<VoiceFile> file,
                               base::Closure on_failure)
    : IMixControl(std::move(on_failure)), path_(std::move(path)), file_(std::move(file)) {}

int FileMixControl::RecordData(const void* samples, int frames, int bytes_per_sample, int channels,
                               int sample_rate, int64_t) {
  const auto block = StereoBlock::Copy(samples, frames, bytes_per_sample, channels, sample_rate);
  if (!block || !thread_.IsOpen()) return -1;
  if (!active()) return 0;
  return thread_.Post("FileMixControl::RecordData", [this, block] { Write(block.get()); }) ? 0 : -1;
}

void FileMixControl::NewStream(int64_t segment_start) {
  thread_.Post("FileMixControl::NewStream", [this, segment_start] { StartSegment(segment_start); });
}

void FileMixControl::Stop() {
  thread_.Close("FileMixControl::Stop", [this] { Finish(); });
}

// ---- On "Audio Mixer"

void FileMixControl::Write(StereoBlock* block) {
  if (error()) return;
  ApplyVolumePercent(block->samples.data(), static_cast<int>(block->samples.size()),
                     fade_.NextPercent(block->frames(), block->sample_rate), StereoBlock::kBits);
  if (!file_->Append(resampler_.Convert(*block))) Fail();
}

void FileMixControl::StartSegment(int64_t start) {
  if (error()) return;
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
