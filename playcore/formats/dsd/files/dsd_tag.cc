/*
 * Takes title, artist and album out of an ID3 tag. LoadDsdTag() reads the first ten bytes, works
 * out from them how long the tag is and fetches the rest; ReadDsdTag() then needs only these
 * bytes, not the medium. An ID3v2 tag is walked frame by frame, while an ID3v1 tag has its texts
 * at fixed places. Fields for which an ID3v2 tag has no text stay as they were.
 */
#include "playcore/formats/dsd/files/dsd_tag.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string_view>

#include "common/big_endian.h"
#include "platform/base/encodings.h"
#include "platform/base/utf16.h"

namespace playcore {
namespace {

constexpr size_t kHeaderSize = 10;  // of an ID3v2 tag, and of each frame in it
constexpr size_t kId3v1Size = 128;

using Bytes = std::span<const uint8_t>;

bool StartsWith(Bytes bytes, std::string_view id) {
  return bytes.size() >= id.size() && std::memcmp(bytes.data(), id.data(), id.size()) == 0;
}

// 7 bits a byte, so that no size looks like the beginning of an MPEG frame.
size_t SynchsafeSize(Bytes bytes) {
  // The bytes 0, 0, 2, 1 make 2 * 128 + 1 = 257.
  return (bytes[0] & 127) << 21 | (bytes[1] & 127) << 14 | (bytes[2] & 127) << 7 | (bytes[3] & 127);
}

constexpr int kUtf16Be = 2;  // the encoding that has no byte order mark

std::string Text(Bytes bytes, int encoding = 0) {
  std::string text(bytes.begin(), bytes.end());
  // With the mark put in front, the swap below turns mark and text alike into little endian, and
  // one conversion serves both orders.
  if (encoding == kUtf16Be) text.insert(0, "\xFE\xFF");
  if (text.starts_with("\xFE\xFF")) {
    for (size_t i = 1; i < text.size(); i += 2) std::swap(text[i - 1], text[i]);
  }
  if (!text.starts_with("\xFF\xFE")) return text;
  const std::wstring wide = base::UTF16LEToWide(text.substr(2));
  return base::WideToUTF8(wide.substr(0, wide.find(L'\0')));
}

// The first of these that a tag has tells the text.
struct TextFrames {
  std::string SacdTrackInfo::*text;
  const char* ids[3];
};
// TOPE and TOAL stand twice only to fill the third place.
constexpr TextFrames kTextFrames[] = {
    {&SacdTrackInfo::title, {"TIT2", "TIT1", "TIT3"}},
    {&SacdTrackInfo::artist, {"TPE1", "TOPE", "TOPE"}},
    {&SacdTrackInfo::album, {"TALB", "TOAL", "TOAL"}},
};

void ReadId3v2(Bytes tag, SacdTrackInfo* info) {
  if (tag.size() < kHeaderSize) return;
  const int version = tag[3];
  if (version < 2) return;
  const size_t size = SynchsafeSize(tag.subspan(6));
  if (size > tag.size()) return;
  const bool extended = tag[5] & 0x40;
  tag = tag.subspan(kHeaderSize, std::min(size, tag.size() - kHeaderSize));

  // Sizes inside the tag are synchsafe from version 4 on.
  auto size_at = [&](size_t offset) {
    return version >= 4 ? SynchsafeSize(tag.subspan(offset))
                        : zenmo::ReadBigEndian<uint32_t>(tag.subspan(offset).data());
  };
  if (extended && tag.size() >= 4) {
    // Before version 4 the size leaves out its own 4 bytes.
    size_t skip = size_at(0) + (version >= 4 ? 0 : 4);
    tag = tag.subspan(std::min(skip, tag.size()));
  }
  std::map<std::string, std::string, std::less<>> texts;
  while (tag.size() >= kHeaderSize) {
    const size_t frame_size = size_at(4);
    // Zeros here are padding behind the last frame. A size of at least 1 also makes sure of the
    // encoding byte that is read below. The texts found so far are kept.
    if (frame_size == 0 || frame_size > tag.size() - kHeaderSize) break;
    if (tag[0] == 'T') {
      texts[std::string(tag.begin(), tag.begin() + 4)] =
          Text(tag.subspan(kHeaderSize + 1, frame_size - 1), tag[kHeaderSize]);
    }
    tag = tag.subspan(kHeaderSize + frame_size);
  }
  // Choosing after the walk lets the order of the ids decide, not the order of the frames in the
  // tag.
  for (const auto& [text, ids] : kTextFrames) {
    const auto id = std::ranges::find_if(ids, [&](const char* id) { return texts.contains(id); });
    if (id != std::end(ids)) info->*text = texts.find(*id)->second;
  }
}

}  // namespace

std::vector<uint8_t> LoadDsdTag(sacd_media_t* media, int64_t limit) {
  std::vector<uint8_t> tag(kHeaderSize);
  if (!media->ReadAll(tag.data(), kHeaderSize)) return {};
  int64_t size = 0;
  if (StartsWith(tag, "ID3")) size = SynchsafeSize(Bytes(tag).subspan(6));
  // Ten of the 128 bytes are already there, so 118 are left to read.
  if (StartsWith(tag, "TAG")) size = kId3v1Size - kHeaderSize;
  if (size == 0 || size > limit) return {};
  tag.resize(std::min<int64_t>(kHeaderSize + size, limit));
  if (!media->ReadAll(tag.data() + kHeaderSize, tag.size() - kHeaderSize)) return {};
  return tag;
}

void ReadDsdTag(std::span<const uint8_t> tag, SacdTrackInfo* info) {
  if (StartsWith(tag, "ID3")) ReadId3v2(tag, info);
  // Each text fills 30 bytes and is handed on with its padding.
  if (StartsWith(tag, "TAG") && tag.size() >= kId3v1Size) {
    info->title = Text(tag.subspan(3, 30));
    info->artist = Text(tag.subspan(33, 30));
    info->album = Text(tag.subspan(63, 30));
  }
}

}  // namespace playcore
