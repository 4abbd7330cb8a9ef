// The host's end of a channel to the transfer service, for code that waits for its
// messages.
//
//   auto session = ConnectToService(base::TimeDelta::FromSeconds(10));
//   session->Send(IPC::kCommunicationControl, R"({"type":1,"ipcSendId":"1"})");
//   while (auto message = session->Next(limit)) ...
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "peerhost/include/channel_win.h"
#include "peerhost/include/message_types.h"
#include "peerhost/include/transport_down_detail.h"
#include "platform/base/thread.h"

namespace transfer {

// From any thread.
class HostChannel : public IPC::Listener {
 public:
  struct Received {
    uint32_t type;
    std::string text;  // JSON, or the name of a channel
    std::string body;
    std::optional<TransportDownDetail> detail = {};  // in place of both
    std::optional<int> json_type = {};               // known once somebody has waited for a "type"
  };

  // Null when nobody serves the name.
  static std::unique_ptr<HostChannel> Connect(const std::string& name);
  ~HostChannel();

  void Send(IPC::MessageType type, const std::string& text = {}, const std::string& body = {});

  // In the order of arrival. None when nothing comes within the limit, or any more.
  std::optional<Received> Next(base::TimeDelta limit);
  // The first one of that kind and "type". The others stay, in their order.
  std::optional<Received> Next(MessageId id, base::TimeDelta limit);
  std::optional<TransportDownDetail> NextDetail(base::TimeDelta limit);
  // The first one that is none of the three reports of counters, which come at any time.
  std::optional<Received> NextButCounters(base::TimeDelta limit);
  bool is_closed();

 private:
  HostChannel() = default;

  std::optional<Received> Take(const std::function<bool(Received&)>& is_wanted,
                               base::TimeDelta limit);

  void OnMessageReceived(const IPC::Message& message) override;
  void OnChannelError() override;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Received> received_;
  bool closed_ = false;

  std::optional<IPC::ChannelWin> channel_;  // on the thread
  base::Thread thread_{"host"};
};

// Finds the running service and opens a session with it. Null when none answers within
// the limit.
std::unique_ptr<HostChannel> ConnectToService(base::TimeDelta limit);

}  // namespace transfer
