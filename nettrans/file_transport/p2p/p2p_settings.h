// All that a host has told the P2P object.
#pragma once

#include "nettrans/include/p2p_records/transfer_config.h"

namespace zenmo_p2p {

struct P2PSettings {
  static constexpr int64_t kNoLimit = -1;

  // The tokens are secrets: never log them.
  struct User {
    int32_t id = 0;
    std::string token;
    int32_t vip_type = 0;
    std::string vip_token;
    bool available_vip = false;
    bool music_package_not_expired = false;
  };

  TransferConfig config;
  User user;
  std::string area_code;
  int64_t upload_limit = kNoLimit;
  int32_t upload_channels = 0;
  int32_t source_count_limit = 0;
  int32_t mode = 0;
  bool enabled = false;
  bool session_active = false;
  bool low_mode = false;
  bool sleep = false;
};

}  // namespace zenmo_p2p
