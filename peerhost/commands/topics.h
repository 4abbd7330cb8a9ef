// One object of each topic, for one session.
#pragma once

#include <tuple>

#include "peerhost/commands/downloads/local_file_check.h"
#include "peerhost/commands/downloads/p2p_test_control.h"
#include "peerhost/commands/downloads/task_commands.h"
#include "peerhost/commands/downloads/task_details.h"
#include "peerhost/commands/downloads/task_statistics.h"
#include "peerhost/commands/downloads/transfer_config_command.h"
#include "peerhost/commands/engine/engine_queries.h"
#include "peerhost/commands/engine/key_commands.h"
#include "peerhost/commands/engine/statistics_timers.h"
#include "peerhost/commands/network/http_requests.h"
#include "peerhost/commands/network/network_diagnosis.h"
#include "peerhost/commands/network/network_notices.h"
#include "peerhost/commands/network/network_queries.h"
#include "peerhost/commands/network/server_requests.h"
#include "peerhost/commands/routes/route_commands.h"
#include "peerhost/commands/service/crash_test_command.h"
#include "peerhost/commands/service/start_commands.h"
#include "peerhost/commands/uploads/cloud_upload.h"
#include "peerhost/commands/uploads/upload_limits.h"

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
    // These stop in this order: the observer goes, the tasks stop, the counters are cleared.
    TaskDetails,
    TaskCommands,
    CloudUpload,

    CrashTest,
    EngineQueries,
    HttpRequests,
    KeyCommands,
    LocalFileCheck,
    NetworkDiagnosis,
    NetworkNotices,
    NetworkQueries,
    P2PTestControl,
    RouteCommands,
    ServerRequests,
    StartCommands,
    StatisticsTimers,
    TaskStatistics,
    TransferConfigCommand,
    UploadLimits> {
  using TopicSet::TopicSet;
};
// clang-format on

}  // namespace transfer
