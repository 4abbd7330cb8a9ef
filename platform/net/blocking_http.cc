/*
 * Runs one libcurl transfer to its end on the calling thread. The callbacks share a Transfer on
 * the stack of FetchBlocking: arriving headers, body pieces and sent bytes renew its
 * last_progress, and OnProgress gives up once that is too old. OnBody also notes when the reader
 * stops, which EndOf needs to tell that from an error.
 */
#include "platform/net/blocking_http.h"

#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "platform/base/time.h"
#include "platform/net/curl.h"

namespace net {
namespace {

constexpr int kDefaultTimeoutMs = 30'000;

// Text that is no number, zero and negative values all fall back to 30 seconds.
base::TimeDelta Timeout() {
  int ms = 0;
  const bool is_set = base::StringToInt(base::GetSetting("INTERNET_TIMEOUT_MS", ""), &ms) && ms > 0;
  return base::TimeDelta::FromMilliseconds(is_set ? ms : kDefaultTimeoutMs);
}

// libcurl reports an unknown length as -1, which becomes an empty optional; 0 stays a known
// length.
ResponseHead HeadOf(const curl::Easy& easy) {
  const int64_t length = curl::ContentLength(easy);
  return {curl::ResponseCode(easy), length < 0 ? std::nullopt : std::optional(length)};
}

// What libcurl's callbacks share.
struct Transfer {
  const curl::Easy& easy;
  const BodyReader& reader;
  const base::TimeDelta timeout = Timeout();
  base::TimeTicks last_progress = base::TimeTicks::Now();
  curl_off_t sent = 0;
  bool stopped = false;
};

size_t OnHeader(char*, size_t, size_t size, Transfer* transfer) {
  transfer->last_progress = base::TimeTicks::Now();
  return size;
}

size_t OnBody(char* bytes, size_t, size_t size, Transfer* transfer) {
  // libcurl may call with no bytes for an empty body. That must not count as a stop when there is
  // no reader.
  if (size == 0) return 0;
  transfer->stopped = !transfer->reader || !transfer->reader(HeadOf(transfer->easy), {bytes, size});
  // Taken after the reader returns, so the time it spends isn't held against the server.
  transfer->last_progress = base::TimeTicks::Now();
  return transfer->stopped ? 0 : size;
}

// At least once a second. Anything but 0 gives up.
int OnProgress(Transfer* transfer, curl_off_t, curl_off_t, curl_off_t, curl_off_t sent) {
  const base::TimeTicks now = base::TimeTicks::Now();
  // Compares for any change, as the count can also fall when a new request starts.
  if (sent != transfer->sent) transfer->last_progress = now;
  transfer->sent = sent;
  return now - transfer->last_progress > transfer->timeout;
}

BlockingResult::End EndOf(CURLcode code, const Transfer& transfer) {
  // Comes first, since a stop by OnBody reaches here as a write error.
  if (transfer.stopped) return BlockingResult::kStopped;
  if (code == CURLE_OK) return BlockingResult::kComplete;
  return code == CURLE_PARTIAL_FILE ? BlockingResult::kCutShort : BlockingResult::kFailed;
}

}  // namespace

BlockingResult FetchBlocking(const BlockingRequest& request, const BodyReader& reader) {
  // Declared before the handle and so freed after it, because libcurl keeps using the list.
  curl::StringList headers;
  const curl::Easy easy = curl::NewEasy();
  CURL* const handle = easy.get();
  if (!handle) return {};
  curl_easy_setopt(handle, CURLOPT_URL, curl::EscapeUrl(request.url).c_str());
  curl_easy_setopt(handle, CURLOPT_USERAGENT, request.user_agent.c_str());
  if (request.body) {
    // A header without a value keeps libcurl from adding its own.
    headers.Append("Content-Type:");
    // Otherwise libcurl may hold a large body back to wait for "100 Continue".
    headers.Append("Expect:");
    curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers.get());
    curl::SetPostBody(easy, *request.body);
  }

  Transfer transfer{easy, reader};
  curl_easy_setopt(handle, CURLOPT_HEADERFUNCTION, &OnHeader);
  curl_easy_setopt(handle, CURLOPT_HEADERDATA, &transfer);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &OnBody);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, &transfer);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, &OnProgress);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, &transfer);
  // Progress calls are off by default, and without them the timeout would never be checked.
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  const CURLcode code = curl_easy_perform(handle);
  return {EndOf(code, transfer), HeadOf(easy)};
}

}  // namespace net
