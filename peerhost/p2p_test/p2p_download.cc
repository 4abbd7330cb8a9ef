#include "peerhost/p2p_test/p2p_download.h"

#include <numeric>

#include "peerhost/core/peer_messages.h"
#include "platform/base/logging.h"

namespace p2p_test {

P2PDownload::P2PDownload(const base::MD5Digest& file_hash, uint8_t provider,
                         scoped_refptr<INetwork> network,
                         scoped_refptr<base::CancellationFlag> cancellation)
    : file_hash_(file_hash),
      provider_(provider),
      network_(std::move(network)),
      cancellation_(std::move(cancellation)) {
  if (thread_.Start()) runner_ = thread_.task_runner();
}

void P2PDownload::AddPeer(uint32_t peer_id, uint32_t ip, uint16_t port) {
  if (!runner_) return;
  runner_->PostTask(FROM_HERE, [=, this] {
    peers_[peer_id] = std::make_shared<PeerDownload>(PeerDownload{ip, port});
  });
}

void P2PDownload::ReceiveSeafileWrapper(Bytes message) {
  Post(FROM_HERE, &P2PDownload::ReceiveSeafile, message);
}

void P2PDownload::ReceiveChecksumWrapper(Bytes message) {
  Post(FROM_HERE, &P2PDownload::ReceiveChecksum, message);
}

void P2PDownload::ReceiveDataWrapper(Bytes message) {
  Post(FROM_HERE, &P2PDownload::ReceiveData, message);
}

void P2PDownload::Post(const tracked_objects::Location& from_here,
                       void (P2PDownload::*handler)(Bytes), Bytes message) {
  if (!runner_) return;
  runner_->PostTask(from_here, [this, handler, copy = std::vector(message.begin(), message.end())] {
    if (!cancellation_->is_cancelled()) (this->*handler)(copy);
  });
}

void P2PDownload::ReceiveSeafile(Bytes message) {
  const std::optional<LookupAnswer> answer = ReadLookupAnswer(message);
  if (!answer) return;
  more_owners_ = answer->more_owners;
  for (const OwnerRecord& owner : answer->owners) {
    if (owner.provider == provider_) owners_.push_back(owner);
  }
}

void P2PDownload::ReceiveChecksum(Bytes message) {
  const auto answer = zenmo_network::ReadChecksumReply(message);
  const auto found = answer ? peers_.find(answer->peer_id) : peers_.end();
  if (found == peers_.end()) return;
  PeerDownload& peer = *found->second;
  if (answer->result != zenmo_network::ChecksumResult::kAllow) {
    peer.state = PeerDownload::kFailed;
    return;
  }
  peer.last_activity = base::TimeTicks::Now();
  peer.file_size = answer->file_size;
  peer.file_name = answer->file_name;
  if (file_size_ == 0) file_size_ = peer.file_size;
  if (peer.file_size != file_size_) {
    peer.state = PeerDownload::kFailed;
    return;
  }
  peer.state = PeerDownload::kChecksumAnswered;
  runner_->PostTask(FROM_HERE, base::Bind(&P2PDownload::OnSafeSendBlockRequest, this,
                                          std::weak_ptr(found->second)));
}

void P2PDownload::ReceiveData(Bytes message) {
  const auto block = zenmo_network::ReadBlockReply(message, /*over_http=*/false);
  const auto found = block ? peers_.find(block->peer_id) : peers_.end();
  if (found == peers_.end()) return;
  LOG(INFO) << "block id: " << block->block << " block size: " << block->size;
  received_bytes_ += static_cast<int16_t>(block->size);
  found->second->last_activity = base::TimeTicks::Now();
  runner_->PostTask(FROM_HERE, base::Bind(&P2PDownload::OnSafeSendBlockRequest, this,
                                          std::weak_ptr(found->second)));
}

void P2PDownload::OnSafeSendBlockRequest(const std::weak_ptr<PeerDownload>& weak_peer) {
  const std::shared_ptr<PeerDownload> peer = weak_peer.lock();
  if (peer && !cancellation_->is_cancelled()) SendBlockRequest(peer.get());
}

bool P2PDownload::SendBlockRequest(PeerDownload* peer) {
  std::vector<uint32_t> blocks(16);
  std::iota(blocks.begin(), blocks.end(), 0);
  const std::vector<uint8_t> request =
      zenmo_network::WriteBlockRequest(file_hash_, network_->GetUserID(), blocks);
  peer->last_activity = base::TimeTicks::Now();
  peer->state = PeerDownload::kBlocksRequested;
  return network_->Post(zenmo_network::kBlockCommand, peer->ip, peer->port, /*serial=*/0,
                        request.data(), static_cast<int32_t>(request.size()), 0, /*proxy=*/nullptr,
                        /*force_udp=*/false);
}

}  // namespace p2p_test
