/*
 * Moves one connection along whenever its socket is ready, its owner has something to send, or the
 * periodic check comes round. Bytes read go through Receive and Parse into the current message,
 * and DeliverMessage hands on its package and begins the next. Flush sends what is in the output
 * buffer and refills it from the form. The end is only marked in closed_, for the owner to act on,
 * so loops ask StillWanted before they go on. A request's caller is dropped when its package is
 * made, which keeps a later failure from making a second one.
 */
#include "nettrans/own_http/http_connection.h"

#include <errno.h>

#include "platform/base/message_loop.h"

namespace zenmo_network::detail {
namespace {

// For one event, so that one large transfer can't hold up the others.
constexpr int kCallsAtOnce = 16;
// With 16 calls, one Receive takes at most 262,144 bytes.
constexpr size_t kReceiveBlock = 16384;
// A file goes through memory in pieces of this size, however large it is.
constexpr size_t kFormBlock = 32768;

}  // namespace

HttpConnection::HttpConnection(const Context* context, TcpSocket socket, Role role)
    : context_(context),
      role_(role),
      key_(context->make_key()),
      socket_(std::move(socket)),
      connecting_(role == kToServer) {
  NoteActivity();
  // There is no caller yet, so this message has a peer's limit. SendRequest begins another one for
  // the answer.
  BeginMessage();
}

// Can be 0: a peer that has ended its input while its answer is being prepared leaves nothing to
// watch for. SendResponse or the periodic check then moves it on.
int HttpConnection::WantedEvents() const {
  if (connecting_) return base::MessageLoop::WATCH_WRITE;
  // A peer that doesn't take its answers gets no more of them queued.
  const bool reads = !input_ended_ && !(role_ == kFromPeer && HasOutput());
  return (reads ? base::MessageLoop::WATCH_READ : 0) |
         (HasOutput() ? base::MessageLoop::WATCH_WRITE : 0);
}

bool HttpConnection::CanBeReusedFor(zenmo::SocketAddress target) const {
  return role_ == kToServer && !caller_ && socket_.peer() == target;
}

void HttpConnection::SendRequest(PreparedRequest request) {
  caller_ = std::move(request.caller);
  caller_->ticket->key = key_;
  output_.assign(request.bytes.begin(), request.bytes.end());
  output_sent_ = 0;
  output_is_form_ = false;
  form_ = std::move(request.form);
  // Must be set before NoteActivity, which chooses the idle limit by it. Likewise the caller must
  // be in place before BeginMessage, which passes it on and chooses the body limit by it.
  uploading_ = form_ && form_->has_file();
  NoteActivity();
  BeginMessage();
  // While connecting, the loop's write event starts the sending. Without a descriptor no event can
  // come, so the failure is reported right away.
  if (!connecting_ || descriptor() < 0) OnReady(base::MessageLoop::WATCH_WRITE);
}

void HttpConnection::SendResponse(std::string_view bytes) {
  // Cleared before Flush, because OnAllSent does nothing while an answer is owed. The bytes are
  // appended, as a policy answer may still be waiting in front of them.
  owes_answer_ = false;
  output_.insert(output_.end(), bytes.begin(), bytes.end());
  Flush();
}

void HttpConnection::OnReady(int modes) {
  if (!StillWanted()) return;
  // Only a connection to a server begins as connecting, and SendRequest has given it a caller by
  // now, so the caller is used unchecked.
  if (std::exchange(connecting_, false) && !socket_.ConnectSucceeded()) {
    if (auto* receiver = caller_->ListeningReceiver()) receiver->OnConnectFailed();
    return Fail(-ECONNREFUSED);
  }
  if (caller_) caller_->ticket->connected = true;
  if (modes & base::MessageLoop::WATCH_READ) Receive();
  if (HasOutput()) Flush();
}

void HttpConnection::CheckPeriodically() {
  if (!StillWanted()) return;
  // Asked here too, since a stuck socket gives no events and the caller could not cancel
  // otherwise.
  if (form_ && form_->HasMore() && !form_->ReportProgress()) return FailUpload();
  // It may be this thread that was silent, held up by a slow receiver.
  if (idle_.IsExpired() && !connecting_) OnReady(WantedEvents());
  // Counts from the start of the exchange, whatever has arrived since. It covers the wait for the
  // owner's answer too, but not the sending of it.
  if (role_ == kFromPeer && !HasOutput() &&
      base::TimeTicks::Now() - exchange_begun_ > context_->idle_limits.request) {
    closed_ = true;
  }
  if (closed_ || !idle_.IsExpired()) return;
  if (auto* receiver = caller_ ? caller_->ListeningReceiver() : nullptr) receiver->OnTimeout();
  Fail(-ETIMEDOUT);
}

// Another thread may set the ticket's flag at any time. Once seen, it closes the connection for
// good.
bool HttpConnection::StillWanted() {
  if (caller_ && caller_->ticket->abandoned) closed_ = true;
  return !closed_;
}

void HttpConnection::NoteActivity() {
  // The upload limit stays in force after the last byte is sent, so a server has 12 s by default
  // and not 6 to begin its answer to a file.
  idle_.Start(uploading_ ? context_->idle_limits.upload : context_->idle_limits.normal);
}

void HttpConnection::BeginMessage() {
  message_.emplace(caller_ ? HttpMessage::kLargestAnswer : HttpMessage::kLargestPeerBody, caller_);
}

void HttpConnection::Receive() {
  uint8_t buffer[kReceiveBlock];
  for (int i = 0; i < kCallsAtOnce && StillWanted(); ++i) {
    const ssize_t count = socket_.Receive(buffer);
    if (count == -EAGAIN) return;
    if (count <= 0) return OnEndOfInput(static_cast<int32_t>(count));
    Parse({buffer, static_cast<size_t>(count)});
    NoteActivity();
  }
}

void HttpConnection::Parse(std::span<const uint8_t> bytes) {
  // One block may hold the end of a message and the start of the next: DeliverMessage puts a fresh
  // message in place, and the rest goes to that.
  while (!bytes.empty() && StillWanted()) {
    if (message_->Parse(&bytes)) DeliverMessage();
  }
  // Such a request isn't HTTP and never completes as a message, so it is looked for separately.
  // OnReady flushes the answer after Receive.
  if (role_ == kFromPeer && message_->MatchesPolicyRequest(context_->policy_request)) {
    BeginMessage();
    output_.insert(output_.end(), context_->policy_response.begin(),
                   context_->policy_response.end());
    output_.push_back(0);
  }
}

void HttpConnection::OnEndOfInput(int32_t error) {
  // Stops the watch for reading, which would otherwise report the end again and again.
  input_ended_ = true;
  if (error != 0) {
    if (auto* receiver = caller_ ? caller_->ListeningReceiver() : nullptr) {
      receiver->OnReceiveError();
    }
    return Fail(error);
  }
  // Without a caller or a request begun, nobody needs to hear of the end.
  if (caller_ || message_->head().type != kNotHttp) {
    message_->EndOfInput(0);
    DeliverMessage();
  }
  // A peer that has closed only its sending half still listens.
  if (!owes_answer_ && !HasOutput()) closed_ = true;
}

void HttpConnection::DeliverMessage() {
  RecvPackage package = message_->TakeResult();
  const bool is_request = package.httpVerb == kGetRequest || package.httpVerb == kPostRequest;
  if (is_request && (role_ == kToServer || owes_answer_)) {  // out of turn
    package.validPackage = false;
    package.protocolVer = kPlainBody;
    package.buffer.clear();
  }
  // A notice that nothing came has no sender.
  if (package.httpVerb != kNotHttp) package.socket = socket_.peer();
  package.sessionID = key_;
  package.serial = caller_ ? caller_->serial : context_->make_key();

  // Read before closed_ is changed below and the caller, with its ticket, is dropped. An abandoned
  // request gets no package.
  const bool wanted = StillWanted();
  const bool last = message_->head().connection_mode == HttpHead::kClose;
  if (package.validPackage && is_request) {
    owes_answer_ = true;
    close_after_answer_ = last;
  } else if (!package.validPackage || last || HasOutput()) {
    closed_ = true;  // with output left, the server answered before it had all
  }
  caller_.reset();
  form_.reset();
  // The callback comes last, when the connection is ready for its next message.
  BeginMessage();
  if (wanted) context_->receive(std::move(package));
}

bool HttpConnection::HasOutput() const {
  return output_sent_ < output_.size() || (form_ && form_->HasMore());
}

// Needs output left: with the buffer sent, it turns to the form without asking whether there is
// one.
void HttpConnection::Flush() {
  for (int i = 0; i < kCallsAtOnce && StillWanted(); ++i) {
    if (output_sent_ == output_.size() && !RefillFromForm()) return FailUpload();
    const ssize_t count = socket_.Send(std::span(output_).subspan(output_sent_));
    if (count == -EAGAIN) return;
    if (count < 0) {
      // If a whole answer was waiting, it has been delivered and the caller is gone, so Fail adds
      // no package.
      if (caller_) Receive();  // the server may have said why it closed
      return Fail(static_cast<int32_t>(count));
    }
    output_sent_ += count;
    NoteActivity();
    if (output_is_form_ && StillWanted() && !form_->OnSent(count)) return FailUpload();
    if (!HasOutput()) return OnAllSent();
  }
}

// False when the form has more to come but gives no bytes, as when its file has shrunk.
bool HttpConnection::RefillFromForm() {
  output_.resize(kFormBlock);
  output_.resize(form_->Read(output_));
  output_sent_ = 0;
  output_is_form_ = true;
  return !output_.empty();
}

void HttpConnection::OnAllSent() {
  output_.clear();
  output_sent_ = 0;
  if (role_ == kToServer || owes_answer_) return;
  // The next request of this peer gets the full time again.
  exchange_begun_ = base::TimeTicks::Now();
  // The peer can read the answer to its end. The connection then closes when the peer does, or
  // when a limit runs out.
  if (close_after_answer_) socket_.ShutdownSend();
  if (input_ended_) closed_ = true;
}

// A waiting caller gets an invalid package. A peer's connection is closed without one.
void HttpConnection::Fail(int32_t error) {
  if (StillWanted() && caller_) {
    message_->EndOfInput(error);
    DeliverMessage();
  }
  closed_ = true;
}

void HttpConnection::FailUpload() {
  // Set before the package goes out, so whoever receives it finds the flag in place.
  caller_->ticket->upload_failed = true;
  Fail(-ECANCELED);
}

}  // namespace zenmo_network::detail
