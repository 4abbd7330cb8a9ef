#include "peerhost/p2p_test/p2p_download_hub.h"

#include "peerhost/core/peer_messages.h"
#include "peerhost/core/weak_context.h"
#include "peerhost/p2p_test/p2p_download.h"

namespace p2p_test {

using Context = transfer::WeakContext<P2PDownloadHub>;

template <void (P2PDownload::*wrapper)(Bytes)>
void P2PDownloadHub::Route(void* context, const zenmo_network::RecvPackage& message) {
  const std::shared_ptr<P2PDownloadHub> hub = Context::Lock(context);
  if (!hub) return;
  const Bytes body(message.data(), message.length());
  if (const auto test = hub->Find(ReadFileHash(body))) (*test.*wrapper)(body);
}

const P2PDownloadHub::Receiver P2PDownloadHub::kReceivers[] = {
    {kLookupAnswer, &Route<&P2PDownload::ReceiveSeafileWrapper>},
    {zenmo_network::kChecksumReplyCommand, &Route<&P2PDownload::ReceiveChecksumWrapper>},
    {zenmo_network::kBlockReplyCommand, &Route<&P2PDownload::ReceiveDataWrapper>},
};

P2PDownloadHub::~P2PDownloadHub() {
  if (!network_) return;
  for (const auto& [id, function] : kReceivers) network_->RemoveReceiver(id, function, context_);
}

void P2PDownloadHub::RegisterCallbacks(scoped_refptr<INetwork> network) {
  network_ = std::move(network);
  context_ = Context::Make(weak_from_this());
  for (const auto& [id, function] : kReceivers) network_->AddReceiver(id, function, context_);
}

void P2PDownloadHub::Add(std::shared_ptr<P2PDownload> test) {
  std::lock_guard hold(mutex_);
  tests_[test->file_hash()].swap(test);  // the earlier one goes outside the lock
}

std::shared_ptr<P2PDownload> P2PDownloadHub::Find(const base::MD5Digest& hash) {
  std::lock_guard hold(mutex_);
  const auto found = tests_.find(hash);
  return found == tests_.end() ? nullptr : found->second;
}

}  // namespace p2p_test
