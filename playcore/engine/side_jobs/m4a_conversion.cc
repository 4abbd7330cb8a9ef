/*
 * Converts a sound file to M4A: it decodes block by block, sends 16-bit samples through the
 * effects if there are any, and writes the result to an encoder. Run reports the outcome to the
 * sink, Convert checks the files and the format, and Encode loops over the blocks. Effects may
 * hold sound back, so Encode counts what hasn't come out yet and WriteRest fetches it with
 * silence. A stop is noticed before the start and after each read.
 */
#include "playcore/engine/side_jobs/m4a_conversion.h"

#include <algorithm>
#include <filesystem>
#include <vector>

#include "common/pcm_conversion.h"
#include "platform/graph/media_time.h"
#include "playcore/common/run_guarded.h"
#include "playcore/engine/media_info/media_info_extractor.h"
#include "playcore/include/encoder_wrapper.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {
namespace {

constexpr int kKilobitsPerSecond = 96;
constexpr int kBlockFrames = 4096;

int FrameBytes(const PlayInfo& format) { return format.bits_per_sample / 8 * format.channels; }

// By device and inode, so also through links.
bool IsSameFile(const base::FilePath& a, const base::FilePath& b) {
  std::error_code missing;
  // With the error code a missing destination gives false and doesn't throw.
  return std::filesystem::equivalent(a.AsUTF8(), b.AsUTF8(), missing);
}

float Progress(int64_t bytes, const PlayInfo& format) {
  if (format.duration <= 0 || format.duration == kUnknownDuration) return 0;
  const double seconds = static_cast<double>(format.duration) / kUnitsPerSecond;
  // Two seconds of 16-bit stereo at 44,100 Hz are 352,800 bytes, so 88,200 give 0.25. The cap is
  // for sound that runs longer than its stated duration.
  return static_cast<float>(
      std::min(bytes / (seconds * FrameBytes(format) * format.sample_rate), 1.0));
}

}  // namespace

void M4aConversion::Run() const {
  const HRESULT result = RunGuarded([this] { return Convert() ? S_OK : E_FAIL; });
  // Convert has returned by now, so its decoder and encoder are gone when the sink hears of the
  // end.
  if (sink) SUCCEEDED(result) ? sink->OnFinished() : sink->OnFailed();
}

bool M4aConversion::Convert() const {
  // Writing to the source itself would destroy it while it is being read.
  if (stop->is_requested() || IsSameFile(source, destination)) return false;
  MediaInfoExtractor decoder;
  PlayInfo format;
  if (!decoder.OpenFile(source.value().c_str()) || !decoder.GetPlayInfo(&format) ||
      !zenmo::IsSupportedSampleBits(format.bits_per_sample)) {
    return false;
  }
  if (effects) effects->Flush();
  return Encode(&decoder, format);
}

bool M4aConversion::Encode(MediaInfoExtractor* decoder, const PlayInfo& format) const {
  std::vector<uint8_t> buffer(kBlockFrames * FrameBytes(format));
  const auto read = [&] {
    return decoder->ReadPcm(buffer.data(), static_cast<int>(buffer.size()));
  };

  // The destination stays as it is until there is sound for it.
  int bytes = read();
  if (bytes <= 0 || stop->is_requested()) return false;
  const auto encoder = CreateEncoderForFormat(destination, kM4aFile, kKilobitsPerSecond);
  if (!encoder) return false;

  int64_t total = 0, waiting = 0;
  do {
    // Counts what was decoded, not what was written, so progress goes on while effects hold blocks
    // back.
    total += bytes;
    if (sink) sink->OnProgress(Progress(total, format));
    const int written = WriteBlock(encoder.get(), format, buffer, bytes);
    if (written < 0) return false;
    // If 16,384 bytes go in and 12,288 come out, 4096 more are waiting. Effects that lengthen the
    // sound make this negative, and WriteRest then adds nothing.
    waiting += bytes - written;
    bytes = read();
  } while (bytes > 0 && !stop->is_requested());

  // Bytes left in hand mean that a stop ended the loop: for kCancelled the file is still completed
  // with what was written, for other reasons the conversion fails. With none left, 0 is the end of
  // the sound and a negative number a failed read.
  const bool is_wanted =
      bytes > 0 ? stop->reason() == ConversionStop::Reason::kCancelled : bytes == 0;
  return is_wanted && WriteRest(encoder.get(), format, buffer, waiting) && encoder->Finish();
}

// Silence brings them out. What is more than a second doesn't wait: those effects make the
// sound shorter.
bool M4aConversion::WriteRest(Encoder* encoder, const PlayInfo& format, std::span<uint8_t> buffer,
                              int64_t waiting) const {
  const int64_t second = int64_t{format.sample_rate} * FrameBytes(format);
  if (waiting > second) return true;
  // At most about a second of silence goes in, 11 blocks for 16-bit stereo at 44,100 Hz, so
  // effects that give nothing back can't keep the loop going.
  for (int64_t sent = 0; waiting > 0 && sent < second; sent += buffer.size()) {
    // Filled anew each time, as the effects write their output into the same buffer.
    std::ranges::fill(buffer, 0);
    const int written =
        WriteBlock(encoder, format, buffer, static_cast<int>(buffer.size()), waiting);
    if (written < 0) return false;
    waiting -= written;
  }
  return true;
}

int M4aConversion::WriteBlock(Encoder* encoder, const PlayInfo& format, std::span<uint8_t> buffer,
                              int bytes, int64_t most) const {
  uint8_t* pcm = buffer.data();
  if (format.sample_kind == kFloatSamples) {
    // Both sample types have 32 bits, so the conversion can work in place.
    zenmo::ConvertPcmSamples(pcm, bytes / sizeof(float), 32, true, pcm, 32, false);
  } else if (effects && format.bits_per_sample == 16) {
    effects->Process(pcm, bytes, pcm, &bytes, format.sample_rate, format.channels, 16, 0);
    bytes = std::clamp(bytes, 0, static_cast<int>(buffer.size()));
  }
  // Effects that work in blocks of their own give nothing until one is full.
  const int frames = static_cast<int>(std::min<int64_t>(bytes, most) / FrameBytes(format));
  const bool is_written =
      frames == 0 ||
      encoder->Write(pcm, frames, format.sample_rate, format.channels, format.bits_per_sample) > 0;
  return is_written ? frames * FrameBytes(format) : -1;
}

}  // namespace playcore
