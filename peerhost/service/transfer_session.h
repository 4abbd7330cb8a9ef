// Serves one host: takes its JSON messages to their topics, and sends what those answer.
//
// Every JSON message carries "ipcSendId", its sender's running number. A message of
// the host that isn't the next one is handled all the same, and the host hears of
// the gap.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "peerhost/commands/session_context.h"
#include "peerhost/include/channel_win.h"

namespace transfer {

struct Topics;

// Made, used and destroyed on the handler's I/O loop.
class TransferSession final : public SessionContext, public IPC::Listener {
 public:
  // `on_error` is called when the channel has failed. It may stop the session, but not
  // destroy it.
  TransferSession(NetworkCore core, ServiceObjects service,
                  std::function<void(TransferSession*)> on_error);
  ~TransferSession();

  // False when the name is taken. Otherwise the host can connect at once.
  bool OpenChannel(const std::string& name);
  // Closes the channel and stops every topic. Once, before the session goes.
  void Stop();

  // Whether a host's hello has arrived.
  bool is_opened() const { return opened_; }
  // Whether its host has left, though the channel may not have failed yet.
  bool HasHostLeft() const { return channel_->HasPeerLeft(); }
  Topics& topics() { return *topics_; }

  void SendCommunicationControl(OptionalMessage message) override;
  void SendTransportControl(OptionalMessage message) override;
  void SendCloudUploadControl(OptionalMessage message) override;
  void SendP2PDownloadTestControl(OptionalMessage message) override;
  void SendTransportDownDetail(const base::MD5Digest& hash, bool found,
                               const zenmo_p2p::TaskState& state) override;
  void SendCommunicate(base::DictionaryValue message, std::string_view body,
                       base::TimeTicks received) override;
  int32_t send_count() const override { return send_count_; }
  int32_t receive_count() const override { return receive_count_; }

  // Numbers of messages, by the host's count and by ours; the counts begin when the
  // host connects.
  int64_t NextReceiveId();
  int64_t NextSendId();
  void SetReceiveId(int64_t value) { receive_id_ = static_cast<int32_t>(value); }
  void SetReceiveCount(int64_t value) { receive_count_ = static_cast<int32_t>(value); }
  void SetSendId(int64_t value) { send_id_ = static_cast<int32_t>(value); }
  void SetSendCount(int64_t value) { send_count_ = static_cast<int32_t>(value); }

 private:
  void OnMessageReceived(const IPC::Message& message) override;
  void OnChannelConnected(int32_t peer_pid) override;
  void OnChannelError() override;

  void HandleRequest(IPC::MessageType kind, const std::string& json, const std::string& body);
  void CheckSequence(MessageId id, const Request& request);
  void ReportIpcSendIdMismatch();

  void Send(IPC::MessageType kind, OptionalMessage message);
  IPC::Message Number(IPC::MessageType kind, base::DictionaryValue message);

  const std::function<void(TransferSession*)> on_error_;
  std::optional<IPC::ChannelWin> channel_;
  bool opened_ = false;

  std::atomic<int32_t> receive_id_{0};
  std::atomic<int32_t> receive_count_{0};
  std::atomic<int32_t> send_id_{0};
  std::atomic<int32_t> send_count_{0};

  const std::unique_ptr<Topics> topics_;
};

}  // namespace transfer
