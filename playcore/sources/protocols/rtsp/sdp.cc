#include "playcore/sources/protocols/rtsp/sdp.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace playcore {

std::string SdpSection::Text(std::string_view prefix) const {
  const auto line = std::find_if(lines.rbegin(), lines.rend(),
                                 [&](const std::string& line) { return line.starts_with(prefix); });
  if (line == lines.rend()) return "";
  std::string value = line->substr(prefix.size());
  if (!value.starts_with('"')) return value;
  value.erase(0, 1);
  return value.substr(0, value.rfind('"'));
}

std::string SdpSection::Bytes(std::string_view prefix) const {
  constexpr char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string digits = Text(prefix);
  const size_t count = std::min(digits.find_first_not_of(kAlphabet), digits.size());
  digits.resize(count);
  digits.resize((count + 3) / 4 * 4, 'A');  // whole groups, however the server has padded
  std::string bytes;
  base::Base64Decode(digits, &bytes);
  return bytes.substr(0, count * 3 / 4);
}

uint64_t SdpSection::Number(std::string_view prefix) const {
  int64_t number = 0;
  base::StringToInt64(Text(prefix), &number);
  return std::max<int64_t>(number, 0);
}

Sdp Sdp::Parse(std::string_view text) {
  Sdp sdp;
  SdpSection* section = &sdp.session;
  for (std::string& line : base::SplitString(text, '\n')) {
    if (line.ends_with('\r')) line.pop_back();
    if (line.starts_with('m')) {
      section = line.starts_with("m=") ? &sdp.streams.emplace_back() : &sdp.session;
    } else if (line.starts_with("a=")) {
      section->lines.push_back(std::move(line));
    }
  }
  return sdp;
}

}  // namespace playcore
