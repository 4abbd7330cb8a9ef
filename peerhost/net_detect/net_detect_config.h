// What a host asks the network diagnosis to check. All text is UTF-8.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/values.h"

namespace zenmo_network {

// The bits of "flags".
enum NetDetectFlags : int32_t {
  kDetectWww = 0x01,
  kDetectServices = 0x02,
  kDetectP2p = 0x04,
  kDetectBasicInfo = 0x08,
  kDetectTestLogin = 0x10,  // within the basic information
  kDetectCloud = 0x20,
  kDetectAll = -1,
};

struct NetDetectServiceConfig {
  std::string lyric_song_name;
  std::string lyric_song_hash;
  int32_t lyric_song_duration = 0;
  std::string lyric_search_url;
  std::string lyric_download_url;
  std::string song_search_url;
  std::string song_search_keyword;
  std::string http_login_url;
  int32_t app_id = 0;
  std::string app_key;  // this and the next are encrypted; see DesCbcDecryptHex
  std::string public_key;
};

struct NetDetectConfig {
  std::vector<std::string> www_urls;
  std::string cloud_download_url;
  NetDetectServiceConfig service;
  std::string p2p_hash;  // hexadecimal
};

// From the message that starts a diagnosis. None when it lacks one of its objects or the list
// of URLs; other members may be missing.
std::optional<NetDetectConfig> ReadNetDetectConfig(const base::DictionaryValue& message);

}  // namespace zenmo_network
