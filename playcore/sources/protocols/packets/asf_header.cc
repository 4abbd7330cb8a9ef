/*
 * Finds in an ASF header the file size, the packet size and the streams that fit a bandwidth.
 * ParseAsfHeader takes the file properties, lists the streams, gives them their bit rates and
 * marks the chosen ones, in this order, because the rates are written into the listed streams and
 * the choice compares the rates. Objects are found by searching for their GUIDs, without walking
 * from object to object. Whether the fields were really there is asked of the reader's ok() after
 * they are read.
 */
#include "playcore/sources/protocols/packets/asf_header.h"

#include <algorithm>
#include <map>

#include "platform/base/fields.h"
#include "playcore/sources/protocols/packets/receive.h"

namespace playcore {
namespace {

using namespace std::string_view_literals;

// The objects' GUIDs as a file has them.
constexpr auto kFileProperties =
    "\xA1\xDC\xAB\x8C\x47\xA9\xCF\x11\x8E\xE4\x00\xC0\x0C\x20\x53\x65"sv;
// The "sv" matters: the GUIDs contain a zero byte, at which a plain string would end after ten
// bytes.
constexpr auto kStreamProperties =
    "\x91\x07\xDC\xB7\xB7\xA9\xCF\x11\x8E\xE6\x00\xC0\x0C\x20\x53\x65"sv;
constexpr auto kStreamBitrateProperties =
    "\xCE\x75\xF8\x7B\x8D\x46\xD1\x11\x8D\x82\x00\x60\x97\xC9\xA2\xB2"sv;

// The first four bytes of a stream type's GUID.
constexpr uint32_t kAudioMedia = 0xF8699E40;
constexpr uint32_t kVideoMedia = 0xBC19EFC0;

constexpr uint32_t kBroadcastFlag = 1;

// A reader that stands at the object's data, behind its GUID and size.
std::optional<base::LittleEndianReader> FindObject(std::string_view bytes, std::string_view guid) {
  const size_t at = bytes.find(guid);
  if (at == bytes.npos || bytes.size() - at < 20) return std::nullopt;
  return base::LittleEndianReader(bytes).Skip(at + 24);
}

bool ListStreams(std::string_view objects, AsfHeader* header) {
  while (auto data = FindObject(objects, kStreamProperties)) {
    const auto type = data->Number<uint32_t>();
    // The flags stand 48 bytes into the data: 4 read for the type and 44 skipped. The skip behind
    // them makes sure that the fixed part of 54 bytes is whole.
    const auto flags = data->Skip(44).Number<uint16_t>();
    if (!data->Skip(4).ok()) return false;
    if (type == kAudioMedia) header->audio.push_back({flags});
    if (type == kVideoMedia) header->video.push_back({flags});
    objects = data->rest();
  }
  return true;
}

bool ReadBitRates(std::string_view objects, AsfHeader* header) {
  auto data = FindObject(objects, kStreamBitrateProperties);
  if (!data) return true;
  std::map<uint16_t, uint32_t> rates;
  for (int count = data->Number<uint16_t>(); count > 0 && data->ok(); --count) {
    const auto flags = data->Number<uint16_t>();
    rates[flags] = data->Number<uint32_t>();
  }
  for (auto* streams : {&header->audio, &header->video}) {
    // A stream without a record gets 0 from the map, and so fits any limit that isn't negative.
    for (AsfStream& stream : *streams) stream.bit_rate = rates[stream.flags];
  }
  return data->ok();
}

// The first of those with the highest bit rate within the limit; null when none fits.
AsfStream* Pick(std::vector<AsfStream>& streams, int64_t limit) {
  AsfStream* best = nullptr;
  for (AsfStream& stream : streams) {
    if (stream.bit_rate <= limit && (!best || stream.bit_rate > best->bit_rate)) best = &stream;
  }
  return best;
}

bool ChooseStreams(int64_t limit, AsfHeader* header) {
  const int64_t least_audio =
      header->audio.empty() ? 0
                            : std::ranges::min(header->audio, {}, &AsfStream::bit_rate).bit_rate;
  // With audio of 64,000 and videos of 300,000 and 390,000 under a limit of 400,000, video may
  // take 336,000, so the smaller one wins. If the 390,000 one is the only video, the second
  // attempt takes it, and the 10,000 left are too little for the audio.
  AsfStream* video = Pick(header->video, limit - least_audio);
  if (!video) video = Pick(header->video, limit);
  AsfStream* audio = Pick(header->audio, limit - (video ? video->bit_rate : 0));
  if (video) video->chosen = true;
  if (audio) audio->chosen = true;
  return video || audio;
}

}  // namespace

std::vector<AsfStream> AsfHeader::AllStreams() const {
  std::vector<AsfStream> all = audio;
  all.insert(all.end(), video.begin(), video.end());
  return all;
}

std::optional<AsfFileProperties> FindFileProperties(std::string_view header) {
  auto data = FindObject(header, kFileProperties);
  if (!data) return std::nullopt;
  const auto file_size = data->Skip(16).Number<int64_t>();
  const auto flags = data->Skip(40).Number<uint32_t>();
  const auto packet_size = data->Skip(4).Number<uint32_t>();  // the largest
  // The upper limit matters because AddPadded fills short packets up to this size.
  if (!data->Skip(4).ok() || packet_size < 1 || packet_size > kLargestPiece) return std::nullopt;
  return AsfFileProperties{flags & kBroadcastFlag ? 0 : std::max<int64_t>(file_size, 0),
                           packet_size};
}

std::optional<AsfHeader> ParseAsfHeader(std::string_view bytes, int bandwidth) {
  const std::optional<AsfFileProperties> properties = FindFileProperties(bytes);
  if (!properties) return std::nullopt;
  AsfHeader header{*properties, {}, {}};
  // At least 30 bytes are there, or substr would throw: the file properties just found take 24 +
  // 80.
  const std::string_view objects = bytes.substr(kEmptyAsfHeaderSize);
  if (!ListStreams(objects, &header) || !ReadBitRates(objects, &header) ||
      !ChooseStreams(bandwidth != 0 ? bandwidth : kUnlimitedBandwidth, &header)) {
    return std::nullopt;
  }
  return header;
}

}  // namespace playcore
