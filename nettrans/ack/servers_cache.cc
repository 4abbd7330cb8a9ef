#include "nettrans/ack/servers_cache.h"

#include <memory>

#include "nettrans/ack/server_list_json.h"
#include "nettrans/ack/servers.h"
#include "nettrans/common/aes.h"
#include "nettrans/common/core_log.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"

namespace zenmo_network::detail {
namespace {

using base::DictionaryValue;
using base::Value;

constexpr int64_t kLargestFile = 4 << 20;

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

void ServersCache::Init(const base::FilePath& folder) {
  std::lock_guard hold(mutex_);
  folder_ = folder;
  has_folder_ = true;
  cache_loaded_ = LoadCache();
}

bool ServersCache::is_loaded() const {
  std::lock_guard hold(mutex_);
  return cache_loaded_;
}

int32_t ServersCache::interval() const {
  std::lock_guard hold(mutex_);
  return interval_;
}

KnownLists ServersCache::known() const {
  std::lock_guard hold(mutex_);
  return known_;
}

bool ServersCache::Apply(const UpdateReply& reply) {
  // Held until the file is written: an Init in between would bring the old lists back.
  std::lock_guard hold(mutex_);
  known_.isp = std::to_string(reply.isp);
  known_.area = std::to_string(reply.area);
  if (reply.status == 0) return false;
  if (reply.url_host_map && !TakeUrlHostMap(Value(*reply.url_host_map))) return false;

  const std::unique_ptr<Value> data = reply.data.empty()
                                          ? std::make_unique<Value>()
                                          : base::JSONReader::ReadWithComments(reply.data);
  ServiceLists lists;
  uint32_t interval = interval_;
  if (!data || !ParseAckJsonData(*data, &lists, &interval)) return false;
  if (lists.empty()) {
    CORE_LOG(INFO) << "Receive ack data, but no need to update!";
  } else if (!override_mode_) {
    MergeServiceLists(std::move(lists));
  }
  TakeInterval(interval);
  if (has_folder_) SaveCache();
  return true;
}

bool ServersCache::LoadCache() {
  std::string cipher;
  if (!base::ReadFileToString(folder_.Append(L"servers.bin"), &cipher, kLargestFile) ||
      cipher.empty()) {
    return false;
  }
  std::string base64;
  if (!AesDecrypt(Key(), Vector(), cipher, &base64)) {
    CORE_LOG(ERROR) << "AckAesDecryption出错!wrong key or vector, or a damaged file";
    CORE_LOG(ERROR) << "AES解密出错";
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
  TakeInterval(interval);
  CORE_LOG(INFO) << "Load local server.bin ack data success!";

  if (LoadOverride()) {
    override_mode_ = true;
    base::ReplaceFile(folder_.Append(L"servers.bin.json"), text);
    CORE_LOG(INFO) << "Load local override ack data success!";
  }
  return true;
}

bool ServersCache::LoadOverride() {
  const base::FilePath path = folder_.Append(L"servers.ovr.json");
  std::string text;
  if (!base::ReadFileToString(path, &text, kLargestFile)) return false;
  // Even a file that turns out to be none keeps updates from replacing the lists.
  override_mode_ = true;
  CORE_LOG(INFO) << "Load " << path.AsUTF8();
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

bool ServersCache::SaveCache() const {
  DictionaryValue cache;
  cache.SetString("isp", known_.isp);
  cache.SetString("area", known_.area);
  cache.Set("url_host_map", UrlHostMapToJson(known_.url_hosts));
  cache.Set("data", ServiceListsToJson(known_.services));
  std::string text;
  base::JSONWriter::Write(cache, &text);

  std::string cipher;
  if (!AesEncrypt(Key(), Vector(), base::Base64Encode(text + "\n"), &cipher)) {
    CORE_LOG(ERROR) << "AesEncryption出错!key and vector need 16 bytes each";
    CORE_LOG(ERROR) << "AES加密出错";
    return false;
  }
  const base::FilePath path = folder_.Append(L"servers.bin");
  if (!base::ReplaceFile(path, cipher)) {
    CORE_LOG(ERROR) << "Can't write " << path.AsUTF8();
    return false;
  }
  CORE_LOG(INFO) << "Save to " << path.AsUTF8();
  return true;
}

void ServersCache::TakeTexts(const DictionaryValue& object) {
  if (!object.GetString("isp", &known_.isp)) known_.isp = "0";
  if (!object.GetString("area", &known_.area)) known_.area = "0";
}

bool ServersCache::TakeUrlHostMap(const Value& data) {
  UrlHostMap map;
  if (!ParseUrlHostMap(data, &map)) return false;
  for (auto& [key, entry] : map) known_.url_hosts[key] = std::move(entry);
  servers_->SetUrlHostMap(known_.url_hosts);
  return true;
}

bool ServersCache::TakeServiceLists(const Value& data, uint32_t* interval) {
  ServiceLists lists;
  if (!ParseAckJsonData(data, &lists, interval) || lists.empty()) return false;
  MergeServiceLists(std::move(lists));
  return true;
}

void ServersCache::MergeServiceLists(ServiceLists lists) {
  for (auto& [id, service] : lists) known_.services[id] = std::move(service);
  servers_->SetServiceLists(known_.services);
}

void ServersCache::TakeInterval(uint32_t seconds) {
  if (seconds >= 1 && seconds <= INT32_MAX) interval_ = static_cast<int32_t>(seconds);
}

}  // namespace zenmo_network::detail
