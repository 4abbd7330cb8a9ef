#include "peerhost/net_detect/services/login_requests.h"

#include "common/gbk.h"
#include "common/memory_writer.h"
#include "peerhost/identity/client_id.h"
#include "peerhost/identity/hardware_info.h"
#include "peerhost/net_detect/login_crypto.h"
#include "platform/base/encodings.h"
#include "platform/base/time.h"
#include "platform/base/values.h"

namespace zenmo::net_detect {
namespace {

constexpr size_t kLongestUdpRequest = 1024;

base::MD5Digest DigestOf(const std::string& text) {
  base::MD5Digest digest;
  base::MD5Sum(text.data(), text.size(), &digest);
  return digest;
}

std::string Decrypt(const std::string& key) {
  return DesCbcDecryptHex(ToGbk(base::UTF8ToWide(key)));
}

std::string JsonOf(const base::DictionaryValue& object) {
  std::string json;
  base::JSONWriter::Write(object, &json);
  return json;
}

// What both kinds of command begin with.
void WriteLogin(INetwork* network, const base::MD5Digest& hardware, const LoginTestAccount& account,
                MemoryWriter* writer) {
  uint8_t mac[6] = {};
  network->GetMacAddress(mac);
  writer->Write<uint16_t>(kLoginCommand);
  writer->Write(account.user_id);
  writer->Write(network->GetLocalIP());
  writer->Write(static_cast<uint16_t>(network->GetLocalPort()));
  writer->Write(static_cast<uint8_t>(network->GetNatType()));
  writer->Write(uint8_t{0});
  writer->Write(uint8_t{2});
  writer->Write(mac);
  writer->Write(static_cast<uint16_t>(network->GetClientVersion()));
  writer->Write(uint16_t{0});
  writer->Write(account.password_digest.data(), account.password_digest.size());
  writer->Write(uint8_t{0});
  writer->Write(hardware);
}

}  // namespace

base::MD5Digest ReadHardwareDigest() {
  HardwareInfo* const hardware = HardwareInfo::Instance();
  return DigestOf(
      ToGbk(hardware->GetFirstMac() + hardware->GetCpuInfo() + hardware->GetDiskSerial()));
}

std::optional<std::string> BuildHttpRequest(const zenmo_network::NetDetectServiceConfig& config,
                                            INetwork* network, const base::MD5Digest& hardware,
                                            const LoginTestAccount& account) {
  const std::string client_time = std::to_string(base::Time::Now().ToInternalValue());
  base::DictionaryValue inner;
  inner.SetString("clienttime", client_time);
  inner.SetString("pwd", account.password_digest);
  const std::string password = RsaPublicEncryptHex(Decrypt(config.public_key), JsonOf(inner));
  if (password.empty()) return std::nullopt;

  const int32_t version = network->GetClientVersion();
  base::DictionaryValue body;
  body.SetInteger("appid", config.app_id);
  body.SetString("clienttime", client_time);
  body.SetInteger("clientver", version);
  body.SetString("key", base::MD5String(std::to_string(config.app_id) + Decrypt(config.app_key) +
                                        std::to_string(version) + client_time));
  body.SetString("mid", base::MD5DigestToBase16(hardware));
  body.SetString("p", password);
  body.SetString("username", std::to_string(account.user_id));
  return JsonOf(body);
}

std::vector<uint8_t> BuildUdpRequest(INetwork* network, const base::MD5Digest& hardware,
                                     const LoginTestAccount& account) {
  uint8_t buffer[kLongestUdpRequest];
  MemoryWriter writer(buffer, sizeof(buffer));
  WriteLogin(network, hardware, account, &writer);
  writer.Write(uint16_t{3398});
  writer.Write(base::MD5Digest{});
  writer.Write(DigestOf(ClientId::Get()));
  return {buffer, buffer + writer.length()};
}

std::vector<uint8_t> BuildTestLogin(INetwork* network, const base::MD5Digest& hardware) {
  uint8_t buffer[kLongestUdpRequest];
  MemoryWriter writer(buffer, sizeof(buffer));
  WriteLogin(network, hardware, {kTestLoginUser}, &writer);
  return {buffer, buffer + writer.length()};
}

}  // namespace zenmo::net_detect
