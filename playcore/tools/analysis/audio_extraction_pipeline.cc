/*
 * Pulls decoded sound out of the decoder and pushes it into a receiver, on the caller's thread.
 * Run asks the receiver once how many frames it needs, derives a block size from that, and leaves
 * the loop to Feed. Open has to succeed first; Seek and Run share the decoder's position, so a run
 * starts where the last seek or run left it.
 */
#include "playcore/tools/analysis/audio_extraction_pipeline.h"

#include <algorithm>
#include <new>

#include "common/pcm_conversion.h"
#include "playcore/tools/analysis/audio_sample.h"

namespace playcore {
namespace {

// Every read is a round trip to the decoder's thread: they should be few.
constexpr int64_t kWishesPerBlock = 10;
// 1,048,576 frames, about 24 seconds at 44,100 Hz.
constexpr int64_t kFramesWithoutWish = 1 << 20;

}  // namespace

bool AudioExtractionPipeline::Open(const wchar_t* path) {
  // Opened in a local first, so that a failure leaves decoder_ as it was.
  scoped_refptr<IDecoderEx> decoder;
  if (FAILED(CreateDecoderEx(decoder.Receive())) || !decoder->Open(path)) return false;
  decoder_ = std::move(decoder);
  return true;
}

std::optional<PlayInfo> AudioExtractionPipeline::GetPlayInfo() const {
  if (!decoder_) return std::nullopt;
  PlayInfo info{};
  decoder_->GetPlayInfo(&info);
  return info;
}

bool AudioExtractionPipeline::Run(scoped_refptr<IAudioSampleReceiver> receiver) {
  const std::optional<PlayInfo> format = GetPlayInfo();
  if (!format || format->sample_rate <= 0 ||
      !zenmo::IsSupportedSampleBits(format->bits_per_sample)) {
    return false;
  }
  // A negative wish is the receiver's way to decline the format; 0 means that it has no wish.
  const int wish = receiver->GetRequiredFrames(format->sample_rate);
  if (wish < 0) return false;
  receiver_ = std::move(receiver);
  try {
    // The product is 64 bits wide, so a large wish can't overflow here; AudioSample::Create turns
    // down what exceeds an int. A wish of 1,024 frames gives blocks of 10,240.
    return Feed(*format, wish > 0 ? wish * kWishesPerBlock : kFramesWithoutWish);
  } catch (const std::bad_alloc&) {
    return false;
  }
}

bool AudioExtractionPipeline::Feed(const PlayInfo& format, int64_t block_frames) {
  const int bits = format.bits_per_sample;
  const auto block = AudioSample::Create(16, format.channels, format.sample_rate, block_frames);
  // At 16 bits both names stand for one block, and the decoder writes straight into what the
  // receiver gets. Other depths need a second buffer of the same number of frames.
  const auto decoded =
      bits == 16 ? block
                 : AudioSample::Create(bits, format.channels, format.sample_rate, block_frames);
  if (!block || !decoded) return false;

  const int frame_bytes = bits / 8 * format.channels;
  const int wanted = block->GetFrameCount() * frame_bytes;
  for (;;) {
    // A read error counts as 0 bytes and so ends the run like the end of the sound.
    const int bytes = std::max(decoder_->Read(decoded->GetData(), wanted), 0);
    // The count can only shrink, which is enough here: after a short read the loop ends.
    block->SetFrameCount(bytes / frame_bytes);
    if (decoded != block) {
      zenmo::ConvertPcmSamples(decoded->GetData(), block->GetFrameCount() * format.channels, bits,
                               format.sample_kind == kFloatSamples, block->GetData(), 16, false);
    }
    // The receiver comes first in the condition, so it also gets the last, short block. That one
    // is empty when the sound ends exactly with a block. A refusal still makes the run a success.
    if (!receiver_->Receive(block.get()) || bytes != wanted) return true;
  }
}

}  // namespace playcore
