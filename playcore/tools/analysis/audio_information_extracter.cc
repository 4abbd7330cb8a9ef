// Each extraction is a chain of receivers behind the pipeline:
//
//   ExtractSamples    resampler -> the host's
//   ExtractChannels   channel splitter -> the host's
//   ExtractSpectrum   channel splitter -> a spectrum generator for each channel -> the host's
#include "playcore/include/audio_information_extracter.h"

#include <algorithm>

#include "platform/base/native_library.h"
#include "platform/graph/media_time.h"
#include "playcore/tools/analysis/audio_channel_splitter.h"
#include "playcore/tools/analysis/audio_extraction_pipeline.h"
#include "playcore/tools/analysis/audio_resampler.h"
#include "playcore/tools/analysis/audio_spectrum_generator.h"

namespace playcore {
namespace {

// Three seconds at 44,100 Hz give 132,300 frames; a fraction of a frame is dropped. An unknown
// duration gives 0, the same as an empty file.
int64_t FrameCount(const PlayInfo& info) {
  if (info.duration == kUnknownDuration) return 0;
  // Widened before the multiplication, as duration times rate can exceed 64 bits.
  const __int128 frames = static_cast<__int128>(info.duration) * info.sample_rate / kUnitsPerSecond;
  return static_cast<int64_t>(std::clamp<__int128>(frames, 0, INT64_MAX));
}

// Builds a new chain of receivers for each extraction, but all of them run through the one
// pipeline. They share its open file and its position, so without a Seek between them a second
// extraction goes on from where the first stopped reading.
class AudioInformationExtracter : public zenmo::Implements<IAudioInformationExtracter> {
 public:
  bool Open(const wchar_t* path) override { return pipeline_.Open(path); }

  bool Seek(double seconds) override {
    const double position = seconds * kUnitsPerSecond;
    // Converting a double that an int64_t can't hold is undefined, hence the test before the cast.
    // The lower bound is itself a valid value, while 2^63 is one too many.
    const bool fits = position >= -0x1p63 && position < 0x1p63;  // NaN doesn't
    return fits && pipeline_.Seek(static_cast<int64_t>(position));
  }

  void GetInfo(int* bits_per_sample, int* channels, int* sample_rate, int64_t* frame_count,
               int* bit_rate) override {
    const std::optional<PlayInfo> info = pipeline_.GetPlayInfo();
    // Without an open file the caller's variables keep their values. With one, a null pointer just
    // skips its field.
    if (!info) return;
    if (bits_per_sample) *bits_per_sample = info->bits_per_sample;
    if (channels) *channels = info->channels;
    if (sample_rate) *sample_rate = info->sample_rate;
    if (frame_count) *frame_count = FrameCount(*info);
    if (bit_rate) *bit_rate = info->bit_rate;
  }

  bool ExtractSamples(int bits, int channels, int sample_rate, bool,
                      IAudioSampleReceiver* sink) override {
    // Only 16 bits and mono are granted, which is what AudioResampler makes. It also divides by
    // the rate, so that must be positive.
    if (!sink || bits != 16 || channels != 1 || sample_rate <= 0) return false;
    // The sink is asked at the target rate, the one it will see; the resampler scales the answer
    // up to the file's rate when the pipeline asks in turn.
    const int wish = sink->GetRequiredFrames(sample_rate);
    return wish >= 0 && pipeline_.Run(zenmo::Make<AudioResampler>(sink, sample_rate, wish));
  }

  bool ExtractSpectrum(const int* channels, int count, int fft_size,
                       IAudioSpectrumReceiver** receivers) override {
    if (!channels || count <= 0 || !receivers) return false;
    auto splitter = zenmo::Make<AudioChannelSplitter>();
    for (int i = 0; i < count; ++i) {
      // A null anywhere in the list ends the call before a single block is read.
      if (!receivers[i]) return false;
      // The generator needs a positive size. Anything below becomes 1, which is odd, so its
      // Receive refuses the block and no spectrum comes out.
      splitter->AddReceiver(
          channels[i], zenmo::Make<AudioSpectrumGenerator>(receivers[i], std::max(fft_size, 1)));
    }
    return pipeline_.Run(splitter);
  }

  bool ExtractChannels(const int* channels, int count, int,
                       IAudioSampleReceiver** receivers) override {
    // Exactly one channel is granted, and the splitter is there to cut it out of the interleaved
    // blocks.
    if (!channels || count != 1 || !receivers || !receivers[0]) return false;
    auto splitter = zenmo::Make<AudioChannelSplitter>();
    splitter->AddReceiver(channels[0], receivers[0]);
    return pipeline_.Run(splitter);
  }

 private:
  AudioExtractionPipeline pipeline_;
};

}  // namespace
}  // namespace playcore

// Detach gives the reference up to the caller, who has to release it.
ZENMO_EXPORT HRESULT CreateAudioInformationExtracter(IAudioInformationExtracter** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<playcore::AudioInformationExtracter>().Detach();
  return S_OK;
}
ZENMO_ORDINAL(7, CreateAudioInformationExtracter)
