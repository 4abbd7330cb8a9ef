// Cuts the bytes that arrive on a channel into messages.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "peerhost/include/listener.h"

namespace IPC {

class ChannelReader {
 public:
  // Messages for the channel itself go to `handle_internal`, all others to the
  // listener.
  ChannelReader(Listener* listener, std::function<void(const Message&)> handle_internal)
      : listener_(listener), handle_internal_(std::move(handle_internal)) {}

  // Takes the next bytes of the stream and hands over every message that they
  // complete. False when the channel can't go on: too much of an unfinished
  // message is held, or Stop was called.
  bool DispatchInputData(std::string_view data);

  // Nothing more is handed over, not even what is at hand.
  void Stop() { stopped_ = true; }

 private:
  void Dispatch(const Message& message);

  Listener* const listener_;
  const std::function<void(const Message&)> handle_internal_;
  std::string overflow_;  // the beginning of an unfinished message
  bool stopped_ = false;
};

}  // namespace IPC
