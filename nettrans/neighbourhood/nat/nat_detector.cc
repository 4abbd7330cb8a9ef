#include "nettrans/neighbourhood/nat/nat_detector.h"

#include <chrono>

#include "nettrans/neighbourhood/packet_fields.h"

namespace zenmo_network::detail {
namespace {

constexpr uint16_t kNatRequest = 41;
constexpr uint16_t kNatAnswer = 49;
constexpr uint16_t kNatProbe = 15;

// Where an answer's numbers stand.
constexpr int32_t kToken = 2;
constexpr int32_t kNatType = 6;
constexpr int32_t kMark = 9;
constexpr uint8_t kValid = 0xFF;

constexpr std::chrono::milliseconds kLookForStop(100);

}  // namespace

bool NatDetector::NatProbeRecord::ParseReply(const RecvPackage& answer) {
  token.reset();
  if (answer.length() <= kMark || answer.data()[kMark] != kValid) return false;
  token = Token{zenmo::ReadLittleEndian<uint32_t>(answer.data() + kToken), answer.socket};
  nat_type = static_cast<ZNatType>(answer.data()[kNatType]);
  return true;
}

ZNatType NatDetector::DetectNatType() {
  if (!core_.is_running()) return own_.nat_type();
  std::unique_lock hold(mutex_);
  SendNatRequest();
  while (!record_->requested.is_null() && core_.is_running()) {
    finished_.wait_for(hold, kLookForStop);
    ApplyTimeLimit();  // the caller may be the thread that polls
  }
  // A request that a stop cut off must not run out after the next start.
  record_->requested = {};
  return own_.nat_type();
}

void NatDetector::SendNatRequest() {
  if (!record_) record_.emplace();
  record_->user_id = own_.user_id();
  record_->port = own_.peer_address().port;
  record_->token.reset();
  record_->requested = base::TimeTicks::Now();
  core_.poster->PostToServerAuto(
      static_cast<int32_t>(record_->user_id), kNatRequest,
      PackFields(kNatRequest, record_->user_id, static_cast<uint8_t>(record_->nat_type)), 0);
}

void NatDetector::OnNatReply(const RecvPackage& message) {
  if (message.command() != kNatAnswer) return;
  std::lock_guard hold(mutex_);
  if (!record_ || !record_->ParseReply(message)) return;
  SendNatProbe();
  Finish();
}

void NatDetector::OnUserInfo(const UserInfo& info) {
  std::lock_guard hold(mutex_);
  if (!record_) return;
  record_->user_id = info.userID;
  record_->port = info.peerPort;
  SendNatProbe();
}

void NatDetector::SendNatProbe() {
  if (!record_->token || record_->port == 0) return;
  core_.PostDatagram(record_->token->sender,
                     PackFields(kNatProbe, record_->user_id, record_->token->value, record_->port));
  record_->token.reset();
}

void NatDetector::Poll() {
  std::lock_guard hold(mutex_);
  ApplyTimeLimit();
}

void NatDetector::ApplyTimeLimit() {
  if (!record_ || record_->requested.is_null()) return;
  if (!IsLongerAgo(record_->requested, times_.nat_answer)) return;
  record_->nat_type = NT_UNKNOWN;
  Finish();
}

void NatDetector::Finish() {
  own_.set_nat_type(record_->nat_type);
  record_->requested = {};
  finished_.notify_all();
}

}  // namespace zenmo_network::detail
