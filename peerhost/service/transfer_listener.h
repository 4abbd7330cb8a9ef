// Where hosts find the service: its published process id, and the channel named
// after it, on which a host asks for a session.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "peerhost/include/channel_win.h"
#include "peerhost/include/share_data.h"
#include "platform/base/timer.h"

namespace transfer {

// Lives on the handler's I/O loop. Any number of hosts may be on the channel. It is closed only
// when this goes, since a host may take that for the service's end.
class TransferListener {
 public:
  // `create_session` opens the channel of that name. When it can't, the host gets no
  // answer.
  explicit TransferListener(std::function<bool(const std::string& channel)> create_session);
  ~TransferListener();

 private:
  class Host;

  void Publish();
  void Open();
  void OpenAgain();
  void Close();
  void OnHostWaiting();
  void OnHostLeft(Host* host);
  // The name of a new session's channel.
  std::optional<std::string> CreateSession();

  const std::function<bool(const std::string&)> create_session_;
  ShareData share_data_;
  base::Timer publish_again_;
  std::optional<NamedPipeServer> pipe_;
  base::Timer open_again_;
  std::vector<std::unique_ptr<Host>> hosts_;
  int sessions_ = 0;
};

}  // namespace transfer
