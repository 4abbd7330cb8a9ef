// One object of each topic, for one session.
#pragma once

#include <tuple>

#include "peerhost/commands/engine/engine_queries.h"
#include "peerhost/commands/engine/key_commands.h"
#include "peerhost/commands/network/http_requests.h"
#include "peerhost/commands/network/network_notices.h"
#include "peerhost/commands/network/network_queries.h"
#include "peerhost/commands/network/server_requests.h"
#include "peerhost/commands/service/crash_test_command.h"
#include "peerhost/commands/service/start_commands.h"

namespace transfer {

template <class... Each>
class TopicSet {
 public:
  explicit TopicSet(SessionContext* session) : topics_(Repeat<Each>(session)...) {}

  template <class One>
  One& Get() {
    return std::get<One>(topics_);
  }

  // In the order of the list.
  void Init() { (Get<Each>().Init(), ...); }
  void Stop() { (Get<Each>().Stop(), ...); }

 private:
  template <class>
  static SessionContext* Repeat(SessionContext* session) {
    return session;
  }

  std::tuple<Each...> topics_;
};

// clang-format off
struct Topics : TopicSet<
    CrashTest,
    EngineQueries,
    HttpRequests,
    KeyCommands,
    NetworkNotices,
    NetworkQueries,
    ServerRequests,
    StartCommands> {
  using TopicSet::TopicSet;
};
// clang-format on

}  // namespace transfer
