// How the service starts, stays reachable and ends.
#include <gmock/gmock.h>
#include <signal.h>
#include <unistd.h>

#include <filesystem>
#include <optional>

#include "common/little_endian.h"
#include "peerhost/include/service_names.h"
#include "peerhost/include/share_data.h"
#include "peerhost/process/single_instance_guard.h"
#include "platform/base/native_library.h"
#include "platform/base/path_service.h"
#include "platform/win32/child_process.h"
#include "tests/peerhost/service_process.h"

namespace transfer {
namespace {

using testing::EndsWith;

base::FilePath RuntimeFolder() {
  base::FilePath folder;
  base::PathService::Get(base::DIR_RUNTIME, &folder);
  return folder;
}

// The names that the service leaves in the runtime folder.
std::vector<std::string> LeftNames() {
  base::FileEnumerator files(RuntimeFolder(), false, base::FileEnumerator::FILES);
  std::vector<std::string> names;
  for (base::FilePath file; !(file = files.Next()).empty();) {
    const std::string name = file.BaseName().AsUTF8();
    if (name.find("MUTEX") == std::string::npos) names.push_back(name);
  }
  return names;
}

TEST(Service, EndsWhenItsHostLeaves) {
  ServiceProcess service;
  { const auto session = service.OpenSession(); }
  EXPECT_EQ(service.WaitForExitCode(), 0);
  EXPECT_THAT(service.CoreLog(), EndsWith("released\n"));
  EXPECT_THAT(LeftNames(), testing::IsEmpty());
}

TEST(Service, SaysSoAndEndsWithoutARuntimeFolder) {
  const std::string program = base::OwnModuleFolder().Append(L"peerhost").AsUTF8();
  testing::internal::CaptureStderr();
  const int status = system(("XDG_RUNTIME_DIR=/missing timeout 30 " + program).c_str());
  EXPECT_THAT(testing::internal::GetCapturedStderr(), EndsWith("XDG_RUNTIME_DIR\n"));
  EXPECT_EQ(WEXITSTATUS(status), 1);
}

TEST(Service, LeavesARecordOfItsLastState) {
  ServiceProcess service;
  const int32_t id = service.id();
  service.OpenSession();
  EXPECT_EQ(service.WaitForExitCode(), 0);

  base::FilePath folder;
  base::PathService::Get(base::DIR_APP_DATA, &folder);
  std::string record;
  base::ReadFileToString(folder.Append(L"zenmo_kelo/zmservice_crash.dat"), &record);
  ASSERT_EQ(record.size(), 176u);
  const uint8_t* const bytes = reinterpret_cast<const uint8_t*>(record.data());
  EXPECT_EQ(zenmo::ReadLittleEndian<int32_t>(bytes + 8), id);
  EXPECT_NE(zenmo::ReadLittleEndian<int32_t>(bytes + 12), 0) << "it ended because of its host";
  const int64_t written = zenmo::ReadLittleEndian<int64_t>(bytes + 152);
  EXPECT_LT((base::Time::Now() - base::Time::FromInternalValue(written)).InSeconds(), 60);
}

TEST(Service, EndsInOrderOnSignals) {
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) {
    SCOPED_TRACE(signal);
    ServiceProcess service;
    const auto session = service.OpenSession();
    kill(service.id(), signal);
    EXPECT_EQ(service.WaitForExitCode(), 0);
    EXPECT_FALSE(session->NextButCounters(kLimit));
    EXPECT_TRUE(session->is_closed());
    EXPECT_THAT(service.CoreLog(), EndsWith("released\n"));
  }
}

TEST(Service, EndsWhileTheCoreGoesOnTalking) {
  ServiceProcess service(R"({"notices":[0,1],"again":true})");
  auto session = service.OpenSession();
  session->Send(IPC::kCommunicationControl, R"({"type":18,"ipcSendId":"1"})");
  EXPECT_TRUE(session->NextButCounters(kLimit));
  session.reset();
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

TEST(Service, LeavesTheFieldToARunningOne) {
  ServiceProcess service;
  const auto session = service.OpenSession();
  ServiceProcess second;
  EXPECT_EQ(second.WaitForExitCode(), 0);
  EXPECT_EQ(ShareData::GetServicePid(), service.id());
  EXPECT_FALSE(session->is_closed());
}

TEST(Service, IsReplacedBesideAPlayerOnlyWhenItHangs) {
  NamedMutex main_form(kMainFormMutex), destroy(kDestroyMutex);
  main_form.Wait(kLimit);
  destroy.Wait(kLimit);  // counts only without the other one
  ServiceProcess service;
  const auto session = service.OpenSession();
  const auto acquire = [](base::TimeDelta hello) {
    constexpr base::TimeDelta kShort = base::TimeDelta::FromMilliseconds(50);
    return SingleInstanceGuard(kTransferMutex, kMainFormMutex, kDestroyMutex,
                               {.main_form = kShort, .hello = hello, .destroy = kShort})
        .Acquire();
  };
  EXPECT_FALSE(acquire(kLimit));
  EXPECT_FALSE(session->is_closed());
  kill(service.id(), SIGSTOP);
  EXPECT_TRUE(acquire(base::TimeDelta::FromMilliseconds(50)));
  EXPECT_EQ(service.WaitForExitCode(), -SIGKILL);
}

TEST(Service, FollowsOneThatCrashed) {
  ServiceProcess crashed;
  const auto session = crashed.OpenSession();
  kill(crashed.id(), SIGKILL);
  ASSERT_EQ(crashed.WaitForExitCode(), -SIGKILL);
  EXPECT_THAT(LeftNames(), testing::Not(testing::IsEmpty()));
  ServiceProcess service;
  EXPECT_TRUE(service.OpenSession());
  EXPECT_EQ(service.WaitForExitCode(), 0);
  EXPECT_THAT(LeftNames(), testing::IsEmpty()) << "of the first one";
}

TEST(Service, StaysReachableForTheNextHost) {
  ServiceProcess service;
  const auto first = service.OpenSession();
  // Comes and goes without a word.
  for (int i = 0; i < 3; ++i) HostChannel::Connect(ListenChannelName(service.id()));
  const auto second = service.OpenSession();
  EXPECT_FALSE(first->is_closed());
}

TEST(Service, ServesTheNextHostBesideOneThatKeepsTheFirstChannelOpen) {
  ServiceProcess service;
  const auto first = service.OpenSession();
  std::unique_ptr<HostChannel> hanging;
  while (!hanging) hanging = HostChannel::Connect(ListenChannelName(service.id()));
  const auto second = service.OpenSession();
  hanging->Send(IPC::kListenConnect);
  const auto reply = hanging->Next(kLimit);
  ASSERT_TRUE(reply);
  const auto third = HostChannel::Connect(reply->text);
  EXPECT_TRUE(third);
  EXPECT_FALSE(hanging->is_closed());
}

// By the steps of service_names.h.
std::unique_ptr<HostChannel> OpenSession(std::optional<ServiceProcess>* service) {
  for (;;) {
    if (auto session = ConnectToService(base::TimeDelta::FromMilliseconds(20))) return session;
    const bool has_ended = !*service || (*service)->WaitForExitCode(base::TimeDelta());
    if (has_ended && ShareData::GetServicePid() == 0) service->emplace("", "nettrans.so");
  }
}

TEST(Service, APlayerThatComesBackAtOnceGetsItsSession) {
  std::optional<ServiceProcess> service;
  for (int i = 0; i < 30; ++i) {
    TestHost player(OpenSession(&service));
    EXPECT_NO_THROW(player.Rest()) << "session " << i;
  }
}

TEST(Service, StartedWithoutStandardDescriptorsLogsIntoNoFile) {
  const std::string program = base::OwnModuleFolder().Append(L"peerhost").AsUTF8();
  const auto service = ChildProcess::Start({"sh", "-c", "exec " + program + " <&- >&- 2>&-"});
  auto session = ConnectToService(kLimit);
  ASSERT_TRUE(session);
  for (const char* descriptor : {"0", "1", "2"}) {
    const std::string folder = "/proc/" + std::to_string(service->id()) + "/fd/";
    EXPECT_EQ(std::filesystem::read_symlink(folder + descriptor), "/dev/null");
  }
  session.reset();
  EXPECT_TRUE(service->Wait(kLimit));
}

TEST(Service, IsFoundOnceItCanTellItsProcessId) {
  const base::FilePath share_data = RuntimeFolder().Append(L"PeerHostShareData");
  base::DeleteFile(share_data);  // of an earlier test
  base::CreateDirectory(share_data);
  ServiceProcess service;
  while (!HostChannel::Connect(ListenChannelName(service.id()))) usleep(1000);
  EXPECT_EQ(ShareData::GetServicePid(), 0);
  base::DeleteFile(share_data, true);
  EXPECT_TRUE(service.OpenSession());
}

TEST(Service, DoesNotRunWithoutACore) {
  for (const char* factory :
       {"CreateIParamsInit", "CreateNetworkInstance", "CreateKeyManagerInstance",
        "CreateP2PInstance", "CreateUploaderInstance"}) {
    SCOPED_TRACE(factory);
    ServiceProcess service(std::string(R"({"results":{")") + factory + R"(":-2147467259}})");
    EXPECT_EQ(service.WaitForExitCode(), 0);
  }
}

}  // namespace
}  // namespace transfer
