/*
 * Turns the header of an HTTP-like message into lines and back, and builds lines for requests.
 * Read only splits the header; the status code and the header values are parsed from the stored
 * lines at each call.
 */
#include "playcore/sources/protocols/http/http_message.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace playcore {
namespace {

constexpr size_t kLongestHeader = 64 << 10;

std::string_view WithoutLeadingBlanks(std::string_view text) {
  // For a text of blanks only, npos is cut down to the size, which gives an empty view; substr
  // would throw on npos.
  return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

}  // namespace

std::optional<HttpMessage> HttpMessage::Read(Connection* connection) {
  size_t budget = kLongestHeader;
  std::optional<std::string> line = connection->ReadLine(&budget);
  if (!line) return std::nullopt;
  HttpMessage message{std::move(*line), {}};
  // One budget serves the whole header. If the connection ends before the blank line, the lines
  // read so far are dropped.
  while ((line = connection->ReadLine(&budget))) {
    if (line->empty()) return message;
    message.headers.push_back(std::move(*line));
  }
  return std::nullopt;
}

std::string HttpMessage::ToText() const {
  std::string text = first_line + "\r\n";
  for (const std::string& header : headers) text += header + "\r\n";
  return text + "\r\n";
}

int HttpMessage::StatusCode() const {
  const size_t blank = first_line.find(' ');
  int code = 0;
  if (blank != first_line.npos) {
    base::StringToInt(WithoutLeadingBlanks(std::string_view(first_line).substr(blank)), &code);
  }
  return code;
}

std::vector<std::string> HttpMessage::FindHeaders(std::string_view name) const {
  std::vector<std::string> values;
  for (const std::string_view line : headers) {
    const size_t colon = line.find(':');
    // An empty name would match every search, as the name sought is cut to the same length below.
    if (colon == 0 || colon == line.npos) continue;
    if (base::EqualsIgnoreCase(line.substr(0, colon), name.substr(0, colon))) {
      values.emplace_back(WithoutLeadingBlanks(line.substr(colon + 1)));
    }
  }
  return values;
}

std::optional<std::string> HttpMessage::FindHeader(std::string_view name) const {
  std::vector<std::string> values = FindHeaders(name);
  if (values.empty()) return std::nullopt;
  return std::move(values.front());
}

std::string HttpRequestLine(std::string_view method, std::string_view uri) {
  // Servers don't use chunked coding in answer to HTTP/1.0, and HttpStream::Read wouldn't decode
  // it.
  return std::string(method) + " " + EscapeRequestUri(uri) + " HTTP/1.0";
}

std::optional<std::string> BasicAuthorization(const ParsedUrl& url) {
  if (!url.user) return std::nullopt;
  // Without a password the colon stays: "user:" is what gets encoded.
  return "Authorization: Basic " + base::Base64Encode(*url.user + ":" + url.password.value_or(""));
}

}  // namespace playcore
