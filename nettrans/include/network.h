// The network core as its user sees it: numbered commands to servers and peers,
// HTTP requests, and what the core knows of its place in the network.
//
//   scoped_refptr<INetwork> network;           // platform/base/ref_counted.h
//   CreateNetworkInstance(network.Receive());  // nettrans/include/nettrans.h
//   network->SetConfig(config);
//   network->Start();
//   network->SendCommand(user, 3, network->NewSerialID(), data, size, 6000, done);
//
// Any thread may call, but for Start, Stop and the setters, which belong to the
// owner. Stop and the last release join the core's threads, so neither comes
// from one of its callbacks. Addresses are IPv4 in network byte order, ports in
// host byte order, times in milliseconds.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "nettrans/include/http_quality.h"
#include "nettrans/include/http_stream_notify.h"
#include "nettrans/include/http_upload.h"
#include "nettrans/include/nat_check_observer.h"
#include "nettrans/include/network_callbacks.h"
#include "nettrans/include/network_config.h"
#include "nettrans/include/registry_store.h"
#include "nettrans/include/server_entry.h"
#include "platform/base/time.h"
#include "platform/win32/unknown.h"

namespace nettrans {
struct HttpStreamReceiver;
}
namespace zenmo_network {
namespace detail {
class NetworkImpl;
}
}  // namespace zenmo_network

// Keeps the core's inside alive, for the layers that live in the same library.
using NetworkImplHandle = std::shared_ptr<zenmo_network::detail::NetworkImpl>;

// The order of the operations is fixed; the numbers are their slots.
struct INetwork : IUnknown {
  using NetworkError = zenmo::NetworkError;
  using HttpPairs = zenmo_network::HttpPairs;

  virtual NetworkImplHandle GetNetworkImpl() = 0;  // 3

  // Writes the port and the three texts, and leaves the other fields.
  virtual void GetConfig(zenmo_network::NetworkConfig* config) = 0;
  // False for a port out of range: the folder, the user id, the client version
  // and the two fields of the library are taken over all the same.
  virtual bool SetConfig(const zenmo_network::NetworkConfig& config) = 0;
  virtual void GetProxy(zenmo_network::TProxy* proxy) = 0;
  // For all that is sent from now on. False for the proxy in force, and for type 1, which is
  // taken nevertheless. HTTP goes directly with type 1, as without a proxy. So does the core's own
  // client when the proxy's name has no address; until that is known its requests wait, but posts
  // go directly.
  virtual bool SetProxy(const zenmo_network::TProxy& proxy) = 0;
  virtual void SetForceTransfer(bool force) = 0;
  // 1 when the proxy works, else -1. Waits for its answer.
  virtual int32_t TestProxy(const zenmo_network::TProxy& proxy, int32_t timeout_ms) = 0;
  virtual void SetStatusChangedCallback(zenmo_network::StatusChangedFn fn,
                                        void* context) = 0;  // 10

  // True at once; IsStarted tells when the core takes commands. kNetworkReady follows, once
  // in a process, when the first update of the server lists has ended with lists to use.
  virtual bool Start() = 0;
  // Lets everything end, without waiting for it. The next Start waits.
  virtual void RequestStop() = 0;
  // Ends all that is pending with kNotRunning and joins the core's threads.
  virtual void Stop() = 0;
  virtual bool IsStarted() = 0;
  // 0 before anything is known, 1 for a network that is down, 2 for one that is up.
  virtual int32_t GetNetworkAliveState() = 0;
  virtual bool IsUdpAvailable() = 0;

  // -1 stands for 300000. The new value.
  virtual int32_t SetDefaultTimeout(int32_t timeout_ms) = 0;
  virtual int32_t GetDefaultTimeout() = 0;
  // The user id below a counter.
  virtual uint64_t NewSerialID() = 0;
  // kNotRunning when the name can't be looked up; the completion runs anyway.
  virtual NetworkError ResolveHost(const std::string& host,
                                   zenmo_network::ResolveCompletion completion) = 0;  // 20

