// Puts a test into a host behind three routers. No cable leads to the machine's network.
//
//   10.0.0.2 -- 10.0.0.1 -- 198.18.0.2 -- 198.18.1.2 -+- 198.18.2.2  server A
//   the test    router 0    router 1      router 2    +- 198.18.3.2  server B
#pragma once

#include <gmock/gmock.h>

#include <optional>
#include <string>
#include <vector>

#include "tests/support/virtual_network.h"

namespace transfer {

inline constexpr char kServerA[] = "198.18.2.2";
inline constexpr char kServerB[] = "198.18.3.2";

// Skips where no namespace can be made. Threads and programs that the test starts are inside, too.
class Routed : public testing::Test {
 protected:
  void SetUp() override;
  void TearDown() override;

  const test::VirtualHost& home() const { return *home_; }
  const test::VirtualHost& router(int number) const { return *routers_[number]; }

  // By default the echoes are UDP datagrams.
  void AllowTrueEchoes() const;
  // It still forwards.
  void Silence(int router_number) const;
  // For services that start from now on, until the test ends.
  void SetTestServers(const char* a = kServerA, const char* b = kServerB) const;

  // Packets that the test's host has sent: "echoes" to any address beyond its own router, those
  // of them that were "icmp_echoes", and "pings" of 1024 bytes to router 2.
  int Count(const std::string& counter) const;
  void WaitForEchoes(int count) const;

 private:
  std::optional<test::VirtualNetwork> network_;
  const test::VirtualHost* home_ = nullptr;
  std::vector<const test::VirtualHost*> routers_;
  std::optional<test::VirtualHost::Visit> inside_;
};

// Replaces the file that says when the line is measured. Empty lines remove it with its folder.
void WriteBandwidthFile(const std::string& lines);

}  // namespace transfer
