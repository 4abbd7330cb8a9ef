#include "peerhost/service/transfer_handler.h"

#include <new>

#include "peerhost/p2p_test/p2p_download_hub.h"
#include "peerhost/service/core_notices.h"
#include "platform/base/path_service.h"

namespace transfer {

scoped_refptr<TransferHandler> TransferHandler::Create() {
  return new (std::nothrow) TransferHandler;
}

TransferHandler::TransferHandler() : p2p_test_hub_(std::make_shared<p2p_test::P2PDownloadHub>()) {
  service_.p2p_test_hub = p2p_test_hub_;
  service_.set_low_mode = [this](bool low) { transfer_notices_.SetLowMode(low); };
  service_.subscribe_to_tasks = [this] { return transfer_notices_.SubscribeToTasks(); };
}

TransferHandler::~TransferHandler() {
  // Its threads end before the objects that they work with.
  if (core_.network) core_.network->Stop();
}

bool TransferHandler::LoadNetworkCore() {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_EXE, &folder)) return false;
  library_ = base::ScopedNativeLibrary(folder.Append(L"nettrans.dll"));
  if (!CreateNetworkCore(library_, &core_)) return false;
  p2p_test_hub_->RegisterCallbacks(core_.network);
  return true;
}

void TransferHandler::Start() {
  if (!thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) {
    exit_callback_();  // nobody could reach the service
    return;
  }
  CoreNotices::Listen(core_, thread_.task_runner(), &sessions_);
  transfer_notices_.Listen(thread_.task_runner());
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    listener_ = std::make_unique<TransferListener>(
        [this](const std::string& channel) { return CreateSession(channel); });
  });
}

void TransferHandler::Stop() {
  if (!thread_.IsRunning()) return;
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    listener_.reset();
    sessions_.Clear();
  });
  thread_.Stop();
}

bool TransferHandler::CreateSession(const std::string& channel) {
  auto session = std::make_unique<TransferSession>(
      core_, service_, [this](TransferSession* failed) { OnSessionError(failed); });
  if (!session->OpenChannel(channel)) return false;
  sessions_.Add(std::move(session), unopened_session_limit_);
  return true;
}

void TransferHandler::OnSessionError(TransferSession* session) {
  if (!sessions_.Remove(session)) return;
  listener_->Open();
  exit_callback_();
}

}  // namespace transfer
