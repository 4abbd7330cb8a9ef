#include "peerhost/net_detect/download/download_detector.h"

#include <netinet/in.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "peerhost/core/awaited.h"
#include "peerhost/core/weak_context.h"
#include "peerhost/identity/machine_id.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

using base::StringPrintf;
using Context = transfer::WeakContext<DetectorFindings>;

// Send types of the core.
constexpr uint32_t kHttpToServer = 0x71000000;  // with the command's class
constexpr uint32_t kUdpToPeer = 0x70000003;
constexpr uint32_t kHttpToPeer = 0x71004001;

constexpr uint8_t kLanNatType = 255;

template <void (DetectorFindings::*handler)(const RecvPackage&)>
void Receive(void* context, const RecvPackage& message) {
  if (const auto findings = Context::Lock(context)) (*findings.*handler)(message);
}

constexpr std::pair<int32_t, CommandReceiverFn> kReceivers[] = {
    {kLookupCommand, &Receive<&DetectorFindings::OnLookupReply>},
    {kChecksumReplyCommand, &Receive<&DetectorFindings::OnChecksumReply>},
    {kBlockReplyCommand, &Receive<&DetectorFindings::OnBlockReply>},
};

CommandCompletion CdnCompletion(std::weak_ptr<DetectorFindings> weak,
                                const LookupAttempt& attempt) {
  return [weak, attempt](uint64_t serial, zenmo::NetworkError result, const uint8_t* data,
                         int32_t length) {
    if (const auto findings = weak.lock()) {
      findings->OnCdnLookupDone(attempt.host, attempt.port, serial, result,
                                {data, static_cast<size_t>(length)});
    }
  };
}

int32_t SizeOf(const std::vector<uint8_t>& body) { return static_cast<int32_t>(body.size()); }

std::string Describe(const FileOwner& owner) {
  return StringPrintf("peerID=%d,peerAddr=%s:%d", owner.peer_id,
                      zenmo::SockAddrToString(owner.address.ip).c_str(), owner.address.port);
}

}  // namespace

DownloadDetector::DownloadDetector(scoped_refptr<INetwork> network,
                                   const base::MD5Digest& file_hash, int32_t app_id,
                                   NetDetectTextCallback log, std::stop_token stop)
    : network_(std::move(network)),
      file_hash_(file_hash),
      app_id_(app_id),
      // Not make_shared, whose memory the receivers' context would keep for good.
      findings_(new DetectorFindings(file_hash, std::move(log))),
      stop_(std::move(stop)) {
  if (!network_) return;
  receiver_context_ = Context::Make(findings_);
  for (const auto& [id, receiver] : kReceivers)
    network_->AddReceiver(id, receiver, receiver_context_);

  std::vector<ServerEntry> servers;
  int32_t first_timeout_ms = kUdpLookupTimeoutMs;
  network_->GetSeafileServers(kLookupServersCommand,
                              network_->ByteChecksum(&file_hash_, sizeof(file_hash_)),
                              &server_index_, &servers, &first_timeout_ms);
  plan_ = BuildLookupPlan(servers, first_timeout_ms, CdnAttemptFor(server_index_));
}

DownloadDetector::~DownloadDetector() {
  if (!network_) return;
  for (const auto& [id, receiver] : kReceivers)
    network_->RemoveReceiver(id, receiver, receiver_context_);
}

bool DownloadDetector::Run() {
  const bool has_sources = std::ranges::any_of(
      plan_, [this](const std::vector<LookupAttempt>& stage) { return RunLookupStage(stage); });
  if (has_sources) CheckSources();
  findings_->PrintSourceTable();
  return findings_->has_block();
}

bool DownloadDetector::RunLookupStage(const std::vector<LookupAttempt>& stage) {
  for (const LookupAttempt& attempt : stage) {
    const zenmo::SocketAddress server = AddressOf(attempt);
    if (stop_.stop_requested()) return false;
    SendLookupRequest(attempt, server);
    const bool has_address = server.ip != 0 || attempt.method == LookupMethod::kCdn;
    const auto limit = base::TimeDelta::FromMilliseconds(has_address ? attempt.timeout_ms : 0);
    const bool has_ended = findings_->WaitForLookupReply(server, limit, stop_);
    if (findings_->has_sources()) return true;
    if (!has_ended && !stop_.stop_requested()) LogAttempt("超时", attempt);
  }
  return false;
}

