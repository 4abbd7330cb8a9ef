// Where hosts find the service: its published process id, and the channel named
// after it, on which a host asks for a session.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "peerhost/include/channel_win.h"
#include "peerhost/include/share_data.h"
#include "platform/base/timer.h"

namespace transfer {

// Lives on the handler's I/O loop.
class TransferListener final : public IPC::Listener {
 public:
  // `create_session` opens the channel of that name. When it can't, the host gets no
  // answer.
  explicit TransferListener(std::function<bool(const std::string& channel)> create_session);

  // Waits for the next host, and lets one go that is still connected. Not from the
  // channel's own callbacks.
  void Open();

 private:
  void Publish();
  void OnMessageReceived(const IPC::Message& message) override;
  void OnChannelError() override;
  void OnConnect();

  const std::function<bool(const std::string&)> create_session_;
  ShareData share_data_;
  base::Timer publish_again_;
  std::optional<IPC::ChannelWin> channel_;
  base::Timer reopen_;
  int sessions_ = 0;
};

}  // namespace transfer
