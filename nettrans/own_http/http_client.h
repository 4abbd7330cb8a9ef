// The network core's own HTTP/1.x: it sends requests to servers, directly or through
// a proxy, and listens for those of peers. It speaks no TLS.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <set>

#include "nettrans/own_http/http_connection.h"
#include "nettrans/own_http/tcp/tcp_listener.h"
#include "platform/base/thread.h"

namespace zenmo_network::detail {

// One thread serves all sockets. Start and Stop belong to the owner; the rest may come
// from any thread at any time, and is false while the client doesn't run.
//
// Anybody can connect, so peers share 200 connections and 16 MB. Who has taken longest over
// a request gives way.
class HttpClient {
 public:
  // Gets each message, and an invalid one for each request that is lost: on the
  // client's thread, with no lock held.
  using ReceiveCallback = std::function<void(RecvPackage message)>;

  struct Options {
    // Each listener takes the next free port in place of one that it can't have.
    uint16_t main_port = 7000;
    uint16_t policy_port = 843;
    // The socket policy request, which both ports answer by themselves.
    std::string policy_request;
    std::string policy_response;
    HttpIdleLimits idle_limits;
  };

  explicit HttpClient(ReceiveCallback receive);
  ~HttpClient() { Stop(); }

  bool Start(const Options& options);
  // Closes every connection without a notice. Stop also waits for that.
  void RequestStop();
  void Stop();

  // As bound by the last start.
  uint16_t main_port() const { return main_port_; }
  uint16_t policy_port() const { return policy_port_; }
  int32_t connecting_count() const { return connecting_count_; }

  // After true the receive callback gets one package under the caller's serial.
  // PrepareRequest tells what is refused.
  bool Post(const OutgoingRequest& request);
  // With the path of a URL; false for HTTPS.
  bool PostUrl(const std::string& url, OutgoingRequest request);
  // Answers a peer, in the kind of frame that it sent. False for a request without a
  // frame, and when its connection is gone.
  bool SendResponse(const RecvPackage& request, const HttpPairs& headers,
                    std::span<const uint8_t> body);

  // Returns when the callback under way, if any, has.
  void WaitForCallbacks();

 private:
  struct Entry {
    std::unique_ptr<HttpConnection> connection;
    int watched_events = 0;
    bool counted_as_connecting = false;
  };

  bool PostTask(base::Closure task);

  // On the client's thread.
  HttpConnection* Add(TcpSocket socket, HttpConnection::Role role);
  HttpConnection* Find(uint64_t key);
  void SendRequest(PreparedRequest request, uint64_t reuse_key);
  void OnAccept(TcpSocket socket);
  void CloseOldestPeer();
  void OnSocketEvent(uint64_t key, int modes);
  void CheckPeriodically();
  void Settle(uint64_t key);
  void CloseAll();

  base::Thread thread_{"HttpClient"};
  std::atomic<uint16_t> main_port_{0};
  std::atomic<uint16_t> policy_port_{0};
  std::atomic<int32_t> connecting_count_{0};

  std::mutex mutex_;
  scoped_refptr<base::SequencedTaskRunner> runner_;  // of the latest thread
  bool running_ = false;
  std::set<uint64_t> peer_keys_;  // changed on the client's thread

  // The client's thread's, while there is one.
  base::MessageLoop* loop_ = nullptr;
  HttpConnection::Context context_;
  // Far from the serials of commands: INetwork::CancelCommand takes either.
  uint64_t last_key_ = uint64_t{1} << 62;
  std::unique_ptr<TcpListener> main_listener_;
  std::unique_ptr<TcpListener> policy_listener_;
  std::map<uint64_t, Entry> connections_;
  base::Timer check_timer_;
};

}  // namespace zenmo_network::detail
