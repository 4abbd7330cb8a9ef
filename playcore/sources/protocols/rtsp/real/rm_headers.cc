#include "playcore/sources/protocols/rtsp/real/rm_headers.h"

#include <algorithm>
#include <cmath>

#include "platform/base/fields.h"
#include "playcore/sources/protocols/packets/receive.h"

namespace playcore {
namespace {

// Without the texts and data in them.
constexpr size_t kFileChunkSize = 18;
constexpr size_t kPropertiesSize = 50;
constexpr size_t kContentSize = 18;
constexpr size_t kStreamSize = 46;

// Of all streams together.
struct Totals {
  uint64_t bit_rate = 0;
  uint64_t largest_packet = 0;
  uint64_t average_packet = 0;
  uint64_t duration = 0;
  uint64_t packets = 0;
};

Totals Sum(const std::vector<RealStream>& streams) {
  Totals totals;
  if (!streams.empty()) totals.average_packet = streams[0].packet_size;
  for (const RealStream& stream : streams) {
    totals.bit_rate += stream.bit_rate;
    totals.largest_packet = std::max(totals.largest_packet, stream.packet_size);
    totals.average_packet = (totals.average_packet + stream.packet_size) / 2;
    totals.duration = std::max(totals.duration, stream.duration);
  }
  if (totals.average_packet > 0) {
    const double bytes = totals.duration / 1000.0 * (totals.bit_rate * 0.125);
    totals.packets = static_cast<uint64_t>(std::fmin(bytes / totals.average_packet, 1e18));
  }
  return totals;
}

base::BigEndianWriter& BeginChunk(base::BigEndianWriter& out, std::string_view id, uint64_t size) {
  return out.Bytes(id).U32(size).U16(0);  // the version
}

void WriteContent(base::BigEndianWriter& out, const RealDescription& description) {
  const std::string_view texts[] = {description.title, description.author, description.copyright,
                                    description.abstract};
  size_t size = kContentSize;
  for (std::string_view text : texts) size += text.size();
  BeginChunk(out, "CONT", size);
  for (std::string_view text : texts) out.U16(text.size()).Bytes(text);
}

void WriteStream(base::BigEndianWriter& out, const RealStream& stream) {
  const std::string& data = stream.type_specific_data;
  BeginChunk(out, "MDPR", kStreamSize + stream.name.size() + stream.mime_type.size() + data.size());
  out.U16(stream.number).U32(stream.bit_rate).U32(stream.bit_rate);
  out.U32(stream.packet_size).U32(stream.packet_size);
  out.U32(stream.start_time).U32(stream.preroll).U32(stream.duration);
  out.U8(stream.name.size()).Bytes(stream.name);
  out.U8(stream.mime_type.size()).Bytes(stream.mime_type);
  out.U32(data.size()).Bytes(data);
}

}  // namespace

std::optional<RmHeaders> BuildRmHeaders(const RealDescription& description) {
  base::BigEndianWriter middle;
  WriteContent(middle, description);
  for (const RealStream& stream : description.streams) WriteStream(middle, stream);
  if (!middle.ok()) return std::nullopt;

  const Totals totals = Sum(description.streams);
  const uint64_t data_size = totals.packets * totals.average_packet;
  const size_t data_offset = kFileChunkSize + kPropertiesSize + middle.bytes().size();
  base::BigEndianWriter out;
  BeginChunk(out, ".RMF", kFileChunkSize).U32(0).U32(description.streams.size() + 4);
  BeginChunk(out, "PROP", kPropertiesSize).U32(totals.bit_rate).U32(totals.bit_rate);
  out.U32(totals.largest_packet).U32(totals.average_packet).U32(totals.packets);
  out.U32(totals.duration).U32(0).U32(0).U32(data_offset);  // no preroll, no index
  out.U16(description.streams.size()).U16(description.flags);
  out.Bytes(middle.bytes());
  BeginChunk(out, "DATA", data_size).U32(totals.packets).U32(0);  // no further one
  if (!out.ok() || out.bytes().size() > kLargestPiece) return std::nullopt;
  return RmHeaders{out.bytes(), static_cast<int64_t>(data_size)};
}

}  // namespace playcore
