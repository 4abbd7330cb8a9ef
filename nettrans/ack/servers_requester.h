// Keeps the server lists on disk from one run to the next.
//
// servers.bin in the work folder holds them enciphered. servers.ovr.json beside
// it lets a developer replace some; then the plain text of the cache is written
// to servers.bin.json.
//
// Key and vector are the settings SERVERS_KEY and SERVERS_VECTOR, 16 characters
// each. Lists that were written with others can't be read.
#pragma once

#include <mutex>
#include <string>

#include "nettrans/ack/server_lists.h"
#include "platform/base/file_path.h"
#include "platform/base/values.h"

namespace zenmo_network::detail {

class Servers;

// From any thread.
class ServersRequester {
 public:
  // Hands all that it knows to `servers`, which owns it.
  explicit ServersRequester(Servers* servers) : servers_(servers) {}

  // Loads what is cached.
  void Init(const base::FilePath& folder);
  // Tells that cached lists are all there is.
  void Start();

  // False when it can't be written; the old one stays.
  bool SaveCache() const;

  // Whether a developer's lists stand and updates leave them alone.
  bool override_mode() const;

 private:
  // The functions from here on hold the lock.
  //
  // False when there is no cache that this key opens, or it isn't whole; what
  // could be read before is used.
  bool LoadCache();
  bool LoadOverride();
  void TakeTexts(const base::DictionaryValue& object);
  bool TakeUrlHostMap(const base::Value& data);
  // False when there are no lists in it.
  bool TakeServiceLists(const base::Value& data, uint32_t* interval);

  Servers* const servers_;
  mutable std::mutex mutex_;
  base::FilePath folder_;
  std::string isp_;
  std::string area_;
  ServiceLists lists_;
  UrlHostMap url_hosts_;
  uint32_t interval_ = 600;  // seconds
  bool override_mode_ = false;
  bool cache_loaded_ = false;
};

}  // namespace zenmo_network::detail
