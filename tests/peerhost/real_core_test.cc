// The service on the real network core.
#include <gmock/gmock.h>
#include <signal.h>

#include "peerhost/core/network_core.h"
#include "platform/base/path_service.h"
#include "tests/peerhost/service_process.h"

namespace transfer {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(RealCore, GivesAllFourObjects) {
  const base::ScopedNativeLibrary library(base::OwnModuleFolder().Append(L"nettrans.dll"));
  NetworkCore core;
  ASSERT_TRUE(CreateNetworkCore(library, &core));
  EXPECT_TRUE(core.network && core.keys && core.p2p && core.uploader);
}

TEST(RealCore, DoesNotTellAHostThatDownloadsCanBegin) {
  ServiceProcess service("", "nettrans.so");
  const auto session = service.OpenSession();
  session->Send(IPC::kCommunicationControl, R"({"type":1,"ipcSendId":"4"})");
  // The report of a gap comes behind all that the greeting brings.
  session->Send(IPC::kTransportControl, R"({"type":1,"ipcSendId":"6"})");
  for (;;) {
    const auto message = session->Next(kLimit);
    ASSERT_TRUE(message);
    EXPECT_THAT(message->text, Not(HasSubstr(R"("type":8})")));
    if (message->text.find(R"("type":99)") != std::string::npos) break;
  }
  kill(service.id(), SIGTERM);
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

}  // namespace
}  // namespace transfer
