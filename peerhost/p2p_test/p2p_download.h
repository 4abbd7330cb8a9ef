// Measures how one file arrives from the peers of one Internet provider.
//
// A peer that has the file is asked for 16 blocks, and again after each block that it sends:
// only the cancellation flag or Stop ends that.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "nettrans/include/network.h"
#include "peerhost/p2p_test/lookup_answer.h"
#include "platform/base/cancellation_flag.h"
#include "platform/base/thread.h"

namespace p2p_test {

struct PeerDownload {
  enum State { kUnanswered = 0, kChecksumAnswered = 2, kBlocksRequested = 3, kFailed = 4 };

  uint32_t ip = 0;
  uint16_t port = 0;
  State state = kUnanswered;
  std::wstring file_name = {};
  uint32_t file_size = 0;
  base::TimeTicks last_activity = {};
};

// Works on a thread of its own, from construction to Stop. Any other thread may call.
class P2PDownload {
 public:
  P2PDownload(const base::MD5Digest& file_hash, uint8_t provider, scoped_refptr<INetwork> network,
              scoped_refptr<base::CancellationFlag> cancellation);

  // Handles what has arrived, and drops all later messages. For the test's owner.
  void Stop() { thread_.Stop(); }

  // Messages of other peers are ignored.
  void AddPeer(uint32_t peer_id, uint32_t ip, uint16_t port);

  void ReceiveSeafileWrapper(Bytes message);
  void ReceiveChecksumWrapper(Bytes message);
  void ReceiveDataWrapper(Bytes message);

  const base::MD5Digest& file_hash() const { return file_hash_; }
  int32_t received_bytes() const { return received_bytes_; }
  // Whether the last look-up answer said so.
  bool more_owners() const { return more_owners_; }

  // After Stop only.
  const std::vector<OwnerRecord>& owners() const { return owners_; }
  const PeerDownload& peer(uint32_t peer_id) const { return *peers_.at(peer_id); }

 private:
  void Post(const tracked_objects::Location& from_here, void (P2PDownload::*handler)(Bytes),
            Bytes message);
  void ReceiveSeafile(Bytes message);
  void ReceiveChecksum(Bytes message);
  void ReceiveData(Bytes message);
  void OnSafeSendBlockRequest(const std::weak_ptr<PeerDownload>& weak_peer);
  bool SendBlockRequest(PeerDownload* peer);

  const base::MD5Digest file_hash_;
  const uint8_t provider_;
  const scoped_refptr<INetwork> network_;
  const scoped_refptr<base::CancellationFlag> cancellation_;

  std::atomic<int32_t> received_bytes_{0};
  std::atomic<bool> more_owners_{false};
  uint32_t file_size_ = 0;  // as the first peer told it
  std::vector<OwnerRecord> owners_;
  std::map<uint32_t, std::shared_ptr<PeerDownload>> peers_;

  scoped_refptr<base::SequencedTaskRunner> runner_;  // null when the thread didn't start
  base::Thread thread_{"P2PDownload"};
};

}  // namespace p2p_test
