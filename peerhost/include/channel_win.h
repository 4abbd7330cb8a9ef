// One end of a connection between a host and the transfer service.
//
//   IPC::ChannelWin channel("kelo_channel1", IPC::ChannelWin::MODE_CLIENT, listener);
//   channel.Connect();
//   IPC::Message message(IPC::kTransportControl);
//   message.WriteString(json);
//   channel.Send(std::move(message));
//
// Made, used and destroyed on the thread of one I/O loop. Messages leave in the
// order in which they were sent, however long the other side takes.
#pragma once

#include <deque>
#include <optional>
#include <string>

#include "peerhost/include/channel_reader.h"
#include "platform/base/message_loop.h"
#include "platform/win32/named_pipe.h"

namespace IPC {

class ChannelWin {
 public:
  enum Mode {
    MODE_SERVER = 1,  // makes the name and waits for the one client
    MODE_CLIENT = 2,
  };

  // Connect tells whether it has worked.
  ChannelWin(const std::string& name, Mode mode, Listener* listener);
  // To a client that has come to a server of PipeName.
  ChannelWin(base::ScopedFD client, Listener* listener);
  ChannelWin(const ChannelWin&) = delete;
  ChannelWin& operator=(const ChannelWin&) = delete;
  ~ChannelWin() { Close(); }

  // Under which the system knows the channel.
  static std::wstring PipeName(const std::string& name);

  // Once, to begin. False when somebody else serves the name, or nobody does.
  bool Connect();

  // False when the channel is closed or has just failed; the listener hears of a
  // failure later, from the loop.
  bool Send(Message message);

  // Drops what hasn't left yet. The listener isn't told.
  void Close();

  // From the other side's hello, 0 before it.
  int32_t GetPeerPID() const { return peer_pid_; }

  // Whether the other side has closed the channel, also while its last messages are still unread.
  bool HasPeerLeft() const;

 private:
  bool has_pipe() const { return server_ || pipe_.is_valid(); }

  void CreatePipe(const std::string& name, Mode mode);
  void QueueHello();
  void Watch(int modes);
  void OnClientWaiting();
  void OnPipeReady(int modes);
  // False when the channel has failed.
  bool ProcessIncomingMessages();
  bool ProcessOutgoingMessages();
  void OnHello(const Message& hello);
  void Fail();

  Listener* const listener_;
  ChannelReader reader_;
  base::MessageLoopForIO* loop_ = nullptr;  // since Connect
  std::optional<NamedPipeServer> server_;   // keeps the name
  base::ScopedFD pipe_;                     // none while a server waits for its client
  std::deque<Message> output_queue_;
  size_t sent_ = 0;  // bytes of the first one that have left
  bool write_pending_ = false;
  int32_t peer_pid_ = 0;
};

}  // namespace IPC
