// The UPnP helper beside a copy of this program.
#include <gmock/gmock.h>
#include <poll.h>
#include <signal.h>
#include <sys/syscall.h>

#include <filesystem>

#include "nettrans/network_impl.h"
#include "platform/base/path_service.h"
#include "platform/win32/child_process.h"
#include "tests/nettrans/upkeep/own_process.h"
#include "tests/support/virtual_network.h"

namespace nettrans_testing {
namespace {

namespace fs = std::filesystem;

base::FilePath PathOf(int key, const wchar_t* name) {
  base::FilePath folder;
  base::PathService::Get(key, &folder);
  return folder.Append(name);
}

// A folder with the stand-in under the helper's name.
fs::path InstallHelper(const std::string& name, const std::string& script) {
  const fs::path folder = WorkFolder(name).AsUTF8();
  fs::remove_all(folder);
  fs::create_directories(folder);
  fs::copy_file(PathOf(base::DIR_EXE, L"upnp_stand_in").AsUTF8(), folder / "DODOzA");
  base::ReplaceFile(base::FilePath::FromUTF8((folder / "script").string()), script);
  return folder;
}

// Gives the copy of this program.
fs::path InstallHostWithHelper(const std::string& script) {
  const fs::path folder = InstallHelper("with helper; $(false)", script);
  fs::copy_file("/proc/self/exe", folder / "host");
  fs::create_symlink(PathOf(base::DIR_EXE, L"nettrans.so").AsUTF8(), folder / "nettrans.so");
  return folder / "host";
}

// The process id and the arguments. The file goes, so that the next call can be told.
std::string TakeCall(const fs::path& folder) {
  const base::FilePath path = base::FilePath::FromUTF8((folder / "called").string());
  std::string call;
  WaitUntil([&] { return base::ReadFileToString(path, &call); });
  base::DeleteFile(path);
  return call;
}

// A helper that was left running. It ends with this object.
class LeftRunning {
 public:
  explicit LeftRunning(const std::string& call)
      : process_(static_cast<int>(syscall(SYS_pidfd_open, std::stoi(call), 0))) {}
  ~LeftRunning() { syscall(SYS_pidfd_send_signal, process_.get(), SIGKILL, nullptr, 0); }

  bool is_running() const {
    pollfd end{process_.get(), POLLIN, 0};
    return process_.is_valid() && poll(&end, 1, 0) == 0;
  }

 private:
  const base::ScopedFD process_;
};

// The child's side: a started core whose servers see it at port 4444.
struct HelperHost : NetworkHost {
  explicit HelperHost(int32_t port = 27000, zenmo_network::detail::NeighbourhoodTimes times = {})
      : NetworkHost("upnp", {}) {
    config.port = port;
    network->SetConfig(config);
    network->GetNetworkImpl()->neighbourhood().set_times(times);
    network->SetUserInfo({1001, 3, 0, 4444});
    Start();
    WaitUntil([] { return base::PathExists(PathOf(base::DIR_EXE, L"called")); });
  }

  static bool IsWaiting() {
    return base::PathExists(PathOf(base::DIR_RUNTIME, L"DODOzA_UDP_TCP_PORT"));
  }
  // UDP, TCP and the public port, once the core has stopped waiting for the helper.
  std::vector<int32_t> PortsAtTheEnd() const {
    WaitUntil([] { return !IsWaiting(); });
    return {network->GetUdpUPnPPort(), network->GetTcpUPnPPort(), network->GetPeerPort()};
  }
};

using testing::ElementsAre;

TEST(UpnpHelper, GetsTheLocalAddressAndTellsThePublicPorts) {
  SKIP_WITHOUT_NAMESPACES();
  if (!ChildArgument()) {
    const fs::path program = InstallHostWithHelper("0");
    RunAsChild("", program);
    EXPECT_THAT(TakeCall(program.parent_path()),
                testing::MatchesRegex("[0-9]+ 1 34056384 7000 7000"));
    return;
  }
  test::VirtualNetwork network;
  const test::VirtualHost& client = network.AddHost();
  network.Connect(client, {"eth0", "192.168.7.2/24"}, network.AddHost(),
                  {"eth0", "192.168.7.1/24"});
  const auto visit = client.Enter();
  EXPECT_THAT(HelperHost(7000).PortsAtTheEnd(), ElementsAre(8080, 8081, 8080));
}

TEST(UpnpHelper, CountsOnlyWithExitCode0) {
  if (!ChildArgument()) {
    for (const char* exit_code : {"0", "3"})
      RunAsChild(exit_code, InstallHostWithHelper(exit_code));
    return;
  }
  EXPECT_THAT(HelperHost().PortsAtTheEnd(),
              ChildArgument() == "0" ? ElementsAre(8080, 8081, 8080) : ElementsAre(0, 0, 4444));
}

TEST(UpnpHelper, IsLeftRunningWhenItHangsUntilTheNextHostStarts) {
  if (ChildArgument() == "stop") {
    HelperHost host;
    EXPECT_TRUE(HelperHost::IsWaiting());
    const base::TimeTicks begun = base::TimeTicks::Now();
    host.network->Stop();
    const int64_t took = (base::TimeTicks::Now() - begun).InMilliseconds();
    std::cout << "Stop took " << took << " ms\n";
    EXPECT_LT(took, 5000);
    EXPECT_THAT(host.PortsAtTheEnd(), ElementsAre(0, 0, 4444));
    return;
  }
  if (ChildArgument() == "time out") {
    HelperHost host(27000, {.upnp_helper = base::TimeDelta::FromMilliseconds(200)});
    EXPECT_THAT(host.PortsAtTheEnd(), ElementsAre(0, 0, 4444));
    return;
  }
  const fs::path elsewhere = InstallHelper("namesake", "hang");
  const auto started = ChildProcess::Start({elsewhere / "DODOzA"});
  const LeftRunning namesake(TakeCall(elsewhere));

  const fs::path program = InstallHostWithHelper("hang");
  RunAsChild("stop", program);
  const LeftRunning first(TakeCall(program.parent_path()));
  EXPECT_TRUE(first.is_running());

  RunAsChild("time out", program);
  const LeftRunning second(TakeCall(program.parent_path()));
  WaitUntil([&] { return !first.is_running(); });
  EXPECT_TRUE(second.is_running());
  EXPECT_TRUE(namesake.is_running());
}

}  // namespace
}  // namespace nettrans_testing
