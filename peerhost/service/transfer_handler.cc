#include "peerhost/service/transfer_handler.h"

#include <malloc.h>

#include <new>

#include "peerhost/p2p_test/p2p_download_hub.h"
#include "platform/base/path_service.h"

namespace transfer {

scoped_refptr<TransferHandler> TransferHandler::Create() {
  return new (std::nothrow) TransferHandler;
}

TransferHandler::TransferHandler() : p2p_test_hub_(std::make_shared<p2p_test::P2PDownloadHub>()) {
  service_.upload_bandwidth = [this] { return bandwidth_run_.upload_figure(); };
  service_.download_bandwidth = [this] { return bandwidth_run_.download_figure(); };
  service_.p2p_test_hub = p2p_test_hub_;
  service_.set_low_mode = [this](bool low) { transfer_notices_->SetLowMode(low); };
  service_.subscribe_to_tasks = [this] { return transfer_notices_->SubscribeToTasks(); };
  service_.on_login = [this](const NetLoginUserInfo& user) {
    share_list_->updater().hash_updater().SetUser(user.user_id, user.client_tag);
  };
}

TransferHandler::~TransferHandler() {
  // Its threads end before the objects that they work with.
  if (core_.network) core_.network->Stop();
}

bool TransferHandler::LoadNetworkCore() {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_EXE, &folder)) return false;
  base::ScopedNativeLibrary library(folder.Append(L"nettrans.dll"));
  const bool created = CreateNetworkCore(library, &core_);
  library.Release();  // it stays for the life of the process
  if (!created) return false;
  p2p_test_hub_->RegisterCallbacks(core_.network);
  return true;
}

bool TransferHandler::Start() {
  if (!thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) return false;
  core_notices_ = std::make_shared<CoreNotices>(thread_.task_runner(), &sessions_);
  core_notices_->Listen(core_, &service_);
  transfer_notices_.emplace(&core_, &sessions_, thread_.task_runner());
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    CreateShareList();
    listener_ = std::make_unique<TransferListener>(
        [this](const std::string& channel) { return CreateSession(channel); });
    bandwidth_run_.StartIfDue(core_.network);
  });
  return true;
}

void TransferHandler::Stop() {
  if (!thread_.IsRunning()) return;
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    listener_.reset();  // first, so that nobody gets a session that is about to end
    bandwidth_run_.Stop();
    sessions_.Clear();
    before_sharing_.Stop();
    share_list_.reset();
  });
  thread_.Stop();
}

void TransferHandler::CreateShareList() {
  share_list_.emplace(sharing_waits_);
  share_list_->set_on_loaded(
      base::Bind(&TransferNotices::SafeLoadShareFileList, &*transfer_notices_));
  share_list_->updater().Start(core_.network);
}

bool TransferHandler::CreateSession(const std::string& channel) {
  // A host that has left and comes back at once is looked for in the next service.
  if (exit_callback_ && sessions_.HasAnyHostLeft()) return false;
  auto session = std::make_unique<TransferSession>(
      core_, service_, [this](TransferSession* failed) { OnSessionError(failed); });
  if (!session->OpenChannel(channel)) return false;
  sessions_.Add(std::move(session), unopened_session_limit_, [this] { OnSessionGone(); });
  before_sharing_.Stop();
  share_list_->Reset();
  return true;
}

void TransferHandler::OnSessionError(TransferSession* session) {
  if (exit_callback_) listener_.reset();  // as in Stop
  if (!sessions_.Remove(session)) return;
  if (exit_callback_) exit_callback_();
  OnSessionGone();
}

void TransferHandler::OnSessionGone() {
  if (exit_callback_ || !sessions_.empty() || !core_.p2p) return;
  // Sharing takes little of the user's line.
  core_.p2p->SetUploadLimit(20);
  core_.p2p->SetUploadChannel(1);
  core_.p2p->SetSessionActive(false);
  before_sharing_.StartOnce(FROM_HERE, sharing_waits_.before_load, [this] {
    malloc_trim(0);  // what has waited for a slow host may have been large
    share_list_->OpenDatabase();
  });
}

}  // namespace transfer
