/*
 * Writes a configuration for tinyproxy, runs the program in the foreground with it, and reads the
 * requests it has received back from its log.
 */
#include "tests/support/servers/tinyproxy.h"

namespace test {

Tinyproxy::Tinyproxy(const std::string& user, const std::string& password, uint16_t https_port) {
  // Bound to loopback on its far side too, it can reach nothing else.
  std::string text = "Listen 127.0.0.1\nBind 127.0.0.1\nMaxClients 300\nLogLevel Info\n";
  text += "Port " + std::to_string(port()) + "\n";
  text += "ConnectPort " + std::to_string(https_port) + "\n";
  text += "LogFile \"" + process_.PathOf("proxy.log") + "\"\n";
  if (!user.empty()) text += "BasicAuth " + user + " " + password + "\n";
  process_.Start({"tinyproxy", "-d", "-c", process_.Write("proxy.conf", text)});
}

std::vector<std::string> Tinyproxy::WaitForRequests(size_t count) const {
  std::vector<std::string> lines =
      process_.WaitForLines("proxy.log", "Request (file descriptor", count);
  // Cuts the log's prefix through "): ", so "Request (file descriptor 7): GET / HTTP/1.1" becomes
  // "GET / HTTP/1.1".
  for (std::string& line : lines) line.erase(0, line.find("): ") + 3);
  return lines;
}

}  // namespace test
