// How far the download detector has got with one owner of the file.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "peerhost/core/peer_messages.h"
#include "peerhost/net_detect/download/detector_packets.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

// The name, or the number of one that has none.
std::string NameOf(ChecksumResult result);

// A request that is due to a source.
struct SourceRequest {
  FileOwner owner;
  int attempt;                    // within its phase, from 1
  std::optional<uint32_t> block;  // none asks for the checksum
};

// It asks for the checksum, and after an ALLOW for the first and the last block: each up to four
// times, three seconds apart. Only the first answer to each question counts.
class SourceRecord {
 public:
  explicit SourceRecord(const FileOwner& owner) : owner_(owner) {}

  const FileOwner& owner() const { return owner_; }

  // Appends what is to be sent now. False when nothing more is expected of the source. The
  // number of blocks is 0 while it is unknown.
  bool Step(base::TimeTicks now, int64_t block_count, std::vector<SourceRequest>* requests);
  void OnChecksum(base::TimeTicks now, ChecksumResult result, zenmo::SocketAddress sender);
  void OnBlock(base::TimeTicks now, int64_t block_count, uint32_t block);

  static std::string TableHeader();
  std::string TableRow() const;

 private:
  enum SourceState { kInit, kConnecting, kGetData, kFinish };

  // A question and its first answer.
  struct Exchange {
    void OnAnswer(base::TimeTicks now);

    std::optional<base::TimeTicks> asked;
    std::optional<uint32_t> delay_ms;
  };

  void BeginPhase(SourceState state);
  // Counts an attempt when one is due, or gives the source up.
  bool BeginAttempt(base::TimeTicks now);

  FileOwner owner_;
  SourceState state_ = kInit;
  bool finished_ = false;  // given up, or refused
  int attempts_ = 0;
  base::TimeTicks last_send_;  // of these attempts
  ChecksumResult result_ = ChecksumResult::kNoReply;
  Exchange checksum_;
  Exchange first_block_;
  Exchange last_block_;
};

}  // namespace zenmo_network::detail