  // Numbered commands. A filter id picks one server of each group, always the
  // same one. A time limit of -1 is the default one, 0 none.
  //
  // Waits for the reply: its length is written, 0 when none came.
  virtual NetworkError SendCommandAndWait(int32_t filter_id, int32_t command_id, const void* data,
                                          int32_t length, void* reply, int32_t* reply_length,
                                          int32_t timeout_ms) = 0;
  // After kOk the completion runs once, unless Stop comes first; else never.
  virtual NetworkError SendCommand(int32_t filter_id, int32_t command_id, uint64_t serial,
                                   const void* data, int32_t length, int32_t timeout_ms,
                                   zenmo_network::CommandCompletion completion) = 0;

  // URLs by the core's own client, which speaks no TLS. Each server that the lists know
  // for the host gets an attempt with the whole time limit, until one answers with 2xx or
  // 3xx; six silent seconds end an attempt, twelve that of an upload. Up to 20 redirects
  // are followed. The last attempt's answer completes with kOk, whatever its status.
  //
  // The parameters of a POST are its form, unescaped, unless it has a body: then, as for
  // a GET, they go into the query. With an observer the body goes there, and not to the
  // completion. kBadUrl also for a line break in the head, and for a body beside a file.
  virtual NetworkError NonblockingHttpGet(const std::string& url, const HttpPairs& headers,
                                          int32_t timeout_ms,
                                          zenmo_network::HttpCompletion completion) = 0;
  virtual NetworkError NonblockingHttpPost(const std::string& url, const HttpPairs& parameters,
                                           const HttpPairs& headers, const void* body,
                                           int32_t length, int32_t timeout_ms,
                                           zenmo_network::HttpCompletion completion) = 0;
  virtual NetworkError NonblockingHttpRequest(
      const std::string& url, bool get, bool keep_alive, const HttpPairs& parameters,
      const HttpPairs& headers, const std::string& body, const zenmo_network::HttpUpload* upload,
      int32_t timeout_ms, nettrans::HttpStreamReceiver* observer, uint64_t session_id,
      zenmo_network::HttpCompletion completion) = 0;
  // The data in a scrambled frame, to "/" of a host, or of the command's first server.
  virtual NetworkError NonblockingHttpWithHostPort(int32_t port, bool get, bool keep_alive,
                                                   uint64_t serial, const void* data,
                                                   int32_t length, int32_t timeout_ms,
                                                   const std::string& host,
                                                   zenmo_network::CommandCompletion completion) = 0;
  virtual NetworkError NonblockingHttpByCommand(int32_t filter_id, int32_t command_id, bool get,
                                                uint64_t serial, const void* data, int32_t length,
                                                int32_t timeout_ms,
                                                zenmo_network::CommandCompletion completion) = 0;

  // One attempt, chosen by its index among those of the command, or the one at the
  // address. The reply reaches receivers and reply observers only.
  virtual NetworkError SendCommandWithSerial(int32_t filter_id, int32_t command_id,
                                             const void* data, int32_t length, uint64_t serial,
                                             int32_t timeout_ms, int32_t attempt_index) = 0;
  virtual NetworkError SendCommandToAddress(uint32_t ip, uint16_t port, int32_t command_id,
                                            const void* data, int32_t length, uint64_t serial,
                                            int32_t timeout_ms, int32_t attempt_index) = 0;
  // Ends the command with kCancelled. A request with an observer also goes by the key that
  // OnData gets, and may be ended from there.
  virtual void CancelCommand(uint64_t serial_or_key) = 0;  // 30
  // A reply that was too long for its buffer, kept for two seconds. False when
  // there is none, with length 0, and for a buffer that is still too short, with
  // the length that it needs.
  virtual bool TakeCommandReply(uint64_t serial, void* buffer, int32_t* length) = 0;
  // Sends without waiting, and tells where to.
  virtual NetworkError PostToFirstServer(int32_t filter_id, int32_t command_id, const void* data,
                                         int32_t length, uint32_t* ip, int32_t* port) = 0;

