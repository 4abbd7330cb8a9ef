// A host starts and stops a diagnosis of the network, and gets its lines and tables.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "peerhost/commands/topic.h"
#include "peerhost/net_detect/net_detect_impl.h"

namespace transfer {

class NetworkDiagnosis : public Topic {
 public:
  using Topic::Topic;

  void Stop() override { run_.reset(); }

  // Stops the run before it, unless the message lacks a required member.
  void StartNetworkDetect(const Request& request);
  void StopNetworkDetect(const Request& request);

 private:
  void OnNetworkDetectLog(bool is_detail, const std::string& text);
  void OnNetworkDetectStateCallback(uint64_t run, zenmo_network::NetDetectCheckType check,
                                    zenmo_network::NetDetectCheckState state,
                                    const std::string& result);
  void ReleaseNetworkDetect(uint64_t run);

  std::unique_ptr<zenmo_network::detail::NetDetectImpl> run_;
  uint64_t run_number_ = 0;  // of the latest
};

}  // namespace transfer
