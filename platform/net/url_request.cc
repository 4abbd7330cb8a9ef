#include "platform/net/url_request.h"

#include <algorithm>
#include <cstring>

namespace net {
namespace {

// libcurl gives the first address of a name half of it.
constexpr long kConnectSeconds = 6;
// The transfer pauses until this much has been read.
constexpr size_t kMostReceived = 1 << 20;
// Then reads become pending, so that a slow reader lets the loop's other work run.
constexpr base::TimeDelta kLongestTurn = base::TimeDelta::FromMilliseconds(5);

Error ToError(CURLcode result) {
  switch (result) {
    case CURLE_OK: return OK;
    case CURLE_OPERATION_TIMEDOUT: return ERR_TIMED_OUT;
    case CURLE_COULDNT_RESOLVE_HOST: return ERR_NAME_NOT_RESOLVED;
    default: return ERR_FAILED;
  }
}

bool HasHeader(const curl::Easy& easy, const char* name) {
  curl_header* header = nullptr;
  return curl_easy_header(easy.get(), name, 0, CURLH_HEADER, -1, &header) == CURLHE_OK;
}

}  // namespace

void URLRequest::Start() {
  response_.request_time = base::Time::Now();
  delegate_->OnBeforeNetworkStart(this);
  if (!OpenTransfer()) CancelWithError(ERR_FAILED);
}

bool URLRequest::OpenTransfer() {
  easy_ = curl::NewEasy();
  CURL* const handle = easy_.get();
  if (!handle || !curl::SetProxy(easy_, proxy_)) return false;

  GURL url = url_;
  const GURL named("https://" + headers_.GetHeader("Host"));
  if (url.SchemeIs("https") && url.HostIsIPAddress() && named.is_valid()) {
    url = url_.WithHost(named.host());
    curl::ConnectTo(easy_, url.host(), url_.host(), &connect_to_);
  }
  curl_easy_setopt(handle, CURLOPT_URL, url.spec().c_str());
  curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, kConnectSeconds);

  for (const auto& [name, value] : headers_.headers()) header_lines_.AppendHeader(name, value);
  for (const char* own : {"Accept:", "Accept-Encoding:", "Content-Type:", "Expect:"}) {
    header_lines_.Append(own);  // switches libcurl's off
  }
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, header_lines_.get());
  if (upload_) curl::SetPostBody(easy_, *upload_);

  curl::DecodeContent(easy_);
  curl_easy_setopt(handle, CURLOPT_HEADERFUNCTION, &OnHeaderLine);
  curl_easy_setopt(handle, CURLOPT_HEADERDATA, this);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &OnBody);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
  curl_easy_setopt(handle, CURLOPT_PRIVATE, this);
  return curl_multi_add_handle(multi_, handle) == CURLM_OK;
}

void URLRequest::CloseTransfer() {
  if (!easy_) return;
  NoteResponse();
  curl_multi_remove_handle(multi_, easy_.get());
  easy_.reset();
  paused_ = false;
}

void URLRequest::NoteResponse() {
  if (!easy_) return;
  response_.response_code = curl::ResponseCode(easy_);
  response_.content_length = curl::ContentLength(easy_);
  response_.socket_address = curl::PrimaryIp(easy_);
}

int64_t URLRequest::GetUploadProgress() const {
  curl_off_t sent = 0;
  if (easy_) curl_easy_getinfo(easy_.get(), CURLINFO_SIZE_UPLOAD_T, &sent);
  return sent;
}

void URLRequest::CancelWithError(Error error) {
  if (error_ != OK) return;
  error_ = error;
  CloseTransfer();
  NotifySoon();
}

size_t URLRequest::OnHeaderLine(char* line, size_t, size_t size, void* request) {
  auto* const self = static_cast<URLRequest*>(request);
  const std::string_view text(line, size);
  if (!self->has_head_ && (text == "\r\n" || text == "\n")) self->OnHeadEnded();
  return size;
}

void URLRequest::OnHeadEnded() {
  const int code = curl::ResponseCode(easy_);
  if (code < 200) return;
  if (code / 100 == 3 && HasHeader(easy_, "Location")) {
    ++untold_redirects_;
  } else {
    has_head_ = true;
    challenged_ = code == 401 && HasHeader(easy_, "WWW-Authenticate");
  }
  NotifySoon();
}

size_t URLRequest::OnBody(char* bytes, size_t, size_t size, void* request) {
  auto* const self = static_cast<URLRequest*>(request);
  // While it resumes, libcurl hands over what it has kept: another pause would copy the rest.
  if (self->received_.size() >= kMostReceived && !self->resuming_) {
    self->paused_ = true;
    return CURL_WRITEFUNC_PAUSE;
  }
  self->has_head_ = true;  // also that of a redirect which leads nowhere
  self->received_.append(bytes, size);
  self->NotifySoon();
  return size;
}

void URLRequest::OnTransferEnded(CURLcode result) {
  result_ = result;
  CloseTransfer();
  NotifySoon();
}

void URLRequest::NotifySoon() {
  if (!notification_.IsRunning()) notification_.StartOnce(FROM_HERE, {}, [this] { Notify(); });
}

// A call of the delegate is the last thing that it does.
void URLRequest::Notify() {
  turn_ends_ = base::TimeTicks::Now() + kLongestTurn;
  if (phase_ != Phase::kReading) return NotifyOfResponse();
  if (!pending_buffer_ || !CanRead()) return;
  const scoped_refptr<IOBuffer> buffer = std::move(pending_buffer_);
  delegate_->OnReadCompleted(this, TakeReceived(buffer.get(), pending_size_));
}

void URLRequest::NotifyOfResponse() {
  if (error_ == OK) {
    if (phase_ == Phase::kWaitingForCancel) return;
    if (untold_redirects_ > 0) {
      --untold_redirects_;
      NotifySoon();
      return delegate_->OnReceivedRedirect(this);
    }
    if (challenged_ || result_ == CURLE_PEER_FAILED_VERIFICATION) {
      phase_ = Phase::kWaitingForCancel;
      CloseTransfer();
      return challenged_ ? delegate_->OnAuthRequired(this) : delegate_->OnSSLCertificateError(this);
    }
    if (!has_head_ && !result_) return;
    if (!has_head_) error_ = ToError(*result_);
  }
  phase_ = Phase::kReading;
  NoteResponse();
  response_.response_time = base::Time::Now();
  delegate_->OnResponseStarted(this);
}

int URLRequest::Read(IOBuffer* buffer, int size) {
  if (CanRead()) {
    if (error_ != OK || base::TimeTicks::Now() < turn_ends_) return TakeReceived(buffer, size);
    NotifySoon();
  }
  pending_buffer_ = buffer;
  pending_size_ = size;
  return 0;
}

int URLRequest::TakeReceived(IOBuffer* buffer, int size) {
  if (error_ != OK) return 0;
  if (received_.empty()) {
    error_ = ToError(*result_);  // only behind all that arrived
    return 0;
  }
  const size_t count = std::min<size_t>(size, received_.size() - read_);
  std::memcpy(buffer->data(), received_.data() + read_, count);
  read_ += count;
  if (read_ == received_.size()) {
    received_.clear();
    read_ = 0;
    if (paused_) Resume();
  }
  return static_cast<int>(count);
}

void URLRequest::Resume() {
  paused_ = false;
  resuming_ = true;
  const CURLcode result = curl_easy_pause(easy_.get(), CURLPAUSE_CONT);
  resuming_ = false;
  if (result != CURLE_OK) OnTransferEnded(result);
}

}  // namespace net
