#include "playcore/sources/protocols/rtsp/real/real_description.h"

#include <charconv>
#include <cmath>

#include "platform/base/fields.h"
#include "platform/base/strings.h"
#include "playcore/sources/protocols/rtsp/real/asm_rule_book.h"

namespace playcore {
namespace {

// Data that begins with "MLTI" is a table: for each rule the index of its entry, then the
// entries. Empty for a rule or an index that it lacks; without a rule, entry 0.
std::optional<std::string> SelectData(std::string_view data, const std::vector<size_t>& rules) {
  base::BigEndianReader table(data);
  if (table.Bytes(4) != "MLTI") return std::string(data);
  base::BigEndianReader indexes(table.Bytes(2 * table.Number<uint16_t>()));
  const int wanted = rules.empty() ? 0 : indexes.Skip(2 * rules[0]).Number<uint16_t>();
  const int entries = table.Number<uint16_t>();
  std::string_view entry;
  if (indexes.ok() && wanted < entries) {
    for (int i = 0; i <= wanted && table.ok(); ++i) entry = table.Bytes(table.Number<uint32_t>());
  }
  return table.ok() ? std::optional<std::string>(entry) : std::nullopt;
}

uint64_t Milliseconds(const std::string& seconds) {
  double value = 0;
  std::from_chars(seconds.data(), seconds.data() + seconds.size(), value);
  return value > 0 ? std::llround(std::fmin(value, 1e12) * 1000) : 0;
}

std::optional<RealStream> ReadStream(const SdpSection& section, int64_t bandwidth) {
  RealStream stream;
  stream.number = section.Number("a=control:streamid=");
  stream.bit_rate = section.Number("a=MaxBitRate:integer;");
  stream.packet_size = section.Number("a=MaxPacketSize:integer;");
  stream.start_time = section.Number("a=StartTime:integer;");
  stream.preroll = section.Number("a=Preroll:integer;");
  stream.duration = Milliseconds(section.Text("a=length:npt="));
  stream.name = section.Text("a=StreamName:string;");
  stream.mime_type = section.Text("a=mimetype:string;");
  stream.rules = ParseAsmRuleBook(section.Text("a=ASMRuleBook:string;"), bandwidth);
  auto data = SelectData(section.Bytes("a=OpaqueData:buffer;"), stream.rules);
  if (!data) return std::nullopt;
  stream.type_specific_data = std::move(*data);
  return stream;
}

}  // namespace

std::optional<RealDescription> RealDescription::From(const Sdp& sdp, int64_t bandwidth) {
  const auto text = [&](const char* prefix) {
    const std::string bytes = sdp.session.Bytes(prefix);
    return bytes.substr(0, bytes.find('\0'));
  };
  RealDescription description;
  description.title = text("a=Title:buffer;");
  description.author = text("a=Author:buffer;");
  description.copyright = text("a=Copyright:buffer;");
  description.abstract = text("a=Abstract:buffer;");
  description.flags = sdp.session.Number("a=Flags:integer;");
  for (const SdpSection& section : sdp.streams) {
    std::optional<RealStream> stream = ReadStream(section, bandwidth);
    if (!stream) return std::nullopt;
    description.streams.push_back(std::move(*stream));
  }
  return description;
}

std::string RealDescription::SubscribeLine() const {
  std::string line = "Subscribe: ";
  for (size_t i = 0; i < streams.size(); ++i) {
    for (size_t rule : streams[i].rules)
      line += base::StringPrintf("stream=%zu;rule=%zu,", i, rule);
  }
  if (line.ends_with(',')) line.pop_back();
  return line;
}

}  // namespace playcore
