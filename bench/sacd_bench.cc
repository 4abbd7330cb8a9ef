// What a track of an SACD image costs in the decoder object, against the same frames in a
// DSDIFF file. "ratio" is of the processor time, and should stay below 1.1 for a song. The
// short track shows what the open costs: the splitters before ours search an image longer.
#include <benchmark/benchmark.h>

#include <fstream>

#include "bench/measures.h"
#include "platform/base/encodings.h"
#include "platform/base/ref_counted.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/dst_encoder.h"
#include "playcore/formats/dsd/testing/sacd_image.h"
#include "playcore/include/decoder.h"

namespace {

using namespace playcore;

std::wstring Store(const std::string& name, const std::string& bytes) {
  std::ofstream(bench::ScratchPath(name), std::ios::binary) << bytes;
  return base::UTF8ToWide(bench::ScratchPath(name));
}

// Returns the count of bytes.
int64_t Decode(const std::wstring& path) {
  scoped_refptr<IDecoderEx> decoder;
  CreateDecoderEx(decoder.Receive());
  decoder->Open(path.c_str());
  std::vector<char> buffer(1 << 16);
  int64_t total = 0;
  for (int size; (size = decoder->Read(buffer.data(), 1 << 16)) > 0;) total += size;
  return total;
}

void ImageAgainstFile(benchmark::State& state, int seconds, bool dst, int sector_size) {
  const DsdSound piece = Modulate(Tone(1000, 0.5), 2822400 / 5);
  const SacdImage::Frames piece_frames = dst ? EncodeDst(piece) : CutIntoFrames(piece);
  DsdSound sound;
  SacdImage::Frames frames;
  for (int i = 0; i < 5 * seconds; ++i) {
    sound.bytes.insert(sound.bytes.end(), piece.bytes.begin(), piece.bytes.end());
    frames.insert(frames.end(), piece_frames.begin(), piece_frames.end());
  }
  const std::wstring image = Store(
      "disc.iso", SacdImage{.areas = {{.dst = dst, .tracks = {{frames}}}}}.Write(sector_size));
  const std::wstring file =
      Store("file.dff", MakeDsdiff({DsdiffProperties(2, 2822400),
                                    dst ? DsdiffDstSound(frames) : DsdiffSound(sound)}));
  const int64_t size = Decode(file);
  if (size == 0 || Decode(image) != size) state.SkipWithError("they don't decode alike");

  double of_image = 0, of_file = 0;
  for (auto _ : state) {
    of_image += bench::ProcessorSecondsOf([&] { Decode(image); });
    of_file += bench::ProcessorSecondsOf([&] { Decode(file); });
  }
  state.counters["ratio"] = of_image / of_file;
  state.counters["times_real_time"] = seconds * state.iterations() / of_image;
}
BENCHMARK_CAPTURE(ImageAgainstFile, song, 180, false, 2048)->Iterations(3);
BENCHMARK_CAPTURE(ImageAgainstFile, song_2064, 180, false, 2064)->Iterations(3);
BENCHMARK_CAPTURE(ImageAgainstFile, dst, 30, true, 2048)->Iterations(2);
BENCHMARK_CAPTURE(ImageAgainstFile, short_track, 5, false, 2048)->Iterations(5);

}  // namespace

BENCHMARK_MAIN();
