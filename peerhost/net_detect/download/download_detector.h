// Finds out whether this machine can fetch a file from peers: it looks up the file's owners, and
// asks each for the first and the last block.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <random>
#include <stop_token>
#include <string>
#include <vector>

#include "nettrans/include/network.h"
#include "peerhost/net_detect/download/detector_findings.h"
#include "peerhost/net_detect/download/lookup_plan.h"
#include "platform/base/ref_counted.h"

namespace zenmo_network::detail {

// Lives on the worker of a diagnosis, and does all the sending. The replies go to its findings.
class DownloadDetector {
 public:
  // Without a network object it has nobody to ask. The callback comes from several threads, until
  // Run returns.
  DownloadDetector(scoped_refptr<INetwork> network, const base::MD5Digest& file_hash,
                   int32_t app_id, NetDetectTextCallback log, std::stop_token stop);
  DownloadDetector(const DownloadDetector&) = delete;
  DownloadDetector& operator=(const DownloadDetector&) = delete;
  ~DownloadDetector();

  // Once. Returns at once when the diagnosis is stopped. Whether any block has arrived.
  bool Run();

 private:
  // True as soon as there are sources.
  bool RunLookupStage(const std::vector<LookupAttempt>& stage);
  // Until no source is active.
  void CheckSources();

  // An IP of 0 for a name that has none, or that isn't ours to look up. A look-up can take long
  // without a name server, so there is one for each name.
  zenmo::SocketAddress AddressOf(const LookupAttempt& attempt);
  void SendLookupRequest(const LookupAttempt& attempt, zenmo::SocketAddress server);
  void LogAttempt(const char* what, const LookupAttempt& attempt) const;

  void StartSourceCheck(const SourceRequest& request);
  void SendCallMe(const FileOwner& owner);
  void RequestBlock(const SourceRequest& request);
  void SendToSource(const SourceRequest& request, const std::vector<uint8_t>& body);

  void Post(uint32_t send_type, zenmo::SocketAddress to, const std::vector<uint8_t>& body,
            bool force_udp = false);
  Requester requester() const;

  const scoped_refptr<INetwork> network_;
  const base::MD5Digest file_hash_;
  const int32_t app_id_;
  const std::shared_ptr<DetectorFindings> findings_;
  const std::stop_token stop_;
  void* receiver_context_ = nullptr;
  uint32_t server_index_ = 0;
  LookupPlan plan_;
  std::map<std::string, uint32_t> ips_;  // of the hosts so far
  int lookup_requests_ = 0;
  std::minstd_rand random_{std::random_device()()};
};

}  // namespace zenmo_network::detail
