// The bodies of a login, by HTTP and as a numbered command. They hold secrets: never log one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "nettrans/include/network.h"
#include "peerhost/net_detect/net_detect_config.h"
#include "platform/base/md5.h"

namespace zenmo::net_detect {

inline constexpr int32_t kLoginCommand = 1;
inline constexpr uint32_t kTestLoginUser = 76;

struct LoginTestAccount {
  uint32_t user_id = 0;
  std::string password_digest = {};  // 32 hexadecimal digits, or empty
};

// By which the login service knows the machine.
base::MD5Digest ReadHardwareDigest();

// JSON. None when the password can't be encrypted with the configuration's public key.
std::optional<std::string> BuildHttpRequest(const zenmo_network::NetDetectServiceConfig& config,
                                            INetwork* network, const base::MD5Digest& hardware,
                                            const LoginTestAccount& account);
// 76 bytes and the password digest.
std::vector<uint8_t> BuildUdpRequest(INetwork* network, const base::MD5Digest& hardware,
                                     const LoginTestAccount& account);
// The 42 bytes of kTestLoginUser, which end with the hardware digest.
std::vector<uint8_t> BuildTestLogin(INetwork* network, const base::MD5Digest& hardware);

}  // namespace zenmo::net_detect
