/*
 * Builds small networks out of Linux network namespaces, one for each host, joined by veth pairs
 * and bridges. A host is an open descriptor of its namespace; Run enters it through a Visit,
 * starts a shell there and returns the thread to where it was. The rest is mostly shell commands
 * given to Run. FileOverlay does the like for one file, with a mount namespace.
 */
#include "tests/support/virtual_network.h"

#include <fcntl.h>
#include <sched.h>
#include <stdio.h>
#include <stdlib.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <system_error>

#include "tests/support/waiting.h"

namespace test {
namespace {

[[noreturn]] void Fail(const char* what) {
  throw std::system_error(errno, std::generic_category(), what);
}

int OpenOwnNamespace() {
  // Namespaces belong to threads, and /proc/self would show that of the main thread.
  const int descriptor = open("/proc/thread-self/ns/net", O_RDONLY | O_CLOEXEC);
  if (descriptor < 0) Fail("opening the network namespace");
  return descriptor;
}

void ReturnTo(int descriptor) {
  // A thread left in the wrong namespace would spoil whatever runs on it next, and a destructor
  // that calls this can't throw.
  if (setns(descriptor, CLONE_NEWNET) != 0) abort();
  close(descriptor);
}

// The descriptor is all that keeps it alive.
int NewNamespace() {
  const int came_from = OpenOwnNamespace();
  // unshare moves the calling thread into the new namespace, so it is opened from inside before
  // the thread goes back.
  if (unshare(CLONE_NEWNET) != 0) {
    close(came_from);
    Fail("making a network namespace");
  }
  const int descriptor = OpenOwnNamespace();
  ReturnTo(came_from);
  return descriptor;
}

void SwitchOn(const VirtualHost& host, const VirtualAdapter& adapter) {
  const std::string device = " dev " + adapter.name;
  std::string command = "ip link set" + device;
  if (!adapter.mac.empty()) command += " address " + adapter.mac;
  command += " up";
  if (!adapter.address.empty()) command += " && ip address add " + adapter.address + device;
  host.Run(command);
}

}  // namespace

std::string WhyThereAreNoNamespaces() {
  try {
    close(NewNamespace());
    return {};
  } catch (const std::system_error& error) {
    return std::string("needs root, for ") + error.what();
  }
}

VirtualHost::Visit::Visit(const VirtualHost& host) : came_from_(OpenOwnNamespace()) {
  if (setns(host.descriptor_, CLONE_NEWNET) != 0) Fail("entering a network namespace");
}

// Has to run on the thread that made the visit, as setns moves only its caller.
VirtualHost::Visit::~Visit() { ReturnTo(came_from_); }

// In a new namespace even the loopback device is down.
VirtualHost::VirtualHost() : descriptor_(NewNamespace()) { Run("ip link set dev lo up"); }

VirtualHost::~VirtualHost() { close(descriptor_); }

std::string VirtualHost::Run(const std::string& command) const {
  // The shell inherits the namespace of the calling thread, so the visit must begin before popen.
  const Visit visit = Enter();
  FILE* pipe = popen(("PATH=$PATH:/usr/sbin; exec 2>&1; " + command).c_str(), "re");
  if (!pipe) Fail("starting a shell");
  std::string output;
  for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  if (pclose(pipe) != 0) throw std::runtime_error(command + ": " + output);
  return output;
}

void VirtualHost::AddRules(const std::string& rules) const {
  // The quotes around END keep the shell from expanding a $ in the rules.
  Run("nft -f - <<'END'\n" + rules + "\nEND\n");
}

void VirtualHost::ForwardPackets() const { Run("echo 1 > /proc/sys/net/ipv4/ip_forward"); }

void VirtualHost::SlowLoopbackDown() const {
  // The filter drops packets larger than its burst, so the loopback's large MTU has to shrink
  // first. At 4 Mbit/s a full queue of 200 KB means about 0.4 seconds of delay.
  Run("ip link set lo mtu 1500; tc qdisc add dev lo root tbf rate 4mbit burst 8kb limit 200kb");
}

void VirtualHost::WaitForLink(const std::string& adapter, bool connected) const {
  const bool changed = Eventually([&] {
    return (Run("ip link show dev " + adapter).find("state UP") != std::string::npos) == connected;
  });
  if (!changed) throw std::runtime_error("the link of " + adapter + " doesn't change");
}

// Lets other programs name the namespace, as Connect does for ip. It holds while this process and
// this host live.
std::string VirtualHost::path() const {
  return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(descriptor_);
}

FileOverlay::FileOverlay(const std::string& path, const std::string& text) : path_(path) {
  std::string file = std::filesystem::temp_directory_path() / "zenmo-overlay-XXXXXX";
  const int descriptor = mkstemp(file.data());
  if (descriptor < 0) Fail("making a file");
  // mkstemp gives access to the owner alone, but programs of other users may have to read the
  // file.
  const bool readable = write(descriptor, text.data(), text.size()) == std::ssize(text) &&
                        fchmod(descriptor, 0644) == 0;
  close(descriptor);
  // Other threads and programs keep the system's own file.
  const bool laid = readable && unshare(CLONE_NEWNS) == 0 &&
                    mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                    mount(file.c_str(), path.c_str(), nullptr, MS_BIND, nullptr) == 0;
  // The mount keeps the content alive without the name.
  unlink(file.c_str());
  if (!laid) Fail("laying a file over another");
}

// Must run on the thread that laid the file, as only its namespace has the mount. Detaching works
// even while the file is open.
FileOverlay::~FileOverlay() { umount2(path_.c_str(), MNT_DETACH); }

const VirtualHost& VirtualNetwork::AddSwitch() {
  const VirtualHost& a_switch = AddHost();
  a_switch.Run("ip link add name switch up type bridge");
  return a_switch;
}

void VirtualNetwork::Connect(const VirtualHost& a, const VirtualAdapter& at_a, const VirtualHost& b,
                             const VirtualAdapter& at_b) {
  // The far end is created directly in b's namespace. A veth link is up only when both ends are,
  // so the waits come after both are switched on.
  a.Run("ip link add name " + at_a.name + " type veth peer name " + at_b.name + " netns " +
        b.path());
  SwitchOn(a, at_a);
  SwitchOn(b, at_b);
  a.WaitForLink(at_a.name, true);
  b.WaitForLink(at_b.name, true);
}

void VirtualNetwork::Plug(const VirtualHost& host, const VirtualAdapter& adapter,
                          const VirtualHost& a_switch) {
  // The counter keeps port names distinct. The port gets no address, and joins the bridge that
  // AddSwitch has named "switch".
  const std::string port = "port" + std::to_string(++ports_);
  Connect(host, adapter, a_switch, {port});
  a_switch.Run("ip link set dev " + port + " master switch");
}

}  // namespace test
