#include "nettrans/ack/servers_requester.h"

#include <memory>

#include "common/aes.h"
#include "nettrans/ack/server_list_json.h"
#include "nettrans/ack/servers.h"
#include "platform/base/files.h"
#include "platform/base/logging.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"

namespace zenmo_network::detail {
namespace {

using base::DictionaryValue;
using base::Value;

constexpr int64_t kLargestFile = 64 << 20;

std::string Key() { return base::GetSetting("SERVERS_KEY", "OrbitLanterns#57"); }
std::string Vector() { return base::GetSetting("SERVERS_VECTOR", "WavefieldIVSEEDX"); }

// Null counts as an object without members; anything but these two is null.
std::unique_ptr<DictionaryValue> ParseObject(const std::string& text) {
  const std::unique_ptr<Value> value = base::JSONReader::ReadWithComments(text);
  if (!value) return nullptr;
  if (value->is_null()) return std::make_unique<DictionaryValue>();
  const DictionaryValue* object = value->AsDictionary();
  return object ? std::make_unique<DictionaryValue>(*object) : nullptr;
}

}  // namespace

void ServersRequester::Init(const base::FilePath& folder) {
  std::lock_guard hold(mutex_);
  folder_ = folder;
  cache_loaded_ = LoadCache();
}

void ServersRequester::Start() {
  std::unique_lock hold(mutex_);
  const bool loaded = cache_loaded_;
  const int32_t interval = static_cast<int32_t>(interval_);
  hold.unlock();
  if (loaded) servers_->OnListsUpdated("", interval);
}

bool ServersRequester::override_mode() const {
  std::lock_guard hold(mutex_);
  return override_mode_;
}

bool ServersRequester::LoadCache() {
  std::string cipher;
  if (!base::ReadFileToString(folder_.Append(L"servers.bin"), &cipher, kLargestFile) ||
      cipher.empty()) {
    return false;
  }
  std::string base64;
  if (!zenmo::AesDecrypt(Key(), Vector(), cipher, &base64)) {
    LOG(ERROR) << "AckAesDecryption出错!wrong key or vector, or a damaged file";
    LOG(ERROR) << "AES解密出错";
    return false;
  }
  std::string text;
  base::Base64Decode(base64, &text);
  const std::unique_ptr<DictionaryValue> cache = ParseObject(text);
  if (!cache) return false;

  TakeTexts(*cache);
  const Value* url_hosts = cache->Find("url_host_map");
  if (url_hosts && !TakeUrlHostMap(*url_hosts)) return false;
  const Value* data = cache->Find("data");
  if (!data || !(data->is_null() || data->AsList())) return false;
  uint32_t interval = interval_;
  TakeServiceLists(*data, &interval);
  if (interval != 0) interval_ = interval;
  LOG(INFO) << "Load local server.bin ack data success!";

  if (LoadOverride()) {
    override_mode_ = true;
    base::ReplaceFile(folder_.Append(L"servers.bin.json"), text);
    LOG(INFO) << "Load local override ack data success!";
  }
  return true;
}

bool ServersRequester::LoadOverride() {
  const base::FilePath path = folder_.Append(L"servers.ovr.json");
  std::string text;
  if (!base::ReadFileToString(path, &text, kLargestFile)) return false;
  // Even a file that turns out to be none keeps updates from replacing the lists.
  override_mode_ = true;
  LOG(INFO) << "Load " << path.AsUTF8();
  const std::unique_ptr<DictionaryValue> object = ParseObject(text);
  if (!object) return false;

  TakeTexts(*object);
  int debug = 0;
  override_mode_ = object->GetInteger("debug", &debug) && debug != 0;
  const Value* url_hosts = object->Find("url_host_map");
  if (url_hosts && url_hosts->AsList() && !TakeUrlHostMap(*url_hosts)) return false;
  const Value* data = object->Find("data");
  uint32_t ignored = interval_;
  return data && TakeServiceLists(*data, &ignored);
}

bool ServersRequester::SaveCache() const {
  std::lock_guard hold(mutex_);
  DictionaryValue cache;
  cache.SetString("isp", isp_);
  cache.SetString("area", area_);
  cache.Set("url_host_map", UrlHostMapToJson(url_hosts_));
  cache.Set("data", ServiceListsToJson(lists_));
  std::string text;
  base::JSONWriter::Write(cache, &text);

  std::string cipher;
  if (!zenmo::AesEncrypt(Key(), Vector(), base::Base64Encode(text + "\n"), &cipher)) {
    LOG(ERROR) << "AesEncryption出错!key and vector need 16 bytes each";
    LOG(ERROR) << "AES加密出错";
    return false;
  }
  const base::FilePath path = folder_.Append(L"servers.bin");
  if (!base::ReplaceFile(path, cipher)) {
    LOG(ERROR) << "Can't write " << path.AsUTF8();
    return false;
  }
  LOG(INFO) << "Save to " << path.AsUTF8();
  return true;
}

void ServersRequester::TakeTexts(const DictionaryValue& object) {
  if (!object.GetString("isp", &isp_)) isp_ = "0";
  if (!object.GetString("area", &area_)) area_ = "0";
}

bool ServersRequester::TakeUrlHostMap(const Value& data) {
  UrlHostMap map;
  if (!ParseUrlHostMap(data, &map)) return false;
  for (auto& [key, entry] : map) url_hosts_[key] = std::move(entry);
  servers_->SetUrlHostMap(url_hosts_);
  return true;
}

bool ServersRequester::TakeServiceLists(const Value& data, uint32_t* interval) {
  ServiceLists lists;
  if (!ParseAckJsonData(data, &lists, interval) || lists.empty()) return false;
  for (auto& [id, service] : lists) lists_[id] = std::move(service);
  servers_->SetServiceLists(lists_);
  return true;
}

}  // namespace zenmo_network::detail
