// DSD files as a host hears them: through the graph of the decoder object.
#include <gtest/gtest.h>

#include <cmath>

#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/dst_encoder.h"
#include "playcore/include/decoder.h"
#include "playcore/include/play_info.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

struct Decoded {
  PlayInfo info{};
  std::vector<float> pcm;
};

// A file that doesn't open gives zeroed info and no samples, so the tests fail at their
// expectations. Read counts in bytes, and 0 ends the loop.
Decoded Decode(const std::string& path) {
  Decoded decoded;
  scoped_refptr<IDecoderEx> decoder;
  CreateDecoderEx(decoder.Receive());
  if (!decoder->Open(base::FilePath::FromUTF8(path).value().c_str())) return decoded;
  decoder->GetPlayInfo(&decoded.info);
  std::vector<float> piece(100'000);
  while (int size = decoder->Read(piece.data(), piece.size() * sizeof(float))) {
    decoded.pcm.insert(decoded.pcm.end(), piece.begin(), piece.begin() + size / sizeof(float));
  }
  return decoded;
}

// Mean power in decibels, over all channels together. A sine of amplitude 0.5 has a mean square of
// 0.125, about -9 dB.
double Level(const float* samples, size_t count) {
  double sum = 0;
  for (size_t i = 0; i < count; ++i) sum += samples[i] * samples[i];
  return 10 * std::log10(sum / count);
}

TEST(DsdDecoding, GivesFloatPcmAtTheLevelOfFfmpeg) {
  // Ten seconds: 2,822,400 bits a second for each channel, 64 for each sample at 44,100 Hz.
  const DsdSound sound = Modulate(Tone(1000, 0.5), 10 * 2822400);
  const std::string path = test::WriteFile("tone.dsf", MakeDsf(sound));
  const Decoded ours = Decode(path);
  EXPECT_EQ(ours.info.channels, 2);
  EXPECT_EQ(ours.info.sample_rate, 44100);
  EXPECT_EQ(ours.info.duration, 100'000'000);
  // Three samples fewer per channel than the 441,000 of ten seconds. This is an ASSERT because the
  // indexing below needs the samples to be there.
  ASSERT_EQ(ours.pcm.size() / 2, 440'997);

  const std::string theirs =
      test::ReadFile(test::MakeMedia("tone.f32", "-i " + path + " -ar 44100 -f f32le"));
  const auto* reference = reinterpret_cast<const float*>(theirs.data());
  // Leaves out the first second and the last, so that neither the start nor the end of the filters
  // counts. Levels are compared, not samples, as two different filters needn't agree on those.
  const size_t start = 2 * 44100, count = 2 * 8 * 44100;
  EXPECT_NEAR(Level(&ours.pcm[start], count), Level(reference + start, count), 0.1);
}

TEST(DsdDecoding, PlaysDsdiffFilesPlainAndCompressed) {
  const DsdSound sound = Modulate(Tone(1000, 0.5), 2822400);
  const std::string properties = DsdiffProperties(2, 2822400);
  const Decoded plain =
      Decode(test::WriteFile("plain.dff", MakeDsdiff({properties, DsdiffSound(sound)})));
  const Decoded dst = Decode(
      test::WriteFile("dst.dff", MakeDsdiff({properties, DsdiffDstSound(EncodeDst(sound))})));
  EXPECT_EQ(plain.pcm.size() / 2, 44100 - 3);
  // DST is lossless, so the samples must match exactly, not just nearly.
  EXPECT_TRUE(dst.pcm == plain.pcm);
}

}  // namespace
}  // namespace playcore
