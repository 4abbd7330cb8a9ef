// All that a topic sees of its session.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <tuple>
#include <type_traits>

#include "peerhost/commands/request.h"
#include "peerhost/commands/request_pairs.h"
#include "peerhost/core/network_core.h"
#include "peerhost/include/message_types.h"
#include "platform/base/task_runner.h"

namespace p2p_test {
class P2PDownloadHub;
}

namespace transfer {

// The user who has logged in to a host.
struct NetLoginUserInfo {
  uint32_t user_id = 0;
  uint16_t client_tag = 7250;
};

// What the service has beside the core, and shares with every session. Each may be empty.
struct ServiceObjects {
  // The figures of the bandwidth tests, -1 while one has no result.
  std::function<int32_t()> upload_bandwidth = {};
  std::function<int32_t()> download_bandwidth = {};
  std::weak_ptr<p2p_test::P2PDownloadHub> p2p_test_hub = {};
  // Only where the core has a P2P object.
  std::function<void(bool)> set_low_mode = {};
  // The core tells of its tasks while a session holds what this returns.
  std::function<std::shared_ptr<void>()> subscribe_to_tasks = {};
  std::function<void(const NetLoginUserInfo&)> on_login = {};
};

using OptionalMessage = std::optional<base::DictionaryValue>;

// The beginning of a message: its "type".
base::DictionaryValue NewMessage(MessageId id);
// The beginning of an answer, or none for a request without a "serialID".
OptionalMessage MakeReply(const Request& request);

// Belongs to the thread "listener". Other threads get there through ToListener.
class SessionContext {
 public:
  SessionContext(const SessionContext&) = delete;
  SessionContext& operator=(const SessionContext&) = delete;

  const NetworkCore& core() const { return core_; }
  const ServiceObjects& service() const { return service_; }
  RequestPairs& request_pairs() { return request_pairs_; }

  // What the core is to tell of HTTP requests, once a host starts it.
  IHttpQualityObserver* http_observer() const { return http_observer_.get(); }
  void set_http_observer(scoped_refptr<IHttpQualityObserver> observer) {
    http_observer_ = std::move(observer);
  }

  // Messages get their "ipcSendId" and leave in the order of the calls. Without a message,
  // or once the channel has closed, nothing is sent.
  virtual void SendCommunicationControl(OptionalMessage message) = 0;
  virtual void SendTransportControl(OptionalMessage message) = 0;
  virtual void SendCloudUploadControl(OptionalMessage message) = 0;
  virtual void SendP2PDownloadTestControl(OptionalMessage message) = 0;
  virtual void SendTransportDownDetail(const base::MD5Digest& hash, bool found,
                                       const zenmo_p2p::TaskState& state) = 0;
  // `received` is when the answer came that this one passes on.
  virtual void SendCommunicate(base::DictionaryValue message, std::string_view body,
                               base::TimeTicks received) = 0;

  // The numbered messages since the host's hello.
  virtual int32_t send_count() const = 0;
  virtual int32_t receive_count() const = 0;

  // A callback that any thread may call, keep and destroy, also after the session has gone.
  // It copies its arguments and posts them, even on "listener" itself. `function` runs there
  // unless the session has stopped by then, so it may hold a plain pointer to its topic.
  //
  //   network().SetHttpResultCallback(session().ToListener(base::Bind(&Topic::OnCounts, this)));
  template <class Function>
  auto ToListener(Function function) const {
    return [loop = loop_, stopped = stopped_, function]<class... Args>(Args... args) {
      static_assert((... && !std::is_pointer_v<Args>), "copy what it points to");
      // Shared, since a task is copied on its way.
      auto held = std::make_shared<std::tuple<Args...>>(std::move(args)...);
      loop->PostTask(FROM_HERE, [stopped, function, held] {
        if (!*stopped) std::apply(function, std::move(*held));
      });
    };
  }

 protected:
  SessionContext(NetworkCore core, ServiceObjects service);
  ~SessionContext() { DropCallbacks(); }

  // Those of ToListener, for good.
  void DropCallbacks() { *stopped_ = true; }

 private:
  const NetworkCore core_;
  const ServiceObjects service_;
  RequestPairs request_pairs_;
  scoped_refptr<IHttpQualityObserver> http_observer_;
  const scoped_refptr<base::SequencedTaskRunner> loop_;
  const std::shared_ptr<bool> stopped_ = std::make_shared<bool>(false);
};

}  // namespace transfer
