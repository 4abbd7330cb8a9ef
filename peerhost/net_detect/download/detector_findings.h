// What a download detector has learnt from replies: the owners of the file, and how each answers.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <span>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

#include "nettrans/include/network_error.h"
#include "nettrans/include/recv_package.h"
#include "peerhost/net_detect/download/source_record.h"
#include "peerhost/net_detect/net_detect_report.h"

namespace zenmo_network::detail {

// This is all of a detector that the core's threads see. It doesn't know the core, so any thread
// may call and destroy it, also under the core's lock. Replies for another file are dropped.
class DetectorFindings {
 public:
  // The callback may be empty.
  DetectorFindings(const base::MD5Digest& file_hash, NetDetectTextCallback log)
      : file_hash_(file_hash), log_(std::move(log)) {}

  // Each is dropped, too, when it is shorter than its fields. A lookup counts only from a server
  // that has been asked.
  void OnLookupReply(const RecvPackage& message);
  void OnCdnLookupDone(const std::string& host, uint16_t port, uint64_t serial,
                       zenmo::NetworkError result, std::span<const uint8_t> reply);
  void OnChecksumReply(const RecvPackage& message);
  void OnBlockReply(const RecvPackage& message);

  // Before each request to a lookup server.
  void OnLookupAsked(zenmo::SocketAddress server);
  // False when no lookup ends in time: that server is ignored until it is asked again. Also when
  // the check is stopped.
  bool WaitForLookupReply(zenmo::SocketAddress server, base::TimeDelta limit,
                          const std::stop_token& stop);
  // Appends what is to be sent now. False when no source is active.
  bool StepSources(std::vector<SourceRequest>* requests);

  bool has_sources() const;
  // From any source.
  bool has_block() const;

  void Log(const std::string& line) const;
  // These are the last lines: later replies are no longer logged.
  void PrintSourceTable();

 private:
  enum LookupState { kInTime, kTooLate };

  // These need the lock.
  bool IsTooLate(zenmo::SocketAddress server) const;
  void EndLookup();
  void ParseLookupReply(std::span<const uint8_t> bytes, const char* prefix);
  SourceRecord* FindSource(int32_t peer_id);
  int64_t block_count() const;
  void LogLocked(const std::string& line) const;

  const base::MD5Digest file_hash_;
  mutable std::mutex mutex_;  // for all below
  std::condition_variable_any lookup_ended_;
  bool has_lookup_ended_ = false;  // since the latest request
  NetDetectTextCallback log_;
  std::map<zenmo::SocketAddress, LookupState> asked_;  // the lookup servers
  std::vector<SourceRecord> sources_;                  // in the order of arrival
  std::map<int32_t, size_t> index_of_peer_;
  int64_t file_size_ = 0;  // until a reply tells it
  bool has_block_ = false;
};

}  // namespace zenmo_network::detail
