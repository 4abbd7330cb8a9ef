#include "platform/net/url_request_context.h"

#include "platform/base/message_loop.h"

namespace net {

using base::MessageLoop;

namespace {

// libcurl turns from a silent address of a name to the next one only when it is called at the
// right time, and asks for no timer.
constexpr base::TimeDelta kConnectingInterval = base::TimeDelta::FromMilliseconds(500);

}  // namespace

URLRequestContext::URLRequestContext() {
  curl_multi_setopt(multi_.get(), CURLMOPT_SOCKETFUNCTION, &WatchSocket);
  curl_multi_setopt(multi_.get(), CURLMOPT_SOCKETDATA, this);
  curl_multi_setopt(multi_.get(), CURLMOPT_TIMERFUNCTION, &SetTimeout);
  curl_multi_setopt(multi_.get(), CURLMOPT_TIMERDATA, this);
}

std::unique_ptr<URLRequest> URLRequestContext::CreateRequest(const GURL& url,
                                                             URLRequest::Delegate* delegate) {
  return std::unique_ptr<URLRequest>(new URLRequest(url, delegate, multi_.get()));
}

int URLRequestContext::WatchSocket(CURL*, curl_socket_t socket, int what, void* context, void*) {
  if (what == CURL_POLL_REMOVE || what == CURL_POLL_NONE) {
    MessageLoop::current()->StopWatching(socket);
    return 0;
  }
  const int modes = (what & CURL_POLL_IN ? MessageLoop::WATCH_READ : 0) |
                    (what & CURL_POLL_OUT ? MessageLoop::WATCH_WRITE : 0);
  auto* const self = static_cast<URLRequestContext*>(context);
  MessageLoop::current()->WatchFileDescriptor(socket, modes, [self, socket](int ready) {
    self->Drive(socket, (ready & MessageLoop::WATCH_READ ? CURL_CSELECT_IN : 0) |
                            (ready & MessageLoop::WATCH_WRITE ? CURL_CSELECT_OUT : 0));
  });
  return 0;
}

int URLRequestContext::SetTimeout(CURLM*, long milliseconds, void* context) {
  auto* const self = static_cast<URLRequestContext*>(context);
  if (milliseconds < 0) {
    self->timer_.Stop();
  } else {
    self->timer_.StartOnce(FROM_HERE, base::TimeDelta::FromMilliseconds(milliseconds),
                           [self] { self->Drive(CURL_SOCKET_TIMEOUT, 0); });
  }
  return 0;
}

void URLRequestContext::Drive(curl_socket_t socket, int events) {
  int transfers_left = 0;
  curl_multi_socket_action(multi_.get(), socket, events, &transfers_left);
  OnDriven(transfers_left);
}

void URLRequestContext::DriveAll() {
  int transfers_left = 0;
  CURL_IGNORE_DEPRECATION(curl_multi_socket_all(multi_.get(), &transfers_left);)
  OnDriven(transfers_left);
}

void URLRequestContext::OnDriven(int transfers_left) {
  if (transfers_left == 0) {
    connecting_timer_.Stop();
  } else if (!connecting_timer_.IsRunning()) {
    connecting_timer_.Start(FROM_HERE, kConnectingInterval, [this] { DriveAll(); });
  }
  int count = 0;
  while (const CURLMsg* message = curl_multi_info_read(multi_.get(), &count)) {
    if (message->msg != CURLMSG_DONE) continue;
    void* request = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &request);
    static_cast<URLRequest*>(request)->OnTransferEnded(message->data.result);
  }
}

}  // namespace net
