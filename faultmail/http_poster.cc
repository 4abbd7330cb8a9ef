/*
 * Sends a body with a blocking request under a user agent that is made once for each poster. Post
 * gathers the start of the reply; PostZip ignores it.
 */
#include "faultmail/http_poster.h"

#include "platform/base/time.h"
#include "platform/net/blocking_http.h"

namespace faultmail {
namespace {

int32_t TickCount() {
  // The cast makes the count negative after 2^31 milliseconds, about 24.8 days.
  return static_cast<int32_t>((base::TimeTicks::Now() - base::TimeTicks()).InMilliseconds());
}

}  // namespace

HttpPoster::HttpPoster() : user_agent_("Agent" + std::to_string(TickCount())) {}

std::string HttpPoster::Post(const std::string& url, std::string_view body, size_t most) const {
  std::string reply;
  const net::BlockingResult result = net::FetchBlocking(
      {url, user_agent_, body}, [&](const net::ResponseHead& head, std::string_view piece) {
        if (!head.is_success() || !head.content_length) return false;
        // With `most` at 99 and 95 bytes held, 4 more are taken, and the false below ends the
        // transfer. `reply` never outgrows `most`, so the subtraction can't wrap.
        reply += piece.substr(0, most - reply.size());
        return reply.size() < most;
      });
  return result.end == net::BlockingResult::kFailed ? std::string() : reply;
}

void HttpPoster::PostZip(const std::string& url, std::string_view archive) const {
  net::FetchBlocking({url, user_agent_, archive});
}

}  // namespace faultmail
