#include "peerhost/records/ipc_statistics.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "peerhost/records/json_fields.h"

namespace transfer {
namespace {

constexpr size_t kLargestBody = 1024;

struct [[gnu::packed]] Header {
  uint16_t command = IpcStatistics::kCommand;
  uint16_t client_version;
  int32_t user_id;
  uint16_t nine = 9;
  uint8_t zero = 0;
  uint32_t compressed_length;
};
static_assert(sizeof(Header) == 15);

std::string ToText(const IpcStatistics& report) {
  base::DictionaryValue json;
  json.SetInteger("userID", report.user_id);
  json.SetInteger("clientVersion", report.client_version);
  SetInt64Field(&json, "clientIPCSendCount", report.host_sent);
  SetInt64Field(&json, "clientIPCRecvId", report.host_received);
  SetInt64Field(&json, "serviceIPCSendCount", report.service_sent);
  SetInt64Field(&json, "serviceIPCRecvId", report.service_received);
  SetInt64Field(&json, "callCount", report.calls.callCount);
  SetInt64Field(&json, "callSuccess", report.calls.callSuccess);
  SetInt64Field(&json, "permillage", report.calls.permillage);
  std::string text;
  base::JSONWriter::Write(json, &text);
  return text;
}

}  // namespace

std::vector<uint8_t> ToCommandBody(const IpcStatistics& report) {
  const std::string text = ToText(report);
  uLongf length = 2 * text.size();
  std::vector<uint8_t> body(sizeof(Header) + length);
  if (compress(body.data() + sizeof(Header), &length, reinterpret_cast<const Bytef*>(text.data()),
               text.size()) != Z_OK) {
    return {};
  }
  const Header header{.client_version = static_cast<uint16_t>(report.client_version),
                      .user_id = report.user_id,
                      .compressed_length = static_cast<uint32_t>(length)};
  std::memcpy(body.data(), &header, sizeof(header));
  body.resize(std::min<size_t>(sizeof(Header) + length, kLargestBody));
  return body;
}

}  // namespace transfer
