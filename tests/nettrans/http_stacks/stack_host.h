// A program that fetches URLs through one of the two HTTP stacks, and keeps what it hears.
#pragma once

#include <gmock/gmock.h>

#include <condition_variable>
#include <list>
#include <mutex>
#include <ostream>

#include "common/unknown.h"
#include "tests/nettrans/network_host.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/scripted_server.h"

namespace nettrans_testing {

using zenmo::NetworkError;
using zenmo_network::HttpPairs;
using zenmo_network::NetQualityStatData;

// What other threads have told, in order.
template <class T>
class Told {
 public:
  void Add(T item) {
    std::lock_guard hold(mutex_);
    items_.push_back(std::move(item));
    changed_.notify_all();
  }
  // All, once there are so many. Throws after three minutes.
  std::vector<T> WaitFor(size_t count) {
    std::unique_lock hold(mutex_);
    if (!changed_.wait_for(hold, std::chrono::minutes(3), [&] { return items_.size() >= count; })) {
      throw std::runtime_error("nothing was told");
    }
    return items_;
  }
  std::vector<T> All() { return WaitFor(0); }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<T> items_;
};

struct Answer {
  int result = 0;
  int status = 0;
  std::string body = {};

  bool operator==(const Answer&) const = default;
  friend std::ostream& operator<<(std::ostream& out, const Answer& answer) {
    return out << answer.result << ", " << answer.status << ", " << answer.body.size()
               << " bytes: " << answer.body.substr(0, 60);
  }
};

// What a stream notify has heard. It outlives the network object.
struct Download {
  // With a count of 0, as the transfer service hands it over.
  zenmo_network::HttpStreamNotify* NewNotify();
  // Once: the end, with all bytes before it.
  Answer WaitForEnd();

  std::function<void(uint64_t request_id, size_t size)> on_data;
  Told<uint64_t> id;  // with the first data
  Told<Answer> ends;  // without their bytes
  Told<bool> freed;
  // To be read after the end.
  std::string bytes;
  int32_t total_length = 0;
};

enum class Stack { kPool, kUrlRequests };

// Lists that give the host localhost these addresses, in order and before itself.
ServiceLists LocalhostAt(const std::vector<std::string>& addresses, uint16_t http_port,
                         uint16_t https_port = 0);
std::string LocalhostUrl(uint16_t port, const std::string& path = "/",
                         const std::string& scheme = "http");

// A started network object with an observer. Requests wait for their answer.
class StackHost {
 public:
  explicit StackHost(Stack stack, const ServiceLists& lists = {});

  INetwork* operator->() const { return host_->network.get(); }
  void Start() { host_->Start(); }
  // Stops, and drops the last reference.
  void Release() { host_.reset(); }

  Answer Get(const std::string& url, const HttpPairs& headers = {}, int body_mode = 0);
  Answer Post(const std::string& url, const std::string& body, const HttpPairs& headers = {},
              int body_mode = 0);
  Answer PostForm(const std::string& url, const HttpPairs& fields);
  void Stream(const std::string& url, Download* download, const HttpPairs& headers = {},
              int body_mode = 0);
  // Adds to `answers`.
  zenmo_network::HttpCompletion Completion();

  // The class of each attempt so far, with its detail: "7(0)(500)".
  std::vector<std::string> Attempts();

  Told<Answer> answers;
  Told<NetQualityStatData> qualities;

 private:
  Answer Await(const std::function<NetworkError()>& request);

  std::unique_ptr<NetworkHost> host_;
};

// For tests that hold for both stacks.
class BothStacks : public testing::TestWithParam<Stack> {
 protected:
  // What is expected of the stack under test.
  template <class T>
  T PoolOr(T pool, T url_requests) const {
    return GetParam() == Stack::kPool ? pool : url_requests;
  }
};

// A server for many open requests. It needs no thread for each, which a busy machine
// might not start before the requests time out.
class HoldingServer {
 public:
  uint16_t port() const { return port_.number(); }
  std::string Url() const { return "http://127.0.0.1:" + std::to_string(port()); }

  // Waits for the next request. Its connection stays open.
  test::TcpConnection& TakeRequest();
  bool HasNewConnection() const;

 private:
  const test::ReservedPort port_;
  const base::ScopedFD listener_ = test::TcpConnection::Listen(port());
  std::list<test::TcpConnection> held_;
};

// The value of an environment variable for the time of a test.
class ScopedVariable {
 public:
  ScopedVariable(const char* name, const std::string& value) : name_(name) {
    setenv(name, value.c_str(), 1);
  }
  ~ScopedVariable() { unsetenv(name_); }

 private:
  const char* const name_;
};

// Bytes in which every shift and swap shows.
std::string Counted(size_t size);

}  // namespace nettrans_testing
