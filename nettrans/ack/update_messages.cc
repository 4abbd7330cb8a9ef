/*
 * Writes the body of the request for new server lists and reads the reply. BuildUpdateBody turns
 * the known lists into version tables, signs the request and adds the scrambled reply offset.
 * ParseUpdateReply unpacks the body if need be, parses the JSON and has ReadReply check the
 * members and unscramble the two that hold JSON text. The offset given to it must be the one that
 * was sent, or those two come out as garbage.
 */
#include "nettrans/ack/update_messages.h"

#include <set>
#include <span>

#include "common/hash_text.h"
#include "common/little_endian.h"
#include "common/scramble.h"
#include "nettrans/ack/command_service_table.h"
#include "nettrans/common/bytes_of.h"
#include "nettrans/common/core_log.h"
#include "nettrans/common/http_url.h"
#include "nettrans/common/raw_inflate.h"
#include "platform/base/numbers.h"
#include "platform/base/values.h"

namespace zenmo_network::detail {
namespace {

using base::DictionaryValue;
using base::Value;

// Both sent and part of the signed text, so the two uses have to agree.
constexpr char kApplicationId[] = "5477";
constexpr size_t kLargestReply = 4 << 20;  // real lists have some KB

// A view into the string, valid only until the string is resized or destroyed.
std::span<uint8_t> WritableBytesOf(std::string& text) {
  return {reinterpret_cast<uint8_t*>(text.data()), text.size()};
}

std::string ToJson(const Value& value) {
  std::string text;
  base::JSONWriter::Write(value, &text);
  return text;
}

uint32_t MidOf(const std::string& machine_id) {
  base::MD5Digest bytes;
  // The first four bytes of the hash, lowest first: "00112233..." gives 0x33221100 = 857870592.
  // Text that is no hash gives 0.
  return zenmo::ParseHashText(machine_id, &bytes) ? zenmo::ReadLittleEndian<uint32_t>(bytes.a) : 0;
}

// Of every service that the core uses; one that is missing has the text "0".
Value ServiceVersions(const ServiceLists& services) {
  // A set, since commands may share a service and each id is to be named once.
  std::set<int32_t> ids = {kDisasterRecoveryService, kHttpGatewayService, kConfigurationService,
                           kDomainPriorityService};
  for (int32_t command = 1; command <= kLastCommand; ++command) {
    ids.insert(ServiceOfCommand(command));
  }
  DictionaryValue versions;
  for (const int32_t id : ids) {
    const auto found = services.find(id);
    versions.Set(std::to_string(id),
                 found == services.end() ? Value("0") : Value(found->second.version));
  }
  return versions;
}

Value UrlHostVersions(const UrlHostMap& url_hosts) {
  base::ListValue versions;
  for (const auto& [key, entry] : url_hosts) {
    DictionaryValue object;
    object.SetString("host_key", key);
    // Text here, whereas a known service's version goes out as a number.
    object.SetString("version", std::to_string(entry.version));
    versions.Append(std::move(object));
  }
  return versions;
}

std::string EncodeCode(const std::string& text) { return text.empty() ? "0" : UrlEncode(text); }

// By the header alone, since some JSON would pass for deflate data without one.
bool IsCompressed(std::span<const uint8_t> body) {
  if (body.size() < 2) return false;
  const int header = body[0] << 8 | body[1];
  // 1F 8B starts a gzip stream. A zlib stream has 8 in the low half of its first byte and a header
  // divisible by 31, as 0x7801 = 31 * 991. JSON that begins with "{", 0x7B, matches neither.
  return header == 0x1F8B || ((header & 0x0F00) == 0x0800 && header % 31 == 0);
}

// A member that is missing or null leaves `out` alone. False for one of the wrong type.
bool ReadMember(const DictionaryValue& object, const char* name, uint32_t* out) {
  const Value* value = object.Find(name);
  if (!value || value->is_null()) return true;
  bool flag = false;
  // Stays -1 for text, lists and objects, which the range check then refuses. A boolean counts as
  // 0 or 1.
  double number = -1;
  if (value->GetAsBoolean(&flag)) number = flag;
  value->GetAsDouble(&number);
  if (number < 0 || number > UINT32_MAX) return false;
  *out = static_cast<uint32_t>(number);
  return true;
}

bool ReadMember(const DictionaryValue& object, const char* name, std::string* out) {
  const Value* value = object.Find(name);
  return !value || value->is_null() || value->GetAsString(out);
}

std::optional<UpdateReply> ReadReply(const DictionaryValue& object, uint32_t reply_offset) {
  UpdateReply reply;
  // Read before the status is looked at, so that a rejecting reply still delivers its codes and
  // time. A missing status stays 0 and so rejects.
  if (!ReadMember(object, "status", &reply.status) || !ReadMember(object, "isp", &reply.isp) ||
      !ReadMember(object, "area", &reply.area) || !ReadMember(object, "time", &reply.time)) {
    return std::nullopt;
  }
  if (reply.status == 0) return reply;  // whatever it has for data

  if (!ReadMember(object, "data", &reply.data)) return std::nullopt;
  reply.data = DescrambleField(reply.data, reply_offset);
  // Unlike data, a host map of another type is not an error: it is left unset.
  if (std::string text; object.GetString("url_host_map", &text)) {
    reply.url_host_map = DescrambleField(text, reply_offset);
  }
  return reply;
}

}  // namespace

std::string BuildUpdateBody(const UpdateClient& client, const KnownLists& known,
                            int64_t client_time) {
  const std::string version = std::to_string(client.version);
  const std::string time = std::to_string(client_time);
  std::string offset = std::to_string(client.reply_offset);
  // Scrambles the offset in place and returns the number sent as c. It has to run before the
  // parameters are built, because p carries the scrambled bytes.
  const uint32_t crc = zenmo::CrcTableScramble(WritableBytesOf(offset));

  const HttpPairs parameters = {
      {"appid", kApplicationId},
      {"clientver", version},
      {"mid", std::to_string(MidOf(client.machine_id))},
      {"key", base::MD5String(kApplicationId + client.secret + version + time)},
      {"clienttime", time},
      {"plats", ToJson(ServiceVersions(known.services))},
      {"url_host_map", ToJson(UrlHostVersions(known.url_hosts))},
      {"isp", EncodeCode(known.isp)},
      {"area", EncodeCode(known.area)},
      {"p", UrlEncode(base::Base64Encode(offset))},
      {"c", std::to_string(crc)},
  };
  std::string body;
  // Adds the values as they are, so any encoding has to be done in the table above. The body
  // begins with "&".
  for (const auto& [name, value] : parameters) body += '&' + name + '=' + value;
  return body;
}

std::optional<UpdateReply> ParseUpdateReply(std::string body, uint32_t reply_offset) {
  if (IsCompressed(BytesOf(body))) {
    // The limit applies while unpacking, so a small body can't first grow to any size in memory.
    const auto inflated = RawInflate(BytesOf(body), kLargestReply);
    if (!inflated) return std::nullopt;
    body.assign(inflated->begin(), inflated->end());
  }
  // For bodies that came unpacked, and before parsing, since the parsed tree can take far more
  // memory than the text.
  if (body.size() > kLargestReply) return std::nullopt;
  const std::unique_ptr<Value> value = base::JSONReader::ReadWithComments(body);
  if (!value) return std::nullopt;

  const DictionaryValue* object = value->AsDictionary();
  std::optional<UpdateReply> reply = object ? ReadReply(*object, reply_offset) : std::nullopt;
  if (!reply) {
    CORE_LOG(INFO) << "处理服务器返回的ACK数据出错";
    CORE_LOG(INFO) << "The reply or one of its members has the wrong type";
  }
  return reply;
}

std::string DescrambleField(std::string_view text, uint32_t reply_offset) {
  std::string bytes;
  base::Base64Decode(text, &bytes);
  // Scrambling and unscrambling are the same operation, provided both enter the table at the same
  // offset.
  zenmo::ApplyScrambleTable(WritableBytesOf(bytes), reply_offset);
  return bytes;
}

}  // namespace zenmo_network::detail
