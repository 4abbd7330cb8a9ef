/*
 * Regroups one-bit audio from a byte per channel into four-byte words per channel, and carries an
 * incomplete word over from call to call.
 */
#include "platform/sound/endpoints/dsd_word_output.h"

#include <algorithm>

namespace sound {
namespace {

// What is packed at a time.
constexpr int kBlockFrames = 4096;

}  // namespace

DsdWordOutput::DsdWordOutput(std::unique_ptr<PcmOutput> words, int channels)
    : words_(std::move(words)),
      channels_(channels),
      silence_(kWordBytes * channels, kDsdSilence),
      packed_(kBlockFrames * channels) {}

HRESULT DsdWordOutput::WaitForRoom(int* frames) {
  // Room for 10 words with 3 frames held is room for 10 * 4 - 3 = 37 more frames.
  const HRESULT result = words_->WaitForRoom(frames);
  *frames = std::max(*frames * kWordBytes - held_, 0);
  return result;
}

HRESULT DsdWordOutput::Play(const void* data, int frames) {
  const auto* next = static_cast<const BYTE*>(data);
  const int word_frame = kWordBytes * channels_;
  while (frames > 0) {
    for (; frames > 0 && held_ < kBlockFrames; --frames, ++held_) {
      // With two channels, frame 5 is byte 1 of word 1: its bytes go to 1 * 8 + 1 = 9 and, for the
      // second channel, 13.
      BYTE* place = &packed_[held_ / kWordBytes * word_frame + held_ % kWordBytes];
      for (int channel = 0; channel < channels_; ++channel) place[channel * kWordBytes] = *next++;
    }
    const int words = held_ / kWordBytes;
    if (words == 0) break;
    held_ %= kWordBytes;
    const HRESULT result = words_->Play(packed_.data(), words);
    if (FAILED(result)) return result;
    // The incomplete word moves to the front, where the next frames continue it.
    if (held_ > 0) std::copy_n(&packed_[words * word_frame], word_frame, packed_.begin());
  }
  return S_OK;
}

HRESULT DsdWordOutput::PlayGap(int frames, Gap gap) {
  // Held sound must come out before the gap. With 3 frames held, a gap of 10 adds 1 frame of
  // silence, then 9 / 4 = 2 words.
  const int filling = held_ > 0 ? kWordBytes - held_ : 0;
  const HRESULT result = Play(silence_.data(), filling);
  return FAILED(result) ? result : words_->PlayGap(std::max(frames - filling, 0) / kWordBytes, gap);
}

}  // namespace sound
