#include "nettrans/own_http/http_client.h"

#include <future>

#include "nettrans/common/core_log.h"
#include "nettrans/common/http_url.h"
#include "nettrans/own_http/codec/http_headers.h"

namespace zenmo_network::detail {
namespace {

constexpr base::TimeDelta kCheckInterval = base::TimeDelta::FromMilliseconds(50);
constexpr size_t kMostPeers = 200;
constexpr size_t kMostPeerBytes = 16 << 20;

}  // namespace

HttpClient::HttpClient(ReceiveCallback receive) {
  context_.receive = std::move(receive);
  context_.make_key = [this] { return ++last_key_; };
}

bool HttpClient::Start(const Options& options) {
  Stop();
  std::unique_ptr<TcpListener> main = TcpListener::Open(options.main_port);
  std::unique_ptr<TcpListener> policy = TcpListener::Open(options.policy_port);
  if (!main || !policy || !thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) return false;
  loop_ = thread_.message_loop();
  main_port_ = main->port();
  policy_port_ = policy->port();
  main_listener_ = std::move(main);
  policy_listener_ = std::move(policy);
  context_.policy_request = options.policy_request;
  context_.policy_response = options.policy_response;
  context_.idle_limits = options.idle_limits;

  std::lock_guard hold(mutex_);
  runner_ = thread_.task_runner();
  running_ = true;
  runner_->PostTask(FROM_HERE, [this] {
    for (TcpListener* listener : {main_listener_.get(), policy_listener_.get()}) {
      listener->Start([this](TcpSocket socket) { OnAccept(std::move(socket)); });
    }
  });
  return true;
}

void HttpClient::RequestStop() {
  std::lock_guard hold(mutex_);
  if (std::exchange(running_, false)) runner_->PostTask(FROM_HERE, [this] { CloseAll(); });
}

void HttpClient::Stop() {
  RequestStop();
  thread_.Stop();
}

bool HttpClient::Post(const OutgoingRequest& request) {
  constexpr char kName[] = "zenmo_network::detail::HttpClient::Post";
  CORE_LOG(INFO) << kName << " ipAddr=" << zenmo::SockAddrToString(request.destination.ip)
                 << " port=" << request.destination.port;
  if (!request.uri.empty()) {
    CORE_LOG(INFO) << kName << " requestUri=" << request.uri;
  }
  std::optional<PreparedRequest> prepared = PrepareRequest(request);
  if (!prepared) return false;
  return PostTask([this, prepared = std::make_shared<PreparedRequest>(std::move(*prepared)),
                   key = request.reuse_key] { SendRequest(std::move(*prepared), key); });
}

bool HttpClient::PostUrl(const std::string& url, OutgoingRequest request) {
  CORE_LOG(INFO) << "zenmo_network::detail::HttpClient::PostUrl url=" << WithoutLogin(url);
  const GURL parsed = ParseHttpUrl(url);
  request.uri = parsed.PathForRequest();
  return parsed.SchemeIs("http") && Post(request);
}

bool HttpClient::SendResponse(const RecvPackage& request, const HttpPairs& headers,
                              std::span<const uint8_t> body) {
  const std::optional<std::vector<uint8_t>> framed = BuildAnswerBody(request.protocolVer, body);
  if (!framed) return false;
  HttpResponseHeader header;
  header.SetHeaders(headers);
  header.content_length = std::ssize(*framed);
  header.version = request.httpVersion;
  header.connection = "Keep-Alive";
  std::optional<std::string> bytes = header.Serialize();
  if (!bytes) return false;
  bytes->append(framed->begin(), framed->end());

  const uint64_t key = request.sessionID;
  if (std::lock_guard hold(mutex_); !peer_keys_.contains(key)) return false;
  return PostTask([this, key, bytes = std::move(*bytes)] {
    if (HttpConnection* connection = Find(key)) {
      connection->SendResponse(bytes);
      Settle(key);
    }
  });
}

void HttpClient::WaitForCallbacks() {
  std::unique_lock hold(mutex_);
  const scoped_refptr<base::SequencedTaskRunner> runner = runner_;
  hold.unlock();
  if (!runner || runner->RunsTasksOnCurrentThread()) return;
  // Ready when the task is destroyed, whether it ran or not.
  auto passed = std::make_shared<std::promise<void>>();
  const std::future<void> ready = passed->get_future();
  runner->PostTask(FROM_HERE, [passed = std::move(passed)] {});
  ready.wait();
}

bool HttpClient::PostTask(base::Closure task) {
  std::lock_guard hold(mutex_);
  return running_ && runner_->PostTask(FROM_HERE, task);
}

HttpConnection* HttpClient::Add(TcpSocket socket, HttpConnection::Role role) {
  if (connections_.empty()) {
    check_timer_.Start(FROM_HERE, kCheckInterval, [this] { CheckPeriodically(); });
  }
  auto connection = std::make_unique<HttpConnection>(&context_, std::move(socket), role);
  Entry& entry = connections_[connection->key()];
  entry.connection = std::move(connection);
  return entry.connection.get();
}

HttpConnection* HttpClient::Find(uint64_t key) {
  const auto found = connections_.find(key);
  return found == connections_.end() ? nullptr : found->second.connection.get();
}

void HttpClient::SendRequest(PreparedRequest request, uint64_t reuse_key) {
  if (request.caller.ticket->abandoned) return;
  HttpConnection* connection = Find(reuse_key);
  if (!connection || !connection->CanBeReusedFor(request.target)) {
    connection = Add(TcpSocket::Connect(request.target), HttpConnection::kToServer);
  }
  connection->SendRequest(std::move(request));
  Settle(connection->key());
}

void HttpClient::OnAccept(TcpSocket socket) {
  if (peer_keys_.size() >= kMostPeers) CloseOldestPeer();
  const uint64_t key = Add(std::move(socket), HttpConnection::kFromPeer)->key();
  Settle(key);
  std::lock_guard hold(mutex_);
  peer_keys_.insert(key);
}

void HttpClient::CloseOldestPeer() {
  HttpConnection* oldest = nullptr;
  const auto rank = [](const HttpConnection& peer) {
    return std::pair(peer.owes_answer(), peer.exchange_begun());
  };
  for (const uint64_t key : peer_keys_) {
    HttpConnection* const peer = Find(key);
    if (!oldest || rank(*peer) < rank(*oldest)) oldest = peer;
  }
  oldest->Close();
  Settle(oldest->key());
}

void HttpClient::OnSocketEvent(uint64_t key, int modes) {
  Find(key)->OnReady(modes);
  Settle(key);
}

void HttpClient::CheckPeriodically() {
  size_t peer_bytes = 0;
  for (auto next = connections_.begin(); next != connections_.end();) {
    HttpConnection& connection = *(next++)->second.connection;
    connection.CheckPeriodically();
    if (connection.is_from_peer() && !connection.is_closed()) peer_bytes += connection.held_bytes();
    Settle(connection.key());
  }
  // Each holds a megabyte at most.
  for (; peer_bytes > kMostPeerBytes; peer_bytes -= HttpMessage::kLargestPeerBody) {
    CloseOldestPeer();
  }
}

// Watches the socket for the events that the connection needs, or removes a closed connection.
void HttpClient::Settle(uint64_t key) {
  Entry& entry = connections_.at(key);
  const HttpConnection& connection = *entry.connection;
  const bool connecting = connection.is_connecting() && !connection.is_closed();
  connecting_count_ += connecting - std::exchange(entry.counted_as_connecting, connecting);

  const int events = connection.is_closed() ? 0 : connection.WantedEvents();
  if (events != std::exchange(entry.watched_events, events)) {
    loop_->StopWatching(connection.descriptor());
    if (events != 0) {
      loop_->WatchFileDescriptor(connection.descriptor(), events,
                                 [this, key](int modes) { OnSocketEvent(key, modes); });
    }
  }
  if (!connection.is_closed()) return;
  {
    std::lock_guard hold(mutex_);
    peer_keys_.erase(key);
  }
  connections_.erase(key);
  if (connections_.empty()) check_timer_.Stop();
}

void HttpClient::CloseAll() {
  main_listener_.reset();
  policy_listener_.reset();
  while (!connections_.empty()) {
    HttpConnection& connection = *connections_.begin()->second.connection;
    connection.Close();
    Settle(connection.key());
  }
}

}  // namespace zenmo_network::detail
