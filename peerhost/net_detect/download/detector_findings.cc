#include "peerhost/net_detect/download/detector_findings.h"

#include <algorithm>
#include <chrono>
#include <cinttypes>
#include <optional>

#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

using base::StringPrintf;
using zenmo::SockAddrToString;

constexpr int64_t kBlockSize = 1024;

std::span<const uint8_t> BodyOf(const RecvPackage& message) {
  return {message.data(), static_cast<size_t>(message.length())};
}

}  // namespace

// Hosts may look for these lines as they are, with their misspellings and stray brackets.

void DetectorFindings::OnLookupReply(const RecvPackage& message) {
  if (message.userProxy) return;  // a relayed message names its sender itself
  std::lock_guard hold(mutex_);
  if (IsTooLate(message.socket)) {
    LogLocked(StringPrintf("[seafile response]but the reqeust have been timeout,host=%s:%d",
                           SockAddrToString(message.socket.ip).c_str(), message.socket.port));
    return;
  }
  if (asked_.contains(message.socket)) ParseLookupReply(BodyOf(message), "");
}

void DetectorFindings::OnCdnLookupDone(const std::string& host, uint16_t port, uint64_t serial,
                                       zenmo::NetworkError result, std::span<const uint8_t> reply) {
  std::lock_guard hold(mutex_);
  if (result != zenmo::NetworkError::kOk || reply.empty()) {
    LogLocked(StringPrintf("[CDN seafile response failed]serialId=%" PRId64
                           ",errCode=%d,recvSize=%zu",
                           static_cast<int64_t>(serial), static_cast<int>(result), reply.size()));
    EndLookup();
  } else if (IsTooLate({zenmo::StringToSockAddr(host), port})) {
    LogLocked(StringPrintf("[CDN seafile response]but the reqeust have been timeout,host=%s:%d",
                           host.c_str(), port));
  } else {
    ParseLookupReply(reply, "CDN ");
  }
}

void DetectorFindings::OnChecksumReply(const RecvPackage& message) {
  const std::optional<ChecksumReply> reply = ReadChecksumReply(BodyOf(message));
  if (!reply || reply->file_hash != file_hash_) return;
  std::lock_guard hold(mutex_);
  if (file_size_ == 0) file_size_ = std::max(reply->file_size, 0);
  SourceRecord* const source = FindSource(reply->peer_id);
  if (!source) return;
  source->OnChecksum(base::TimeTicks::Now(), reply->result, message.socket);
  LogLocked(StringPrintf("[ReplyFromSource]peerID:%d,peerAddr=%s:%d,errorCode=%s", reply->peer_id,
                         SockAddrToString(message.socket.ip).c_str(), message.socket.port,
                         NameOf(reply->result).c_str()));
}

void DetectorFindings::OnBlockReply(const RecvPackage& message) {
  const bool over_http = message.httpVerb != 0;
  const std::optional<BlockReply> reply = ReadBlockReply(BodyOf(message), over_http);
  if (!reply || reply->file_hash != file_hash_) return;
  std::lock_guard hold(mutex_);
  SourceRecord* const source = FindSource(reply->peer_id);
  if (!source) return;
  source->OnBlock(base::TimeTicks::Now(), block_count(), reply->block);
  has_block_ = true;
  const zenmo::SocketAddress address = source->owner().address;
  LogLocked(
      StringPrintf("[BlockFromSource]peerID=%d,peerAddr=%s:%d,blockID=%d,blockSize=%d,useHttp=%d]",
                   reply->peer_id, SockAddrToString(address.ip).c_str(), address.port,
                   static_cast<int32_t>(reply->block), reply->size, over_http));
}

void DetectorFindings::OnLookupAsked(zenmo::SocketAddress server) {
  std::lock_guard hold(mutex_);
  has_lookup_ended_ = false;
  asked_[server] = kInTime;
}

bool DetectorFindings::WaitForLookupReply(zenmo::SocketAddress server, base::TimeDelta limit,
                                          const std::stop_token& stop) {
  std::unique_lock hold(mutex_);
  const std::chrono::microseconds longest(limit.InMicroseconds());
  if (lookup_ended_.wait_for(hold, stop, longest, [this] { return has_lookup_ended_; })) {
    return true;
  }
  asked_[server] = kTooLate;
  return false;
}

bool DetectorFindings::StepSources(std::vector<SourceRequest>* requests) {
  std::lock_guard hold(mutex_);
  const base::TimeTicks now = base::TimeTicks::Now();
  bool any_active = false;
  for (SourceRecord& source : sources_) any_active |= source.Step(now, block_count(), requests);
  return any_active;
}

bool DetectorFindings::has_sources() const {
  std::lock_guard hold(mutex_);
  return !sources_.empty();
}

bool DetectorFindings::has_block() const {
  std::lock_guard hold(mutex_);
  return has_block_;
}

void DetectorFindings::Log(const std::string& line) const {
  std::lock_guard hold(mutex_);
  LogLocked(line);
}

void DetectorFindings::PrintSourceTable() {
  const std::string rule(119, '=');
  std::lock_guard hold(mutex_);
  LogLocked(rule);
  LogLocked(SourceRecord::TableHeader());
  for (const SourceRecord& source : sources_) LogLocked(source.TableRow());
  LogLocked(rule);
  log_ = nullptr;
}

void DetectorFindings::ParseLookupReply(std::span<const uint8_t> bytes, const char* prefix) {
  const std::optional<LookupReply> reply = ReadLookupReply(bytes);
  if (!reply || reply->file_hash != file_hash_) return;
  EndLookup();
  if (!reply->succeeded()) {
    LogLocked(StringPrintf("[%sseafile response failed]errCode=%d,errBitmap=%d", prefix,
                           reply->result, reply->error_bitmap));
    return;
  }
  LogLocked(StringPrintf("[%sseafile response success]owner count=%d", prefix, reply->owner_count));
  for (const FileOwner& owner : reply->owners) {
    LogLocked(StringPrintf(
        "[peer "
        "info]peerIP=%s,peerPort=%d,peerID=%d,natType=%d,isp=%d,sourceType=%d,downloadType=%d",
        SockAddrToString(owner.address.ip).c_str(), owner.address.port, owner.peer_id,
        owner.nat_type, owner.isp, owner.source_type, owner.download_type));
    if (index_of_peer_.emplace(owner.peer_id, sources_.size()).second) sources_.emplace_back(owner);
  }
  LogLocked(StringPrintf("moreResult=%d", reply->more_results));
}

bool DetectorFindings::IsTooLate(zenmo::SocketAddress server) const {
  const auto asked = asked_.find(server);
  return asked != asked_.end() && asked->second == kTooLate;
}

void DetectorFindings::EndLookup() {
  has_lookup_ended_ = true;
  lookup_ended_.notify_all();
}

SourceRecord* DetectorFindings::FindSource(int32_t peer_id) {
  const auto found = index_of_peer_.find(peer_id);
  return found == index_of_peer_.end() ? nullptr : &sources_[found->second];
}

int64_t DetectorFindings::block_count() const { return (file_size_ + kBlockSize - 1) / kBlockSize; }

void DetectorFindings::LogLocked(const std::string& line) const {
  if (log_) log_(/*is_detail=*/true, line);
}

}  // namespace zenmo_network::detail
