// What a download detector has learnt from replies: the owners of the file, and how each answers.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "nettrans/include/network_error.h"
#include "nettrans/include/recv_package.h"
#include "peerhost/net_detect/download/source_record.h"
#include "peerhost/net_detect/net_detect_report.h"
#include "platform/base/waitable_event.h"

namespace zenmo_network::detail {

// This is all of a detector that the core's threads see. It doesn't know the core, so any thread
// may call and destroy it, also under the core's lock.
class DetectorFindings {
 public:
  // The callback may be empty.
  explicit DetectorFindings(NetDetectTextCallback log) : log_(std::move(log)) {}

  // A reply that is shorter than its fields is dropped.
  void OnLookupReply(const RecvPackage& message);
  void OnCdnLookupDone(const std::string& host, uint16_t port, uint64_t serial,
                       zenmo::NetworkError result, std::span<const uint8_t> reply);
  void OnChecksumReply(const RecvPackage& message);
  void OnBlockReply(const RecvPackage& message);

  // False when no lookup ends in time. That server is ignored from then on.
  bool WaitForLookupReply(zenmo::SocketAddress server, base::TimeDelta limit);
  // Appends what is to be sent now. False when no source is active.
  bool StepSources(std::vector<SourceRequest>* requests);

  bool has_sources() const;
  // From any source.
  bool has_block() const;

  void Log(const std::string& line) const;
  // These are the last lines: later replies are no longer logged.
  void PrintSourceTable();

 private:
  // These need the lock.
  void ParseLookupReply(std::span<const uint8_t> bytes, const char* prefix);
  SourceRecord* FindSource(int32_t peer_id);
  int64_t block_count() const;
  void LogLocked(const std::string& line) const;

  base::WaitableEvent lookup_replied_{/*manual_reset=*/false, /*initially_signaled=*/false};
  mutable std::mutex mutex_;
  NetDetectTextCallback log_;
  std::set<zenmo::SocketAddress> timed_out_;
  std::vector<SourceRecord> sources_;  // in the order of arrival
  std::map<int32_t, size_t> index_of_peer_;
  int64_t file_size_ = 0;  // until a reply tells it
  bool has_block_ = false;
};

}  // namespace zenmo_network::detail