  // What answers no pending command goes by its leading 16-bit word. Observers
  // for -1 get everything. An equal entry isn't added twice.
  virtual void AddReplyObserver(int32_t command_id, zenmo_network::ReplyObserverFn fn,
                                void* context) = 0;
  virtual void RemoveReplyObserver(int32_t command_id, zenmo_network::ReplyObserverFn fn,
                                   void* context) = 0;
  // Sends once, to an address, and expects nothing.
  virtual bool Post(uint32_t type_or_command, uint32_t ip, uint16_t port, uint64_t serial,
                    const void* data, int32_t length, int32_t ignored,
                    const zenmo_network::TProxy* proxy, bool force_udp) = 0;
  virtual bool PostToServer(int32_t filter_id, int32_t command_id, const void* data, int32_t length,
                            int32_t index, int32_t preferred_transport,
                            int32_t* used_transport) = 0;
  virtual bool PostToServerAuto(int32_t filter_id, int32_t command_id, const void* data,
                                int32_t length, int32_t kind) = 0;
  virtual void AddReceiver(int32_t command_id, zenmo_network::CommandReceiverFn fn,
                           void* context) = 0;
  virtual void RemoveReceiver(int32_t command_id, zenmo_network::CommandReceiverFn fn,
                              void* context) = 0;
  // Up to 1380 bytes to a user who is registered with the relay; that user's receivers
  // get them. The relay answers with the word 281, its client version, a byte that tells
  // whether it knows the user, and the data.
  virtual bool SendThroughRelay(uint32_t relay_ip, uint16_t relay_port, uint32_t user_id,
                                const void* data, int32_t length) = 0;  // 40

  // As NonblockingHttpRequest, but waits: for the send only when there is neither a buffer
  // nor an observer. kHttpStatus for 400 or more.
  virtual NetworkError SendHttpRequest(const std::string& url, bool get, int32_t* http_status,
                                       void* reply, int32_t* reply_length, int32_t timeout_ms,
                                       const zenmo_network::HttpUpload* upload,
                                       const HttpPairs& parameters, const HttpPairs& headers,
                                       nettrans::HttpStreamReceiver* observer, const void* data,
                                       int32_t length, uint64_t session_id, bool keep_alive,
                                       zenmo_network::UrlChangedFn url_changed, void* context) = 0;
  // Called when the server lists become ready.
  virtual void SetHttpResultCallback(zenmo_network::TryCountsCallback callback) = 0;

