// One session in the test's own process, over objects that the test has made. It is how a
// topic is tested: through the real channel and the command table.
//
//   TestSession session({.network = zenmo::Make<MyNetwork>()});
//   session.host().Send(CC::kNatType, R"({"serialID":"5"})");
#pragma once

#include <future>

#include "peerhost/commands/topics.h"
#include "peerhost/service/transfer_session.h"
#include "peerhost/testing/test_host.h"

namespace transfer {

class TestSession {
 public:
  explicit TestSession(NetworkCore core, ServiceObjects service = {}) {
    static int sessions = 0;
    const std::string name = "test_session" + std::to_string(++sessions);
    thread_.StartWithOptions({base::MessageLoop::TYPE_IO});
    Run([&] {
      session_.emplace(std::move(core), std::move(service), [](TransferSession*) {});
      session_->OpenChannel(name);
    });
    host_.emplace(HostChannel::Connect(name));
  }
  ~TestSession() {
    Run([this] {
      session_->Stop();
      session_.reset();
    });
  }

  TestHost& host() { return *host_; }

  // A notice, as the handler gives it.
  template <class One, class... Params, class... Args>
  void Tell(void (One::*notice)(Params...), const Args&... args) {
    Run([&] { (session_->topics().Get<One>().*notice)(args...); });
  }

  // On "listener"; waits for it.
  void Run(const base::Closure& task) {
    const auto done = std::make_shared<std::promise<void>>();
    thread_.task_runner()->PostTask(FROM_HERE, [&task, done] {
      task();
      done->set_value();
    });
    done->get_future().wait();
  }

 private:
  std::optional<TransferSession> session_;
  std::optional<TestHost> host_;
  base::Thread thread_{"listener"};
};

}  // namespace transfer
