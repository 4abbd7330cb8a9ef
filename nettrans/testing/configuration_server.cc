#include "nettrans/testing/configuration_server.h"

#include "nettrans/ack/server_list_json.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace nettrans_testing {
namespace {

// Byte i of the default table is the low byte of i.
std::string Scramble(std::string bytes, uint32_t start) {
  for (char& byte : bytes) byte = static_cast<char>(byte ^ start++);
  return bytes;
}

std::string Unescape(std::string text) {
  for (size_t at = 0; (at = text.find('%', at)) != text.npos; ++at) {
    text.replace(at, 3, 1, static_cast<char>(std::stoi(text.substr(at + 1, 2), nullptr, 16)));
  }
  return text;
}

uint32_t ReplyOffsetOf(const std::string& request_body) {
  unsigned crc = 0;
  base::StringToUint(ParameterOf(request_body, "c"), &crc);
  std::string scrambled;
  base::Base64Decode(Unescape(ParameterOf(request_body, "p")), &scrambled);
  unsigned offset = 0;
  base::StringToUint(Scramble(scrambled, crc), &offset);
  return offset;
}

}  // namespace

std::string ListsReply::For(const std::string& request_body) const {
  if (garbage) return *garbage;
  const auto field = [&](const char* name, const std::string& text) {
    return base::StringPrintf(
        R"(,"%s":"%s")", name,
        base::Base64Encode(Scramble(text, ReplyOffsetOf(request_body))).c_str());
  };
  std::string data;
  base::JSONWriter::Write(zenmo_network::detail::ServiceListsToJson(services), &data);
  return base::StringPrintf(R"({"status":%u,"isp":%u,"area":%u,"time":%u)", status, isp, area,
                            time) +
         field("data", data) + (url_host_map.empty() ? "" : field("url_host_map", url_host_map)) +
         "}";
}

ServiceLists WithInterval(uint32_t seconds, ServiceLists services) {
  services[zenmo_network::detail::kConfigurationService].duration = seconds;
  return services;
}

std::string ParameterOf(const std::string& request_body, const std::string& name) {
  for (const std::string& pair : base::SplitString(request_body, '&')) {
    if (pair.starts_with(name + '=')) return pair.substr(name.size() + 1);
  }
  return "";
}

void ConfigurationServer::Publish(ListsReply reply) {
  std::lock_guard hold(mutex_);
  reply_ = std::move(reply);
}

test::ScriptedServer::Then ConfigurationServer::Answer(const test::HttpRequest& request,
                                                       test::TcpConnection& client) {
  std::lock_guard hold(mutex_);
  client.Send(test::HttpAnswer(200, reply_.For(request.body)));
  return test::ScriptedServer::kClose;
}

}  // namespace nettrans_testing
