#include "nettrans/own_http/codec/http_head_parser.h"

#include <charconv>

#include "nettrans/own_http/codec/http_headers.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

enum Reading { kRead, kNoNumber, kOutOfRange };

// Takes `prefix` and a number of 0 or more from the front of the text.
Reading TakeNumber(std::string_view* text, std::string_view prefix, int32_t* number) {
  if (!text->starts_with(prefix)) return kNoNumber;
  text->remove_prefix(prefix.size());
  while (text->starts_with(' ') || text->starts_with('+')) text->remove_prefix(1);
  const auto [behind, error] = std::from_chars(text->data(), text->data() + text->size(), *number);
  text->remove_prefix(behind - text->data());
  if (error == std::errc::invalid_argument) return kNoNumber;
  return error == std::errc() && *number >= 0 ? kRead : kOutOfRange;
}

// "bytes 100-199/1000" counts only with all three numbers.
Reading ReadRange(std::string_view text, HttpHead* head) {
  int32_t start, end, total;
  Reading reading = TakeNumber(&text, "bytes", &start);
  if (reading == kRead) reading = TakeNumber(&text, "-", &end);
  if (reading == kRead) reading = TakeNumber(&text, "/", &total);
  if (reading != kRead) return reading;
  head->range_start = start;
  head->range_end = end;
  head->range_total = total;
  return kRead;
}

int32_t VersionAtStartOf(std::string_view text) {
  int32_t index = 0;
  while (!text.starts_with(kHttpVersions[index])) ++index;  // the last one is empty
  return index;
}

}  // namespace

HttpHeadParser::Result HttpHeadParser::Parse(std::string_view message) {
  while (result_ == kNeedMore) {
    const size_t end = message.find("\r\n", parsed_length_);
    if (end == message.npos) break;
    const std::string_view line = message.substr(parsed_length_, end - parsed_length_);
    parsed_length_ = end + 2;

    if (head_.type == kNotHttp) {
      if (!ParseStartLine(line)) result_ = kBadStartLine;
    } else if (line.empty()) {
      result_ = ReadFields() ? kComplete : kBadLength;
    } else if (const size_t colon = line.find(':'); colon != line.npos) {
      fields_[base::ToLowerASCII(line.substr(0, colon))] =
          base::TrimString(line.substr(colon + 1), " \t\r\n");
    }
  }
  return result_;
}

bool HttpHeadParser::ParseStartLine(std::string_view line) {
  const size_t first_blank = line.find(' ');
  const size_t second_blank = line.find(' ', first_blank + 1);
  if (second_blank == line.npos) return false;
  std::string_view middle = line.substr(first_blank + 1, second_blank - first_blank - 1);
  const std::string_view rest = line.substr(second_blank + 1);

  if (line.starts_with("GET ") || line.starts_with("POST ")) {
    head_.type = line.starts_with("GET ") ? kGetRequest : kPostRequest;
    head_.uri = middle;
    head_.version = VersionAtStartOf(rest);
    return true;
  }
  int32_t status;
  if (!line.starts_with("HTTP") || TakeNumber(&middle, "", &status) != kRead) return false;
  head_.type = kResponse;
  head_.version = VersionAtStartOf(line);
  head_.status = status;
  head_.reason = rest;
  return true;
}

bool HttpHeadParser::ReadFields() {
  const auto lower = [&](const char* name) { return base::ToLowerASCII(fields_[name]); };
  const std::string connection = lower("connection");
  head_.connection_mode = connection == "keep-alive"   ? HttpHead::kKeepAlive
                          : connection == "persistent" ? HttpHead::kPersistent
                                                       : HttpHead::kClose;
  head_.content_type = fields_["content-type"];
  head_.location = fields_["location"];
  head_.chunked = lower("transfer-encoding").find("chunked") != std::string::npos;
  head_.gzip = lower("content-encoding").find("gzip") != std::string::npos;

  if (head_.type == kGetRequest) head_.content_length = 0;
  std::string_view length = fields_["content-length"];
  return TakeNumber(&length, "", &head_.content_length) != kOutOfRange &&
         ReadRange(fields_["content-range"], &head_) != kOutOfRange;
}

}  // namespace zenmo_network::detail
