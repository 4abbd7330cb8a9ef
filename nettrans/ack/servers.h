// Every server that the network core may talk to.
//
// The lists come from the configuration service and are cached on disk, so that
// they are there before anything is sent. They answer which servers take a
// command, and where a URL's host can be reached.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "nettrans/ack/host_answer_cache.h"
#include "nettrans/ack/server_lists.h"
#include "nettrans/ack/servers_requester.h"
#include "platform/net/gurl.h"

namespace zenmo_network::detail {

// Init, Start and Stop belong to the owner; the rest may come from any thread.
class Servers {
 public:
  // Called on the requester's thread and without a lock, at the end of an update that
  // leaves lists to work with. Gets the URL of the configuration server that answered, or
  // nothing when there are only cached lists.
  using ListsCallback = std::function<void(const std::string& url)>;

  explicit Servers(uint32_t client_version = 0, const std::string& machine_id = "")
      : requester_(this, client_version, machine_id) {}
  Servers(const Servers&) = delete;
  Servers& operator=(const Servers&) = delete;
  ~Servers() { Stop(); }

  // Reads the lists that are cached in the folder.
  void Init(const base::FilePath& work_folder) { requester_.Init(work_folder); }
  // The updates. The lists stay after a stop, and another start may follow.
  void Start(ServersRequester::PostFunction post, ListsCallback lists_callback);
  void Stop() { requester_.Stop(); }
  ServersRequester& requester() { return requester_; }

  // One server of each group, always the same ones for a selector. The group
  // that answered last comes first, and again at its own place.
  std::vector<ServerEntry> GetServersForCommand(int32_t command_id, uint32_t selector) const;
  std::vector<ServerEntry> GetServersForService(int32_t service_id, uint32_t selector) const;
  // In the first group of the command's service.
  int32_t GetServerCount(int32_t command_id) const;
  // How many groups service 47 has.
  int32_t GetGroupCount47() const;
  // Whether any group of the command's service has the address.
  bool HasServer(int32_t command_id, uint32_t ip) const;
  // The HTTP gateway. False when there is none.
  bool GetFirstServer(uint32_t selector, std::string* host, uint16_t* port) const;
  void SetPreferredGroup(int32_t command_id, int32_t group);

  // Where to connect for a URL's host, in the order to try, with the name to ask
  // for there. One of the ports is 0, that of the other scheme. The host itself
  // is always among the answers.
  std::vector<ServerEntry> ResolveUrlHost(const std::string& host, uint16_t http_port,
                                          uint16_t https_port);
  // The same for a URL. A proxy goes where the URL of a plain request points, whatever our Host
  // header says: `through_proxy` gives such a request names in place of listed addresses.
  std::vector<ServerEntry> ResolveUrl(const GURL& url, bool through_proxy);
  // Tells how an answer did: the next resolution offers it earlier or later.
  // False for one that ResolveUrlHost didn't give.
  bool SetUrlHostResult(const ServerItemInfo& server, bool success);

  // In seconds, as last reported; 0 until then.
  int32_t update_interval() const { return update_interval_; }
  // Grows whenever the service lists are replaced; 0 before the first ones.
  int32_t generation() const { return generation_; }
  // In seconds: what the configuration service last told, and the time since. 0 until then.
  uint32_t GetServerTime() const;

  // The requester's.
  void SetServerTime(uint32_t seconds);
  void SetServiceLists(ServiceLists lists);
  void SetUrlHostMap(UrlHostMap map);
  void OnListsUpdated(const std::string& url, int32_t interval);

 private:
  const std::vector<ServerGroup>* FindGroups(int32_t command_id) const;
  std::vector<std::string> NamesOfHost(const std::string& host) const;
  std::string HostKeyOf(const std::string& name) const;
  std::vector<ServerGroup> GetDomainPlan(const std::string& domain) const;
  std::vector<ServerGroup> MatchDisasterRecoveryDomain(const std::string& domain) const;

  ServersRequester requester_;
  ListsCallback lists_callback_;
  std::atomic<int32_t> update_interval_{0};
  std::atomic<int32_t> generation_{0};

  // No two of the locks are held at once.
  mutable std::mutex lists_mutex_;
  ServiceLists lists_;
  mutable std::mutex url_hosts_mutex_;
  UrlHostMap url_hosts_;
  mutable std::mutex preferred_groups_mutex_;
  std::map<int32_t, int32_t> preferred_groups_;  // by service
  mutable std::mutex time_mutex_;
  uint32_t server_time_ = 0;
  base::TimeTicks server_time_arrived_;
  HostAnswerCache answers_;
};

}  // namespace zenmo_network::detail
