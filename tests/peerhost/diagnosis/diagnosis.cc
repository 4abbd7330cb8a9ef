#include "tests/peerhost/diagnosis/diagnosis.h"

#include <stdexcept>
#include <utility>

#include "nettrans/ack/command_service_table.h"

namespace transfer {

std::string DetectRequest(int flags, const std::map<std::string, base::Value>& members) {
  base::DictionaryValue config;
  config.Set("www.url_list", base::ListValue());
  for (const char* name : {"cloud_download", "zenmo_service", "p2p"}) {
    config.Set(name, base::DictionaryValue());
  }
  for (const auto& [path, value] : members) config.Set(path, value);
  base::DictionaryValue request;
  request.SetInteger("flags", flags);
  request.Set("net_detect_config", std::move(config));
  std::string json;
  base::JSONWriter::Write(request, &json);
  return json;
}

base::ListValue UrlList(const std::vector<std::string>& urls) {
  base::ListValue list;
  for (const std::string& url : urls) {
    base::DictionaryValue site;
    site.SetString("url", url);
    list.Append(std::move(site));
  }
  return list;
}

Diagnosis AwaitDiagnosis(TestHost* host) {
  Diagnosis diagnosis;
  while (const auto received = host->channel().NextButCounters(kLimit)) {
    if (received->type != IPC::kCommunicationControl) continue;
    const TestHost::Answer message{
        *base::JSONReader::Read(received->text)->AsDictionary(), received->text, {}};
    if (message.Integer("type") == 43) {
      const bool is_detail = *message.json.Find("isDetail") == base::Value(true);
      diagnosis.lines.push_back((is_detail ? "- " : "# ") + message.String("log"));
    } else if (message.Integer("type") == 44) {
      const int check = message.Integer("DetectType");
      diagnosis.lines.push_back(std::to_string(check) + "/" +
                                std::to_string(message.Integer("state")));
      diagnosis.results[check] = message.String("resultInfo");
      if (check >= 6) return diagnosis;
    }
  }
  throw std::runtime_error("the diagnosis doesn't end");
}

Diagnosis Diagnose(TestHost* host, const std::string& request) {
  host->Send(CC::kStartDetect, request);
  return AwaitDiagnosis(host);
}

char OwnNatType(TestHost* host) {
  host->Send(CC::kNatType, R"({"serialID":"1"})");
  return static_cast<char>(host->Await(CC::kReply).Integer("natType"));
}

uint32_t OwnPublicIp(TestHost* host) {
  host->Send(CC::kPublicAddress, R"({"serialID":"1"})");
  return host->Await(CC::kReply).Integer("ip");
}

nettrans_testing::ServiceLists ServerOf(int32_t command,
                                        const zenmo_network::ServerItemInfo& server) {
  return nettrans_testing::OneService(zenmo_network::detail::ServiceOfCommand(command), {{server}});
}

}  // namespace transfer
