// Sound out of files, through the built player core and as ffmpeg has it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/base/encodings.h"
#include "playcore/include/decoder.h"
#include "playcore/include/play_info.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace test {

struct Sound {
  PlayInfo info{};
  std::string pcm;
};

// What the decoder object gives from a position on (100 ns); nothing when it can't
// open the file.
inline std::optional<Sound> Decode(const std::string& path, int64_t from = 0) {
  scoped_refptr<IDecoderEx> decoder;
  PlayCore().Get<decltype(CreateDecoderEx)>("CreateDecoderEx")(decoder.Receive());
  if (!decoder->Open(base::UTF8ToWide(path).c_str())) return std::nullopt;
  if (from > 0) decoder->Seek(from);
  Sound sound;
  decoder->GetPlayInfo(&sound.info);
  std::vector<char> buffer(100'000);
  int size;
  while ((size = decoder->Read(buffer.data(), static_cast<int>(buffer.size()))) > 0) {
    sound.pcm.append(buffer.data(), size);
  }
  return sound;
}

// The same by ffmpeg; `format` is its name of raw PCM, as "s16le".
inline std::string DecodeByFfmpeg(const std::string& path, const std::string& format) {
  return ReadFile(MakeMedia("decoded.raw", "-i '" + path + "' -map 0:a:0 -f " + format));
}

}  // namespace test
