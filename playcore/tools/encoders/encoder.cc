/*
 * Finds the encoder class for a format number in a table, makes one and opens it. It also holds
 * the way in which encoders that write through file_ open it.
 */
#include "playcore/tools/encoders/encoder.h"

#include "playcore/include/encoder_wrapper.h"
#include "playcore/tools/encoders/codec_encoders.h"
#include "playcore/tools/encoders/wave_encoder.h"

namespace playcore {
namespace {

template <class T>
scoped_refptr<Encoder> Make() {
  return new T;
}

// Searched from the top, so a format should have one row only.
constexpr struct {
  int format;
  scoped_refptr<Encoder> (*make)();
} kEncoders[] = {
    {kMp3File, &Make<MP3Encoder>},   {kWaveFile, &Make<WaveEncoder>}, {kM4aFile, &Make<M4AEncoder>},
    {kFlacFile, &Make<FlacEncoder>}, {kApeFile, &Make<APEEncoder>},
};

}  // namespace

bool Encoder::OpenFile(const base::FilePath& path) {
  // Has to precede open: on a file that is already open the call may have no effect.
  file_.rdbuf()->pubsetbuf(nullptr, 0);
  // Reading is asked for as well, because a codec can read its output back through FileIO. With
  // trunc the file is made if it doesn't exist.
  file_.open(path.AsUTF8(), std::ios::in | std::ios::out | std::ios::trunc | std::ios::binary);
  return file_.is_open();
}

scoped_refptr<Encoder> CreateEncoderForFormat(const base::FilePath& path, int format, int setting) {
  for (const auto& row : kEncoders) {
    if (row.format != format) continue;
    scoped_refptr<Encoder> encoder = row.make();
    // When Open fails, the only reference ends here and the encoder goes with it.
    return encoder->Open(path, setting) ? encoder : nullptr;
  }
  return nullptr;
}

}  // namespace playcore
