#include "playcore/formats/dsd/disc/sacd_texts.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "common/big_endian.h"
#include "platform/base/encodings.h"

namespace playcore {
namespace {

constexpr int kCodePages[] = {base::kSystemCodePage, 20127, 28591, 932, 949, 936, 950, 28591};
constexpr size_t kLongestText = 2047;  // characters; a longer one stays as it is
// Offsets have 16 bits, so this leaves room for the texts at the last of them. It keeps 255
// tracks from each walking through a table of forged length.
constexpr size_t kLargestBlock = 128 * 1024;
constexpr uint8_t kTitleItem = 1;

std::optional<std::string_view> TextAt(std::span<const uint8_t> block, size_t offset) {
  const std::string_view bytes(reinterpret_cast<const char*>(block.data()), block.size());
  const size_t end = bytes.find('\0', offset);
  if (end == bytes.npos) return std::nullopt;
  return bytes.substr(offset, end - offset);
}

std::string ToUtf8(std::string_view text, uint8_t character_set) {
  const std::wstring wide = base::SysMultiByteToWide(text, kCodePages[character_set & 7]);
  return wide.size() > kLongestText ? std::string(text) : base::WideToUTF8(wide);
}

}  // namespace

std::string ReadSacdDiscText(std::span<const uint8_t> block, SacdDiscText item,
                             uint8_t character_set) {
  const size_t offset = zenmo::ReadBigEndian<uint16_t>(&block[16 + 2 * item]);
  return offset == 0 ? "" : ToUtf8(TextAt(block, offset).value_or(""), character_set);
}

// A track's texts are a count and three spare bytes, then for each item its type, a spare byte,
// and its text with any number of zeros behind it.
std::string ReadSacdTrackTitle(std::span<const uint8_t> block, int track, uint8_t character_set) {
  block = block.first(std::min(block.size(), kLargestBlock));
  size_t at = zenmo::ReadBigEndian<uint16_t>(&block[8 + 2 * track]);
  if (at == 0 || at >= block.size()) return "";
  const int items = block[at];
  at += 4;
  std::string_view title;
  for (int i = 0; i < items; ++i) {
    const std::optional<std::string_view> text = TextAt(block, at + 2);
    if (!text) break;
    if (block[at] == kTitleItem && !text->empty()) title = *text;
    at += 2 + text->size();
    while (at < block.size() && block[at] == 0) ++at;
  }
  return ToUtf8(title, character_set);
}

}  // namespace playcore