void DownloadDetector::CheckSources() {
  std::vector<SourceRequest> requests;
  while (!stop_.stop_requested() && findings_->StepSources(&requests)) {
    for (const SourceRequest& request : requests) {
      request.block ? RequestBlock(request) : StartSourceCheck(request);
    }
    requests.clear();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

zenmo::SocketAddress DownloadDetector::AddressOf(const LookupAttempt& attempt) {
  const auto [known, is_new] =
      ips_.try_emplace(attempt.host, zenmo::StringToSockAddr(attempt.host));
  uint32_t& ip = known->second;
  if (is_new && ip == 0 && attempt.method != LookupMethod::kCdn) {
    const transfer::Awaited<uint32_t> found;
    network_->ResolveHost(attempt.host, [found](uint32_t address) { found.Deliver(address); });
    ip = found.Wait(stop_).value_or(INADDR_NONE);
    if (ip == INADDR_NONE) ip = 0;
  }
  return {ip, attempt.port};
}

// Here and below the line goes first, so that it stands before those of the reply.
void DownloadDetector::SendLookupRequest(const LookupAttempt& attempt,
                                         zenmo::SocketAddress server) {
  ++lookup_requests_;
  findings_->OnLookupAsked(server);
  LogAttempt("请求", attempt);
  const std::vector<uint8_t> body =
      WriteLookupRequest(requester(), MachineId(), static_cast<uint16_t>(app_id_),
                         static_cast<uint8_t>(random_() % 128));
  switch (attempt.method) {
    case LookupMethod::kUdp:
      Post(network_->GetTransmissionType(kLookupServersCommand, SizeOf(body)), server, body,
           /*force_udp=*/true);
      break;
    case LookupMethod::kHttp:
      Post(kHttpToServer | network_->GetCommandClass(kLookupServersCommand), server, body);
      break;
    case LookupMethod::kCdn:
      network_->NonblockingHttpWithHostPort(
          attempt.port, /*get=*/false, /*keep_alive=*/false, network_->NewSerialID(), body.data(),
          SizeOf(body), attempt.timeout_ms, attempt.host, CdnCompletion(findings_, attempt));
      break;
  }
}

void DownloadDetector::LogAttempt(const char* what, const LookupAttempt& attempt) const {
  findings_->Log(StringPrintf("[Seafile%s(第%d次)]Server index=%u,Method=%s,Host=%s,Port=%d", what,
                              lookup_requests_, server_index_, NameOf(attempt.method),
                              attempt.host.c_str(), attempt.port));
}

void DownloadDetector::StartSourceCheck(const SourceRequest& request) {
  const FileOwner& owner = request.owner;
  const std::string line = Describe(owner) + ",timeoutCount=" + std::to_string(request.attempt);
  if (owner.nat_type <= 1 || owner.nat_type == kLanNatType) {
    findings_->Log("[CheckSum]" + line);
    SendToSource(request, WriteChecksumRequest(requester()));
  } else {
    findings_->Log("[CallMe]" + line + "]");
    SendCallMe(owner);
  }
}

// The address of an owner behind a NAT is that of its relay.
void DownloadDetector::SendCallMe(const FileOwner& owner) {
  zenmo::SocketAddress own{network_->GetPeerIP(), static_cast<uint16_t>(network_->GetPeerPort())};
  if (own.port == 0) own.port = static_cast<uint16_t>(network_->GetLocalPort());
  const std::vector<uint8_t> body = WriteCallMe(requester(), own, owner.peer_id);
  if (owner.address.ip != 0 && owner.address.port != 0) {
    network_->SendThroughRelay(owner.address.ip, owner.address.port, owner.peer_id, body.data(),
                               SizeOf(body));
  } else {
    network_->PostToServerAuto(owner.peer_id, kCallMeCommand, body.data(), SizeOf(body), 0);
  }
}

void DownloadDetector::RequestBlock(const SourceRequest& request) {
  findings_->Log("[RequestBlock]" + Describe(request.owner) +
                 StringPrintf(",blockID=%u,timeoutCount=%d", *request.block, request.attempt));
  SendToSource(request, WriteBlockRequest(file_hash_, network_->GetUserID(), {*request.block}));
}

// After two sends the other transport gets its turn.
void DownloadDetector::SendToSource(const SourceRequest& request,
                                    const std::vector<uint8_t>& body) {
  const bool prefers_udp = network_->IsUdpAvailable() || request.owner.nat_type == kLanNatType;
  const bool swapped = (request.attempt - 1) / 2 % 2 == 1;
  Post(prefers_udp != swapped ? kUdpToPeer : kHttpToPeer, request.owner.address, body);
}

void DownloadDetector::Post(uint32_t send_type, zenmo::SocketAddress to,
                            const std::vector<uint8_t>& body, bool force_udp) {
  if (to.ip == 0) return;  // that would be this machine
  network_->Post(send_type, to.ip, to.port, 0, body.data(), SizeOf(body), 0, nullptr, force_udp);
}

Requester DownloadDetector::requester() const {
  return {file_hash_, network_->GetUserID(), static_cast<uint16_t>(network_->GetClientVersion()),
          static_cast<uint8_t>(network_->GetNatType())};
}

}  // namespace zenmo_network::detail
