#include "nettrans/own_http/codec/http_headers.h"

#include <charconv>
#include <ctime>

#include "nettrans/common/http_url.h"
#include "platform/base/strings.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {
namespace {

// Leaves the number alone when the text begins with none.
template <class Number>
void ReadNumber(std::string_view text, Number* number) {
  const std::string digits = base::TrimWhitespace(text);
  std::from_chars(digits.data(), digits.data() + digits.size(), *number);
}

std::string LengthText(int64_t length) { return length < 0 ? "" : std::to_string(length); }

bool IsVersion(int32_t index) { return index >= 0 && index < std::ssize(kHttpVersions); }

std::optional<std::string> WriteHead(std::string start_line, HttpPairs fields,
                                     const HttpPairs& extra_lines) {
  std::erase_if(fields, [](const auto& field) { return field.second.empty(); });
  fields.insert(fields.end(), extra_lines.begin(), extra_lines.end());
  if (HasLineBreak(start_line) || HasLineBreak(fields)) return std::nullopt;
  std::string head = std::move(start_line) + "\r\n";
  for (const auto& [name, value] : fields) head += name + ": " + value + "\r\n";
  return head + "\r\n";
}

}  // namespace

void HttpRequestHeader::SetHeaders(const HttpPairs& pairs) {
  for (const auto& [name, value] : pairs) {
    const std::string lower = base::ToLowerASCII(name);
    if (lower == "content-type") {
      content_type = value;
    } else if (lower == "host") {
      host = value;
    } else if (lower == "connection") {
      connection = value;
    } else if (lower == "proxy-connection") {
      proxy_connection = value;
    } else if (lower == "proxy-authorization") {
      proxy_authorization = value;
    } else if (lower == "content-length") {
      ReadNumber(value, &content_length);
    } else {
      extra_lines.emplace_back(name, value);
    }
  }
}

std::optional<std::string> HttpRequestHeader::Serialize() const {
  if (!IsVersion(version)) return std::nullopt;
  const char* const word = method == kGet ? "GET " : method == kPost ? "POST " : "CONNECT ";
  return WriteHead(word + uri + " " + std::string(kHttpVersions[version]),
                   {{"Connection", connection},
                    {"Proxy-Connection", proxy_connection},
                    {"Content-Type", content_type},
                    {"Content-Length", LengthText(content_length)},
                    {"Host", host},
                    {"ServerAddr", server_address},
                    {"Proxy-Authorization", proxy_authorization}},
                   extra_lines);
}

void HttpResponseHeader::SetHeaders(const HttpPairs& pairs) {
  for (const auto& [name, value] : pairs) {
    const std::string lower = base::ToLowerASCII(name);
    if (lower == "response-code") {
      ReadNumber(value, &status);
    } else if (lower == "response-text") {
      reason = value;
    } else if (lower == "expires") {
      ReadNumber(value, &expires);
    } else if (lower == "content-length") {
      ReadNumber(value, &content_length);
    } else {
      extra_lines.emplace_back(name, value);
    }
  }
}

std::optional<std::string> HttpResponseHeader::Serialize() const {
  if (!IsVersion(version)) return std::nullopt;
  return WriteHead(
      std::string(kHttpVersions[version]) + " " + std::to_string(status) + " " + reason,
      {{"Content-Length", LengthText(content_length)},
       {"Content-Type", content_type},
       {"Connection", connection},
       {"Expires", expires > 0 ? FormatHttpDate(expires) : ""}},
      extra_lines);
}

std::string FormatHttpDate(int64_t file_time) {
  // Not strftime's, which follow the host's locale.
  static constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  static constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                            "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const time_t seconds = base::Time::FromInternalValue(file_time / 10).ToTimeT();
  tm utc;
  if (file_time < 0 || !gmtime_r(&seconds, &utc)) return "";
  return base::StringPrintf("%s, %02d %s %04d %02d:%02d:%02d GMT", kDays[utc.tm_wday], utc.tm_mday,
                            kMonths[utc.tm_mon], utc.tm_year + 1900, utc.tm_hour, utc.tm_min,
                            utc.tm_sec);
}

}  // namespace zenmo_network::detail
