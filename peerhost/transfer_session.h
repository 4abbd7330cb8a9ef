// Serves one host: takes its JSON messages and sends answers and notices.
//
// Every JSON message carries "ipcSendId", its sender's running number. A message of
// the host that isn't the next one is handled all the same, and the host hears of
// the gap.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>

#include "peerhost/include/channel_win.h"
#include "peerhost/network_core.h"
#include "platform/base/values.h"
#include "platform/base/weak_ptr.h"

namespace transfer {

// Lives on the handler's I/O loop. Only the senders that say so may be called from
// other threads.
class TransferSession final : public base::RefCountedThreadSafe<TransferSession>,
                              public IPC::Listener {
 public:
  // `on_error` is called when the channel has failed. It must not drop the last
  // reference itself.
  TransferSession(const NetworkCore& core, std::function<void(TransferSession*)> on_error);

  // False when the name is taken. Otherwise the host can connect at once.
  bool OpenChannel(const std::string& name);

  // zenmo_network::NetworkStatus, and where the core can be reached. Releases the key
  // manager when the network is ready.
  void SendNetworkStatus(int32_t status);
  void SendP2PReady();

  // From any thread, in the order of the calls. Without a message, or when the
  // session has gone, nothing is sent.
  using OptionalMessage = std::optional<base::DictionaryValue>;
  void SendCommunicationControl(OptionalMessage message);
  void SendTransportControl(OptionalMessage message);
  void SendCloudUploadControl(OptionalMessage message);
  // At once. `received` is when the answer came that this one passes on.
  void SendCommunicate(base::DictionaryValue message, std::string_view body,
                       base::TimeTicks received);

  // The beginning of an answer, or none for a request without a "serialID".
  static OptionalMessage MakeReply(const base::DictionaryValue& request);

  // Numbers of messages, by the host's count and by ours; the counts begin when the
  // host connects.
  int64_t NextReceiveId();
  int64_t NextSendId();
  void SetReceiveId(int64_t value) { receive_id_ = static_cast<int32_t>(value); }
  void SetReceiveCount(int64_t value) { receive_count_ = static_cast<int32_t>(value); }
  void SetSendId(int64_t value) { send_id_ = static_cast<int32_t>(value); }
  void SetSendCount(int64_t value) { send_count_ = static_cast<int32_t>(value); }

 private:
  friend class base::RefCountedThreadSafe<TransferSession>;
  ~TransferSession() = default;

  void OnMessageReceived(const IPC::Message& message) override;
  void OnChannelConnected(int32_t peer_pid) override;
  void OnChannelError() override;

  void HandleRequest(uint32_t kind, const std::string& json);
  void HandleCommunicationControl(int type, const base::DictionaryValue& message);
  void CheckSequence(bool is_greeting, const base::DictionaryValue& message);
  void ReportIpcSendIdMismatch();
  void OnGreeting();
  void StartNetworkCore(const base::DictionaryValue& message);

  void Post(IPC::MessageType type, OptionalMessage message);
  void Send(IPC::MessageType type, const base::DictionaryValue& message);
  IPC::Message Number(IPC::MessageType type, base::DictionaryValue message);

  const NetworkCore core_;
  const std::function<void(TransferSession*)> on_error_;
  const scoped_refptr<base::SequencedTaskRunner> loop_;
  std::optional<IPC::ChannelWin> channel_;

  std::atomic<int32_t> receive_id_{0};
  std::atomic<int32_t> receive_count_{0};
  std::atomic<int32_t> send_id_{0};
  std::atomic<int32_t> send_count_{0};

  base::WeakPtrFactory<TransferSession> weak_factory_{this};
};

}  // namespace transfer
