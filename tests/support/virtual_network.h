// Small networks for tests: hosts that are network namespaces, with cables (veth),
// switches (bridges) and firewalls (nftables). They have no link to the machine's
// network. The namespaces have no names and end with the test, however it ends.
//
//   SKIP_WITHOUT_NAMESPACES();
//   test::VirtualNetwork network;
//   const test::VirtualHost& client = network.AddHost();
//   const test::VirtualHost& server = network.AddHost();
//   network.Connect(client, {"eth0", "10.0.0.2/24"}, server, {"eth0", "10.0.0.1/24"});
//   auto listener = server.Inside([] { return StartListener(); });
//
// A socket, thread or process stays in the host that it was made in.
#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <string>

#define SKIP_WITHOUT_NAMESPACES() \
  if (const std::string why = ::test::WhyThereAreNoNamespaces(); !why.empty()) GTEST_SKIP() << why

namespace test {

// Empty when they can be made.
std::string WhyThereAreNoNamespaces();

// At first it has only loopback. Everything throws when it fails.
class VirtualHost {
 public:
  // While it lives, the thread that made it is inside the host.
  class [[nodiscard]] Visit {
   public:
    explicit Visit(const VirtualHost& host);
    Visit(const Visit&) = delete;
    Visit& operator=(const Visit&) = delete;
    ~Visit();

   private:
    const int came_from_;
  };

  VirtualHost();
  VirtualHost(const VirtualHost&) = delete;
  VirtualHost& operator=(const VirtualHost&) = delete;
  ~VirtualHost();

  Visit Enter() const { return Visit(*this); }
  template <class Function>
  auto Inside(Function function) const {
    const Visit visit = Enter();
    return function();
  }

  // What the shell command prints: Run("ip route add default via 10.0.0.1").
  std::string Run(const std::string& command) const;
  // In the language of nft: "table ip filter { ... }".
  void AddRules(const std::string& rules) const;
  // Makes it a router.
  void ForwardPackets() const;
  // Lets loopback carry 500 KB/s, as a home's line to the internet does.
  void SlowLoopbackDown() const;
  // The system notices a little later that a cable was plugged in or pulled.
  void WaitForLink(const std::string& adapter, bool connected) const;

  // By which other programs find the namespace.
  std::string path() const;

 private:
  int descriptor_;
};

// One end of a cable.
struct VirtualAdapter {
  std::string name;
  std::string address = {};  // "192.168.7.2/24"; empty for none
  std::string mac = {};      // "02:00:00:00:00:02"; empty for any
};

// While it lives, the thread that made it, and those that this one starts, find another text in
// a file of the system: FileOverlay("/etc/hosts", "127.0.0.2 name.test\n").
class FileOverlay {
 public:
  FileOverlay(const std::string& path, const std::string& text);
  FileOverlay(const FileOverlay&) = delete;
  FileOverlay& operator=(const FileOverlay&) = delete;
  ~FileOverlay();

 private:
  const std::string path_;
};

// While it lives, the thread that made it is in a host without any cable, so what a
// test sends from the wrong place goes nowhere. Make it before any thread starts.
class VirtualNetwork {
 public:
  const VirtualHost& AddHost() { return hosts_.emplace_back(); }
  const VirtualHost& AddSwitch();

  // Both return when packets pass.
  void Connect(const VirtualHost& a, const VirtualAdapter& at_a, const VirtualHost& b,
               const VirtualAdapter& at_b);
  void Plug(const VirtualHost& host, const VirtualAdapter& adapter, const VirtualHost& a_switch);

 private:
  const VirtualHost nowhere_;
  const VirtualHost::Visit stay_{nowhere_};
  std::deque<VirtualHost> hosts_;
  int ports_ = 0;
};

}  // namespace test
