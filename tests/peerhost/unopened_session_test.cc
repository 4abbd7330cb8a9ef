// A host that asks for a session and never opens it.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "peerhost/include/service_names.h"
#include "peerhost/service/transfer_handler.h"
#include "tests/peerhost/service_process.h"

namespace transfer {
namespace {

using namespace std::chrono_literals;

// Looks through the whole runtime directory and compares only the end of each path, as the pipe's
// file may have a prefix before the name. XDG_RUNTIME_DIR must be set.
bool HasPipe(const std::string& name) {
  for (const auto& file :
       std::filesystem::recursive_directory_iterator(getenv("XDG_RUNTIME_DIR"))) {
    if (file.path().string().ends_with(name)) return true;
  }
  return false;
}

TEST(TransferHandler, DropsASessionThatNobodyOpensAndKeepsTheOthers) {
  const auto handler = TransferHandler::Create();
  ASSERT_TRUE(handler->LoadNetworkCore());
  // Two seconds keep the test short, and it is set before the service starts.
  handler->set_unopened_session_limit(base::TimeDelta::FromSeconds(2));
  handler->Start();
  const auto opened = ConnectToService(kLimit);
  ASSERT_TRUE(opened);

  std::optional<HostChannel::Received> reply;
  while (!reply) {
    std::this_thread::sleep_for(20ms);  // the last host may still be at the door
    // The handler runs in this process, so its channel bears this process's id.
    const auto listen = HostChannel::Connect(ListenChannelName(getpid()));
    if (!listen) continue;
    listen->Send(IPC::kListenConnect);
    reply = listen->Next(kLimit);
  }
  // The pipe has to exist first, or its absence afterwards would prove nothing. The loop that
  // follows ends only when it is gone.
  EXPECT_TRUE(HasPipe(reply->text));
  while (HasPipe(reply->text)) std::this_thread::sleep_for(20ms);
  EXPECT_FALSE(opened->is_closed());
  handler->Stop();
}

}  // namespace
}  // namespace transfer
