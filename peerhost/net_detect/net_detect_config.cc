#include "peerhost/net_detect/net_detect_config.h"

namespace zenmo_network {
namespace {

NetDetectServiceConfig ReadServiceConfig(const base::DictionaryValue& json) {
  NetDetectServiceConfig config;
  json.GetString("lyric_service_song_name", &config.lyric_song_name);
  json.GetString("lyric_service_song_hash", &config.lyric_song_hash);
  json.GetInteger("lyric_service_song_duration", &config.lyric_song_duration);
  json.GetString("lyric_service_search_url", &config.lyric_search_url);
  json.GetString("lyric_service_download_url", &config.lyric_download_url);
  json.GetString("song_search_url", &config.song_search_url);
  json.GetString("song_search_keyword", &config.song_search_keyword);
  json.GetString("http_login_url", &config.http_login_url);
  json.GetInteger("app_id", &config.app_id);
  json.GetString("app_key", &config.app_key);
  json.GetString("public_key", &config.public_key);
  return config;
}

}  // namespace

std::optional<NetDetectConfig> ReadNetDetectConfig(const base::DictionaryValue& message) {
  const base::DictionaryValue *all, *cloud, *service, *p2p;
  const base::ListValue* urls;
  if (!message.GetDictionary("net_detect_config", &all) || !all->GetList("www.url_list", &urls) ||
      !all->GetDictionary("cloud_download", &cloud) ||
      !all->GetDictionary("zenmo_service", &service) || !all->GetDictionary("p2p", &p2p)) {
    return std::nullopt;
  }
  NetDetectConfig config;
  for (const base::Value& entry : *urls) {
    if (const base::DictionaryValue* site = entry.AsDictionary()) {
      site->GetString("url", &config.www_urls.emplace_back());
    }
  }
  cloud->GetString("url", &config.cloud_download_url);
  config.service = ReadServiceConfig(*service);
  p2p->GetString("hash", &config.p2p_hash);
  return config;
}

}  // namespace zenmo_network
