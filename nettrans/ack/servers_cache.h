// Merges what the configuration service tells, and keeps it on disk from one run to the
// next.
//
// servers.bin in the work folder holds it enciphered. servers.ovr.json beside it lets a
// developer replace some lists; then the plain text of the cache is written to
// servers.bin.json.
//
// Key and vector are the settings SERVERS_KEY and SERVERS_VECTOR, 16 characters
// each. Lists that were written with others can't be read.
#pragma once

#include <mutex>

#include "nettrans/ack/update_messages.h"
#include "platform/base/file_path.h"
#include "platform/base/values.h"

namespace zenmo_network::detail {

class Servers;

// From any thread.
class ServersCache {
 public:
  // Hands `servers` a copy of the lists whenever they change, which calls nobody back.
  explicit ServersCache(Servers* servers) : servers_(servers) {}

  // Loads what is cached. Until the first call nothing is saved.
  void Init(const base::FilePath& folder);
  // Merges a reply and saves the result; a file that can't be written stays as it was.
  // False for a reply that is rejected: the service lists and the file stay.
  bool Apply(const UpdateReply& reply);

  KnownLists known() const;
  // Seconds from one update to the next, at least 1.
  int32_t interval() const;
  // Whether the last Init found a cache.
  bool is_loaded() const;

 private:
  // The functions from here on hold the lock.
  //
  // False when there is no cache that this key opens, or it isn't whole; what
  // could be read before is used.
  bool LoadCache();
  bool LoadOverride();
  bool SaveCache() const;
  void TakeTexts(const base::DictionaryValue& object);
  bool TakeUrlHostMap(const base::Value& data);
  // False when there are no lists in it.
  bool TakeServiceLists(const base::Value& data, uint32_t* interval);
  void MergeServiceLists(ServiceLists lists);
  void TakeInterval(uint32_t seconds);

  Servers* const servers_;
  mutable std::mutex mutex_;
  base::FilePath folder_;
  bool has_folder_ = false;
  KnownLists known_;
  int32_t interval_ = 600;
  bool override_mode_ = false;  // a developer's lists stand, and updates leave them alone
  bool cache_loaded_ = false;
};

}  // namespace zenmo_network::detail
