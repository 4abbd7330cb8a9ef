/*
 * Moves sound from a source to an output in turns: wait for room, read, apply the levels, play,
 * and fill the rest with a gap. The first Start creates the thread and the destructor joins it; in
 * between, Start and Pause only flip a flag that each turn looks at. A turn that fails ends the
 * thread for good, since a later Start finds it still joinable and makes no other.
 */
#include "platform/sound/pcm_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/base/thread.h"
#include "platform/shared/include/session_volume.h"
#include "platform/sound/pcm_levels.h"

namespace sound {
namespace {

// In place, from the last frame on.
void DoubleChannel(BYTE* data, int frames, int sample_bytes) {
  // Backwards, because frames move towards the end: of three 2-byte samples the last goes from
  // byte 4 to byte 8 before the second is written to byte 4. The first is moved onto itself, which
  // memcpy doesn't allow.
  for (int i = frames - 1; i >= 0; --i) {
    BYTE* frame = data + 2 * i * sample_bytes;
    std::memmove(frame, data + i * sample_bytes, sample_bytes);
    std::memcpy(frame + sample_bytes, frame, sample_bytes);
  }
}

}  // namespace

PcmFormat PcmStream::DeviceFormat(PcmFormat format) {
  format.channels = std::max(format.channels, 2);
  return format;
}

std::unique_ptr<PcmStream> PcmStream::Open(PcmDevice* device, const PcmFormat& format,
                                           PcmSource* source, const PcmLevels* levels,
                                           HRESULT* result) {
  std::unique_ptr<PcmOutput> output = OpenOutput(device, DeviceFormat(format), result);
  if (!output) return nullptr;
  return std::make_unique<PcmStream>(std::move(output), format, source, levels);
}

PcmStream::PcmStream(std::unique_ptr<PcmOutput> output, const PcmFormat& format, PcmSource* source,
                     const PcmLevels* levels)
    : output_(std::move(output)),
      format_(format),
      device_format_(DeviceFormat(format)),
      source_(source),
      levels_(levels),
      // A tenth of a second, the most that one turn plays.
      buffer_(size_t{1} * (format.sample_rate / 10 + 1) * device_format_.frame_bytes()) {}

PcmStream::~PcmStream() {
  // WaitForRoom returns within a tenth of a second, so the join is short. The output is destroyed
  // after it, when no thread uses it any more.
  closing_ = true;
  if (thread_.joinable()) thread_.join();
}

void PcmStream::Start() {
  playing_ = true;
  if (!thread_.joinable()) thread_ = std::thread(&PcmStream::Run, this);
}

void PcmStream::Pause() {
  playing_ = false;
  // A turn only copies, into room that the device has: it isn't worth a lock that
  // the thread would take each time.
  while (reading_) std::this_thread::yield();
}

void PcmStream::Run() {
  base::SetCurrentThreadName("PCM output");
  while (!closing_) {
    const HRESULT result = PlaySome();
    if (SUCCEEDED(result)) continue;
    source_->OnDeviceLost(result);
    return;
  }
}

HRESULT PcmStream::PlaySome() {
  int wanted = 0;
  HRESULT result = output_->WaitForRoom(&wanted);
  if (FAILED(result) || wanted <= 0) return result;
  // At 8000 Hz the buffer holds 801 frames. Room beyond that is left to the next turn.
  wanted = std::min(wanted, static_cast<int>(buffer_.size() / device_format_.frame_bytes()));

  // Must be set before playing_ is looked at. Pause clears playing_ and then waits for reading_,
  // so either this turn sees the pause or Pause sees this turn; the other way round a Read could
  // begin after Pause has returned.
  reading_ = true;
  const bool playing = playing_;
  const int frames = playing ? source_->Read(buffer_.data(), wanted) : 0;
  if (frames > 0) {
    if (format_.channels < device_format_.channels) {
      DoubleChannel(buffer_.data(), frames, format_.frame_bytes());
    }
    ApplyLevels(device_format_, levels_->volume, levels_->balance, buffer_.data(), frames,
                IsSessionMuted() ? 0 : GetSessionLevel());
    result = output_->Play(buffer_.data(), frames);
    source_->OnPlayed(frames, output_->latency());
  }
  // Not before OnPlayed is over, which Pause promises. The gap below doesn't touch the source.
  reading_ = false;

  // With 400 frames wanted and 100 read, 300 of gap follow.
  if (frames < wanted && SUCCEEDED(result)) {
    result =
        output_->PlayGap(wanted - frames, playing ? PcmOutput::Gap::kLate : PcmOutput::Gap::kPause);
  }
  return result;
}

}  // namespace sound
