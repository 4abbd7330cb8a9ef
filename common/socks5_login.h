// The first half of every talk with a SOCKS5 proxy (RFC 1928 and 1929).
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace zenmo {

// A connection to the proxy. Both calls wait, and are false unless all bytes went or came.
class Socks5Channel {
 public:
  virtual bool Send(std::string_view bytes) = 0;
  virtual bool Receive(void* buffer, size_t size) = 0;

 protected:
  ~Socks5Channel() = default;
};

struct Socks5Login {
  std::string user;
  std::string password;
};

// Behind its length in one byte. Nothing for more than 255 bytes.
std::optional<std::string> Socks5Text(std::string_view text);

// Greets the proxy, offering the login if there is one, and logs in when it asks for that.
// True when the proxy awaits the request.
bool LogInToSocks5(Socks5Channel* proxy, const std::optional<Socks5Login>& login);

}  // namespace zenmo
