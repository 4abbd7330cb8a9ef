#include "common/socks5_login.h"

#include <cstdint>

namespace zenmo {
namespace {

using namespace std::string_view_literals;

constexpr uint8_t kVersion = 5;
constexpr uint8_t kNoLogin = 0;
constexpr uint8_t kUserAndPassword = 2;

}  // namespace

std::optional<std::string> Socks5Text(std::string_view text) {
  if (text.size() > 255) return std::nullopt;
  return static_cast<char>(text.size()) + std::string(text);
}

bool LogInToSocks5(Socks5Channel* proxy, const std::optional<Socks5Login>& login) {
  uint8_t answer[2];
  if (!proxy->Send(login ? "\5\2\0\2"sv : "\5\1\0"sv) || !proxy->Receive(answer, 2) ||
      answer[0] != kVersion) {
    return false;
  }
  if (answer[1] == kNoLogin) return true;
  if (answer[1] != kUserAndPassword || !login) return false;
  const auto user = Socks5Text(login->user);
  const auto password = Socks5Text(login->password);
  return user && password && proxy->Send('\1' + *user + *password) && proxy->Receive(answer, 2) &&
         answer[1] == 0;
}

}  // namespace zenmo
