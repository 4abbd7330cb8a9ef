/*
 * Collects a server's reply from the control connection and finds numbers in its text. Read does
 * all the receiving and keeps the code and the last line; the other methods only parse what it
 * kept. The port parsers search from the end of the text, so that wording in front of the numbers
 * doesn't matter.
 */
#include "playcore/sources/protocols/ftp/ftp_reply.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace playcore {
namespace {

constexpr size_t kLongestReply = 64 << 10;
constexpr char kDigits[] = "0123456789";

// Where the run of these characters begins that ends before `end`.
size_t BeginOfRun(std::string_view text, size_t end, std::string_view characters) {
  // When the run reaches back to the start, find_last_not_of gives npos, and adding 1 wraps it to
  // 0.
  return text.substr(0, end).find_last_not_of(characters) + 1;
}

}  // namespace

FtpReply FtpReply::Read(Connection* control) {
  size_t budget = kLongestReply;
  std::optional<std::string> line = control->ReadLine(&budget);
  // A line of digits alone gives npos here, which isn't below 3, so a bare "220" is a reply too.
  if (!line || line->size() < 3 || line->find_first_not_of(kDigits) < 3) return {};
  const std::string code = line->substr(0, 3);
  if (line->starts_with(code + "-")) {
    // A reply that opens with "220-" lasts until a line with "220 "; lines between may begin with
    // anything. They all draw on one budget.
    do {
      line = control->ReadLine(&budget);
      if (!line) return {};
    } while (!line->starts_with(code + " "));
  }
  return {std::stoi(code), line->substr(3)};
}

std::optional<uint16_t> FtpReply::PassivePort() const {
  const size_t comma = text.rfind(',');
  if (comma == text.npos) return std::nullopt;
  const size_t begin = BeginOfRun(text, comma, "0123456789,");
  const size_t end = text.find_first_not_of(kDigits, comma + 1);
  const std::vector<std::string> numbers = base::SplitString(text.substr(begin, end - begin), ',');
  int high, low;
  if (numbers.size() < 6 || !base::StringToInt(numbers.end()[-2], &high) ||
      !base::StringToInt(numbers.back(), &low)) {
    return std::nullopt;
  }
  // 195 and 80 give 195 * 256 + 80 = 50000. The remainders keep larger numbers within 16 bits.
  return high % 256 * 256 + low % 256;
}

std::optional<uint16_t> FtpReply::ExtendedPassivePort() const {
  const size_t parenthesis = text.rfind(')');
  if (parenthesis == text.npos || parenthesis == 0) return std::nullopt;
  // Whatever character stands before the parenthesis is taken for the delimiter, and the digits
  // before it are the port.
  const size_t delimiter = parenthesis - 1;
  const size_t begin = BeginOfRun(text, delimiter, kDigits);
  int port;
  if (!base::StringToInt(text.substr(begin, delimiter - begin), &port) || port > UINT16_MAX) {
    return std::nullopt;
  }
  return port;
}

int64_t FtpReply::Size() const {
  int64_t size = 0;
  if (IsPositive()) base::StringToInt64(base::TrimWhitespace(text), &size);
  return std::max<int64_t>(size, 0);
}

}  // namespace playcore
