#include "peerhost/net_detect/download/source_record.h"

#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

constexpr int kMostAttempts = 4;
constexpr base::TimeDelta kRetryInterval = base::TimeDelta::FromSeconds(3);
constexpr uint32_t kNoDelay = UINT32_MAX;

}  // namespace

std::string NameOf(ChecksumResult result) {
  switch (result) {
    case ChecksumResult::kAllow: return "ALLOW";
    case ChecksumResult::kNotExist: return "NOT_EXIST";
    case ChecksumResult::kDeny: return "DENY";
    case ChecksumResult::kNoReply: return "NO_REPLY";
  }
  return std::to_string(static_cast<int>(result));
}

bool SourceRecord::Step(base::TimeTicks now, int64_t block_count,
                        std::vector<SourceRequest>* requests) {
  if (finished_) return false;
  if (state_ == kGetData && first_block_.delay_ms && last_block_.delay_ms) state_ = kFinish;

  if (state_ == kInit) {
    BeginPhase(kConnecting);
  } else if (state_ == kConnecting && BeginAttempt(now)) {
    if (attempts_ == 1) checksum_.asked = now;
    requests->push_back({owner_, attempts_, std::nullopt});
  } else if (state_ == kGetData && BeginAttempt(now)) {
    first_block_.asked = last_block_.asked = now;
    if (!first_block_.delay_ms) requests->push_back({owner_, attempts_, 0});
    if (!last_block_.delay_ms && block_count > 1) {
      requests->push_back({owner_, attempts_, static_cast<uint32_t>(block_count - 1)});
    }
  }
  return !finished_ && state_ != kFinish;
}

void SourceRecord::OnChecksum(base::TimeTicks now, ChecksumResult result,
                              zenmo::SocketAddress sender) {
  if (checksum_.delay_ms) return;
  checksum_.OnAnswer(now);
  owner_.address = sender;
  result_ = result;
  if (result == ChecksumResult::kAllow) {
    BeginPhase(kGetData);
  } else {
    finished_ = true;
  }
}

void SourceRecord::OnBlock(base::TimeTicks now, int64_t block_count, uint32_t block) {
  if (block == 0) first_block_.OnAnswer(now);
  if (block == block_count - 1) last_block_.OnAnswer(now);
}

std::string SourceRecord::TableHeader() {
  return base::StringPrintf("%10s %20s:%-10s %10s|%10s %10s|%10s %10s %10s %10s", "PeerID", "Host",
                            "Port", "State", "CheckSum", "TimeDelay", "Front", "TimeDelay", "Back",
                            "TimeDelay");
}

std::string SourceRecord::TableRow() const {
  constexpr const char* kStateNames[] = {"INIT", "CONNECTING", "GET_DATA", "FINISH"};
  return base::StringPrintf(
      "%10d %20s:%-10d %10s|%10s %10u|%10d %10u %10d %10u", owner_.peer_id,
      zenmo::SockAddrToString(owner_.address.ip).c_str(), owner_.address.port, kStateNames[state_],
      NameOf(result_).c_str(), result_ == ChecksumResult::kNoReply ? kNoDelay : *checksum_.delay_ms,
      first_block_.delay_ms.has_value(), first_block_.delay_ms.value_or(kNoDelay),
      last_block_.delay_ms.has_value(), last_block_.delay_ms.value_or(kNoDelay));
}

// An answer that nobody has asked for took no time.
void SourceRecord::Exchange::OnAnswer(base::TimeTicks now) {
  if (!delay_ms) delay_ms = static_cast<uint32_t>((now - asked.value_or(now)).InMilliseconds());
}

void SourceRecord::BeginPhase(SourceState state) {
  state_ = state;
  attempts_ = 0;
}

bool SourceRecord::BeginAttempt(base::TimeTicks now) {
  if (attempts_ > 0 && now - last_send_ <= kRetryInterval) return false;
  last_send_ = now;
  finished_ = ++attempts_ > kMostAttempts;
  return !finished_;
}

}  // namespace zenmo_network::detail
