#include "peerhost/include/channel_reader.h"

#include "platform/base/logging.h"

namespace IPC {
namespace {

constexpr size_t kMaximumHeld = 128 << 20;

}  // namespace

bool ChannelReader::DispatchInputData(std::string_view data) {
  const bool unfinished = !overflow_.empty();
  if (unfinished) {
    if (overflow_.size() + data.size() > kMaximumHeld) {
      std::string().swap(overflow_);
      LOG(ERROR) << "IPC message is too big";
      return false;
    }
    overflow_ += data;
    data = overflow_;
  }
  while (const size_t length = Message::CompleteLength(data)) {
    Dispatch(Message(data.substr(0, length)));
    if (stopped_) return false;
    data.remove_prefix(length);
  }
  // A message that goes on growing stays where it is. Swapping frees a long one.
  if (!unfinished || data.size() < overflow_.size()) std::string(data).swap(overflow_);
  return true;
}

void ChannelReader::Dispatch(const Message& message) {
  if (message.is_internal()) {
    handle_internal_(message);
    return;
  }
  listener_->OnMessageReceived(message);
  if (message.dispatch_error()) listener_->OnBadMessageReceived(message);
}

}  // namespace IPC
