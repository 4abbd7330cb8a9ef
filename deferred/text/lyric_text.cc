/*
 * Reads lyric files and converts between their bytes and their text. Plain files are decoded by
 * their byte-order mark. A KRC payload is unscrambled and then decompressed, and encoding does the
 * same backwards, so the two must change together. Every failure comes out as an empty text, which
 * can't be told from a file without text.
 */
#include "deferred/text/lyric_text.h"

#include <zlib.h>

#include <memory>

#include "common/scramble.h"
#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/utf16.h"

namespace lyric::internal {
namespace {

constexpr int64_t kLargestFile = 16 << 20;
constexpr std::string_view kMagic = "krc";
constexpr size_t kHeaderSize = 4;

// Its own inverse.
void Scramble(char* bytes, size_t size) {
  zenmo::ApplyScrambleKey({reinterpret_cast<uint8_t*>(bytes), size});
}

}  // namespace

std::wstring ReadLyricFile(const base::FilePath& path) {
  std::string bytes;
  if (!base::ReadFileToString(path, &bytes, kLargestFile)) return {};
  return DecodeLyricText(bytes);
}

std::wstring DecodeLyricText(std::string_view bytes) {
  if (bytes.size() < 4) return {};
  if (bytes.starts_with("\xEF\xBB\xBF")) return base::UTF8ToWide(bytes.substr(3));
  if (bytes.starts_with("\xFF\xFE")) return base::UTF16LEToWide(bytes.substr(2));
  return base::SysNativeMBToWide(bytes);
}

std::string ReadKrcFile(const base::FilePath& path) {
  std::string payload;
  if (!base::ReadFileToString(path, &payload, kLargestFile)) return {};
  return DecodeKrcPayload(payload);
}

std::string DecodeKrcPayload(std::string_view payload) {
  if (payload.size() < kHeaderSize || !payload.starts_with(kMagic)) return {};
  // A copy, as Scramble works in place and the payload is only a view.
  std::string body(payload.substr(kHeaderSize));
  Scramble(body.data(), body.size());

  auto text = std::make_unique_for_overwrite<char[]>(kLongestKrcText);
  // Goes in as the room there is and comes back as the bytes written. A longer text makes
  // uncompress fail instead of being cut.
  uLongf length = kLongestKrcText;
  int result = uncompress(reinterpret_cast<Bytef*>(text.get()), &length,
                          reinterpret_cast<const Bytef*>(body.data()), body.size());
  return result == Z_OK ? std::string(text.get(), length) : std::string();
}

std::string EncodeKrcPayload(std::string_view text) {
  if (text.size() > kLongestKrcText) return {};
  // The most that compress can need for this size; afterwards length is what it really used.
  uLongf length = compressBound(text.size());
  std::string payload = "krc1" + std::string(length, '\0');
  char* body = payload.data() + kHeaderSize;
  if (compress(reinterpret_cast<Bytef*>(body), &length, reinterpret_cast<const Bytef*>(text.data()),
               text.size()) != Z_OK) {
    return {};
  }
  // Only the compressed bytes, not the unused room behind them, which is cut off next.
  Scramble(body, length);
  payload.resize(kHeaderSize + length);
  return payload;
}

}  // namespace lyric::internal
