#include "peerhost/transfer_handler.h"

#include <algorithm>
#include <mutex>
#include <new>

#include "platform/base/path_service.h"

namespace transfer {
namespace {

// Takes what the core tells to the handler's loop. The core may call at the very
// moment when the handler goes, so this one stays for as long as the process.
class CoreNotices {
 public:
  static CoreNotices* Instance() {
    static auto* const instance = new CoreNotices;
    return instance;
  }

  void SetReceiver(scoped_refptr<base::SequencedTaskRunner> loop,
                   base::WeakPtr<TransferHandler> handler) {
    std::lock_guard hold(mutex_);
    loop_ = std::move(loop);
    handler_ = std::move(handler);
  }

  template <class... Args>
  void Post(void (TransferHandler::*notice)(Args...), Args... args) {
    std::lock_guard hold(mutex_);
    loop_->PostTask(FROM_HERE, base::Bind(notice, handler_, args...));
  }

 private:
  std::mutex mutex_;
  scoped_refptr<base::SequencedTaskRunner> loop_;
  base::WeakPtr<TransferHandler> handler_;
};

}  // namespace

scoped_refptr<TransferHandler> TransferHandler::Create() {
  return new (std::nothrow) TransferHandler;
}

TransferHandler::~TransferHandler() {
  // Its threads end before the objects that they work with.
  if (core_.network) core_.network->Stop();
}

bool TransferHandler::LoadNetworkCore() {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_EXE, &folder)) return false;
  library_ = base::ScopedNativeLibrary(folder.Append(L"nettrans.dll"));
  return CreateNetworkCore(library_, &core_);
}

void TransferHandler::Start() {
  if (!thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) {
    exit_callback_();  // nobody could reach the service
    return;
  }
  ListenToCore();
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    listener_ = std::make_unique<TransferListener>(
        [this](const std::string& channel) { return CreateSession(channel); });
  });
}

void TransferHandler::ListenToCore() {
  CoreNotices::Instance()->SetReceiver(thread_.task_runner(), weak_factory_.GetWeakPtr());
  core_.network->SetStatusChangedCallback(
      [](void*, int32_t status) {
        CoreNotices::Instance()->Post(&TransferHandler::OnStatusChangedCallback, status);
      },
      nullptr);
  if (core_.p2p) {
    core_.p2p->SetReadyCallback(
        [] { CoreNotices::Instance()->Post(&TransferHandler::OnP2PReady); });
  }
}

void TransferHandler::Stop() {
  if (!thread_.IsRunning()) return;
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    listener_.reset();
    sessions_.clear();
  });
  thread_.Stop();
}

bool TransferHandler::CreateSession(const std::string& channel) {
  const scoped_refptr<TransferSession> session(
      new TransferSession(core_, [this](TransferSession* failed) { OnSessionError(failed); }));
  if (!session->OpenChannel(channel)) return false;
  sessions_.push_back(session);
  return true;
}

void TransferHandler::OnSessionError(TransferSession* session) {
  const auto found = std::find(sessions_.begin(), sessions_.end(), session);
  if (found == sessions_.end()) return;
  listener_->Open();
  exit_callback_();
  // Its channel is still at work: the session goes once the loop has come back.
  base::MessageLoop::current()->PostTask(FROM_HERE, [released = std::move(*found)] {});
  sessions_.erase(found);
}

void TransferHandler::OnStatusChangedCallback(int32_t status) {
  for (const auto& session : sessions_) session->SendNetworkStatus(status);
}

void TransferHandler::OnP2PReady() {
  for (const auto& session : sessions_) session->SendP2PReady();
}

}  // namespace transfer
