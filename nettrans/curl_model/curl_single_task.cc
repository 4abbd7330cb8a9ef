#include "nettrans/curl_model/curl_single_task.h"

#include <algorithm>

#include "nettrans/common/attempt_outcome.h"
#include "nettrans/common/bytes_of.h"
#include "nettrans/common/core_log.h"
#include "nettrans/common/raw_deflate_writer.h"
#include "nettrans/own_http/codec/body_frame.h"
#include "platform/net/gurl.h"

namespace zenmo_network::detail {
namespace {

using Quality = NetQualityStatData;

// To connect, and to stay below one byte a second.
constexpr long kTimeoutSeconds = 6;
// Of one read from the socket.
constexpr long kStreamBufferSize = 256 << 10;

// Empty for anything but a sound scrambled frame.
std::vector<uint8_t> Unscramble(std::span<const uint8_t> body) {
  std::optional<BodyFrame> frame = DecodeBodyFrame(body);
  if (!frame || frame->kind != kScrambledBody) return {};
  return std::move(frame->data);
}

Quality::ResultClass Classify(CURLcode result, int status) {
  const bool answered = nettrans_http::IsSuccessOrRedirect(status);
  switch (result) {
    case CURLE_OK: return answered ? Quality::kSuccess : Quality::kOtherFailure;
    case CURLE_COULDNT_RESOLVE_HOST: return Quality::kNameNotResolved;
    case CURLE_OPERATION_TIMEDOUT:
      return answered ? Quality::kResponseStalled : Quality::kNoResponse;
    default: return Quality::kOtherFailure;
  }
}

}  // namespace

CURL* SingleTaskData::CreateEasy() {
  easy_ = curl::NewEasy();
  if (!easy_) return nullptr;
  SetUrl();
  if (!curl::SetProxy(easy_, request_.proxy)) return nullptr;
  curl_easy_setopt(easy(), CURLOPT_CONNECTTIMEOUT, kTimeoutSeconds);
  curl_easy_setopt(easy(), CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl_easy_setopt(easy(), CURLOPT_LOW_SPEED_TIME, kTimeoutSeconds);
  SetUpReceiving();
  if (!request_.post_body) {
    SetUpGet();
  } else if (!SetUpPost()) {
    return nullptr;
  }
  curl_easy_setopt(easy(), CURLOPT_HTTPHEADER, header_lines_.get());
  start_time_ = base::Time::Now();
  return easy();
}

void SingleTaskData::SetUrl() {
  const uint16_t port = is_https() ? server().httpsPort : server().httpPort;
  const bool default_port = port == 0 || port == 65535 || port == (is_https() ? 443 : 80);
  const auto url_at = [&](const std::string& host) {
    return request_.scheme + "://" + host + (default_port ? "" : ':' + std::to_string(port)) +
           request_.path;
  };
  std::string url = url_at(server().host);
  CORE_LOG(INFO) << "SingleTaskData::CreateEasy"
                 << "requestUrl=" << url;

  const std::string& name = server().headerHost;
  if (!name.empty() && name != server().host) {
    HttpPairs& headers = request_.headers;
    auto header = std::ranges::find(headers, "Host", &HttpPairs::value_type::first);
    if (header == headers.end()) header = headers.emplace(header, "Host", "");
    header->second = name;
    // The certificate is that of the name, not of the address.
    if (is_https() && GURL(url).HostIsIPAddress()) {
      url = url_at(name);
      curl::ConnectTo(easy_, name, server().host, &connect_to_);
    }
  }
  curl_easy_setopt(easy(), CURLOPT_URL, curl::EscapeUrl(url).c_str());
}

void SingleTaskData::SetUpReceiving() {
  const auto set = [this](CURLoption option, auto value, const char* arguments) {
    const CURLcode code = curl_easy_setopt(easy(), option, value);
    if (code == CURLE_OK) return;
    CORE_LOG(INFO) << "curl_easy_setopt(curl, " << arguments << ") failed:" << code;
  };
  set(CURLOPT_WRITEFUNCTION, &OnWrite, "CURLOPT_WRITEFUNCTION, curl_write_callback");
  set(CURLOPT_WRITEDATA, this, "CURLOPT_WRITEDATA, this");
  set(CURLOPT_PRIVATE, this, "CURLOPT_PRIVATE, this");
  set(CURLOPT_FOLLOWLOCATION, 1L, "CURLOPT_FOLLOWLOCATION, 1");
  set(CURLOPT_FORBID_REUSE, 1L, "CURLOPT_FORBID_REUSE, 1");
  if (request_.stream) curl_easy_setopt(easy(), CURLOPT_BUFFERSIZE, kStreamBufferSize);
}

void SingleTaskData::AppendRequestHeaders() {
  for (const auto& [name, value] : request_.headers) header_lines_.Append(name + ": " + value);
}

void SingleTaskData::SetUpGet() {
  AppendRequestHeaders();
  if (request_.body_mode == kCompressedMode && !request_.headers.empty()) {
    header_lines_.Append("Accept-Encoding: gzip,deflate");
    curl::DecodeContent(easy_);
  }
}

bool SingleTaskData::SetUpPost() {
  if (request_.body_mode < kPlainMode || request_.body_mode > kCompressedMode) return false;
  if (request_.headers.empty()) {
    header_lines_.Append("Content-Type: application/x-www-form-urlencoded");
  }
  header_lines_.Append("Expect: ");  // keeps libcurl from sending one
  AppendRequestHeaders();

  const std::string& body = *request_.post_body;
  if (request_.body_mode == kScrambledMode) {
    const std::vector<uint8_t> frame = BuildScrambledFrame(BytesOf(body));
    encoded_body_.assign(frame.begin(), frame.end());
  } else if (request_.body_mode == kCompressedMode && !body.empty()) {
    encoded_body_ = RawDeflateWriter::Compress(body);
    if (!encoded_body_.empty()) header_lines_.Append("Content-Encoding: gzip");
  }
  curl::SetPostBody(easy_, encoded_body_.empty() ? body : encoded_body_);
  return true;
}

size_t SingleTaskData::OnWrite(char* bytes, size_t, size_t size, void* task) {
  return static_cast<SingleTaskData*>(task)->Receive(BytesOf({bytes, size}));
}

// Anything but the size, or a pause, ends the transfer with CURLE_WRITE_ERROR.
size_t SingleTaskData::Receive(std::span<const uint8_t> bytes) {
  if (*request_.stopped) return 0;
  if (curl::ResponseCode(easy_) / 100 != 2) return bytes.size();
  if (request_.stream) {
    paused_ = !request_.stream->Write(bytes, static_cast<int32_t>(curl::ContentLength(easy_)));
    return paused_ ? CURL_WRITEFUNC_PAUSE : bytes.size();
  }
  if (received_.size() + bytes.size() > nettrans_http::kLargestBody) {
    received_ = std::vector<uint8_t>();
    return 0;
  }
  received_.insert(received_.end(), bytes.begin(), bytes.end());
  return bytes.size();
}

CURLcode SingleTaskData::Resume() {
  if (!paused_ || !request_.stream->HasRoom()) return CURLE_OK;
  paused_ = false;
  return curl_easy_pause(easy(), CURLPAUSE_CONT);
}

CurlOutcome SingleTaskData::OnComplete(CURLcode result) {
  const int status = curl::ResponseCode(easy_);
  Quality quality{.host = server().headerHost,
                  .remoteAddress = curl::PrimaryIp(easy_),
                  .startTime = start_time_.ToInternalValue(),
                  .scheme = is_https() ? Quality::kHttps : Quality::kHttp};
  nettrans_http::SetOutcome(Classify(result, status), result, status,
                            base::Time::Now() - start_time_, &quality);
  if (request_.body_mode == kScrambledMode) received_ = Unscramble(received_);
  return {result, status, std::move(received_), std::move(quality)};
}

}  // namespace zenmo_network::detail