  // HTTP and HTTPS, at the servers of the URL's host in turn. After kOk a request ends
  // once, and else never; kBadUrl is also for CR or LF in the URL or a header. Fields
  // aren't escaped, and a collected body above 256 MiB fails.
  //
  // The curl pool serves them while the network is started; Stop drops them without an
  // end. It sends fields as the body, and drops the body of a status outside 2xx. Body
  // modes: 0 and 1 plain, 2 scrambled frames both ways, 3 gzip.
  //
  // With enableBaselibHttpLibrary the URL request stack serves them instead, until the
  // last release drops them; only the two POSTs need a started network. It sends fields
  // as the query, and ignores the body mode.
  virtual NetworkError NonblockingCUrlGet(const std::string& url, int32_t body_mode,
                                          const HttpPairs& headers,
                                          zenmo_network::HttpCompletion completion) = 0;
  virtual NetworkError NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                           const HttpPairs& headers, int32_t body_mode,
                                           zenmo_network::HttpCompletion completion) = 0;
  virtual NetworkError NonblockingCUrlPostData(const std::string& url, const HttpPairs& headers,
                                               const void* data, int32_t length, int32_t body_mode,
                                               zenmo_network::HttpCompletion completion) = 0;
  // Method 1 is a POST on the URL request stack, all else a GET. No other server is tried
  // after the first byte. The notify may come without a reference: a refusal frees it.
  virtual NetworkError HttpStreamDownload(const std::string& url, int32_t method, int32_t body_mode,
                                          const HttpPairs& headers,
                                          zenmo_network::HttpStreamNotify* notify) = 0;
  // Ends a download at once, with 23 or -3; data that still waits is dropped.
  virtual void StopRequest(uint64_t request_id) = 0;
  // Hears of each attempt of the stack that is selected now.
  virtual void SetHttpObserver(IHttpQualityObserver* observer) = 0;

  virtual void SetUserID(uint32_t user_id) = 0;
  virtual uint32_t GetUserID() = 0;  // 50
  // In the first group of the command's service.
  virtual int32_t GetServerCount(int32_t command_id) = 0;
  virtual int32_t GetTryCount(int32_t command_id) = 0;
  virtual zenmo_network::ZNatType GetNatType() = 0;
  // 0 to 4; others are ignored.
  virtual void SetNatType(int32_t type) = 0;
  // Asks the servers and waits; 3 after eight seconds without an answer. The stored type
  // at once while the core isn't running.
  virtual zenmo_network::ZNatType DetectNatType() = 0;
  // 0 before the start, 1 direct, 2 SOCKS5, 4 HTTP proxy, 5 the system's proxy.
  virtual int32_t GetConnectType() = 0;
  // Begins a new count. A command with a completion that ends unanswered adds only its call.
  virtual void GetCallStatistics(zenmo_network::CallStatistics* out) = 0;
  virtual void SetClientVersion(int32_t version) = 0;
  virtual int32_t GetClientVersion() = 0;

  // From the adapters, at every start and when it changes.
  virtual uint32_t GetLocalIP() = 0;  // 60
  virtual int32_t GetLocalPort() = 0;
  // As servers and peers see this client.
  virtual uint32_t GetPeerIP() = 0;
  virtual int32_t GetPeerPort() = 0;
  // As the UPnP helper mapped them; 0 without one.
  virtual int32_t GetUdpUPnPPort() = 0;
  virtual int32_t GetTcpUPnPPort() = 0;
  // Zeros before the start, and on a machine that has none.
  virtual bool GetMacAddress(uint8_t out[6]) = 0;
  // In seconds, 0 until the servers told it.
  virtual uint32_t GetServerTime() = 0;
  // Only on the started core does it start the relay client, which registers with a
  // relay when GetNatType is 3 or 4 then, and relays for others while it is below 2.
  virtual void SetUserInfo(const zenmo_network::UserInfo& info) = 0;
  virtual int32_t GetUserNatType() = 0;

  // Sums of bytes: of lower-case text in code page 936 without blanks and "-",
  // and of plain data.
  virtual int32_t StringChecksum(const std::wstring& text) = 0;  // 70
  virtual int32_t ByteChecksum(const void* data, int32_t count) = 0;
  // For the whole process: commands 96 and 100 aren't sent by UDP.
  virtual int32_t SetTransmissionOverride(int32_t value) = 0;
  // Begins a new count. Writes nothing unless the core is started.
  virtual void TakeIpRequestStats(zenmo_network::IpRequestStats* out) = 0;
  // Those of the own client that are still connecting.
  virtual int32_t GetHttpSocketCount() = 0;
  // The first 65,536 sends and arrivals are recorded, from the creation on. Writing them to
  // network_log/net_connectivity.dat switches that off; without records there is no file.
  virtual void SetCheckConnectivity(bool check) = 0;
  virtual void WriteConnectivityFile() = 0;
  virtual void MarkStartTime() = 0;
  // The mark, or the arrival of the latest message when that came later.
  virtual base::TimeTicks GetStartTime() = 0;
  virtual bool IsStartTimeMarked() = 0;

  // JSON arrays with a line feed behind: {"connectType","ip","port"} of the last 1,000 tries
  // of command 1 that got no answer, and {"ip","port"} of a command's servers.
  virtual std::string GetUnansweredServers() = 0;  // 80
  virtual std::string GetServerInfos(int32_t filter_id, int32_t command_id) = 0;
  // Where the URL request stack remembers to leave the User-Agent out.
  virtual void SetRegistryStore(IRegistryStore* store) = 0;
  // The servers that know who holds a file: the list that the filter id picks, its index, and
  // the time for the first attempt. Without servers only the list is written. False for a null.
  virtual bool GetSeafileServers(int32_t command_id, uint32_t filter_id, uint32_t* index,
                                 std::vector<zenmo_network::ServerEntry>* servers,
                                 int32_t* first_timeout_ms) = 0;
  // Where a URL's host can be reached, in the order to try, and how many seconds
  // the answer holds. One port is 0, that of the other scheme.
  virtual bool ResolveUrlHost(const std::string& host, uint16_t http_port, uint16_t https_port,
                              std::vector<zenmo_network::ServerEntry>* servers,
                              int32_t* update_interval) = 0;
  // How a datagram of the command travels.
  virtual int32_t GetTransmissionType(int32_t command_id, int32_t length) = 0;
  virtual int32_t GetCommandClass(int32_t command_id) = 0;
  // The observer hears the result, within 8 s for each of at most two steps. It takes a
  // SetUserInfo on the started core: replies arrive through the relay client, and are
  // compared with the public port given there. Without it the result is NT_UNKNOWN. A new
  // check replaces the one under way; GetNatType doesn't change.
  virtual void StartNatCheck(uint32_t server_ip, uint16_t server_port,
                             INatCheckObserver* observer) = 0;  // 87

 protected:
  ~INetwork() = default;
};
