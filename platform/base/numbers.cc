#include "platform/base/numbers.h"

#include <openssl/evp.h>

#include <algorithm>
#include <limits>
#include <random>

namespace base {
namespace {

int DigitValue(uint32_t c) {
  if (c >= '0' && c <= '9') return static_cast<int>(c - '0');
  if (c >= 'a' && c <= 'f') return static_cast<int>(c - 'a' + 10);
  if (c >= 'A' && c <= 'F') return static_cast<int>(c - 'A' + 10);
  return 99;
}

// The digits of `text`, held between the limits.
template <class Number, class Char>
bool Parse(std::basic_string_view<Char> text, int radix, Number* out) {
  using Limits = std::numeric_limits<Number>;
  size_t blanks = 0;
  while (blanks < text.size() &&
         (text[blanks] == ' ' || (text[blanks] >= '\t' && text[blanks] <= '\r'))) {
    ++blanks;
  }
  size_t at = blanks;
  bool negative = false;
  if (at < text.size() && (text[at] == '+' || (text[at] == '-' && Limits::is_signed))) {
    negative = text[at++] == '-';
  }
  Number value = 0;
  size_t first_digit = at;
  for (; at < text.size(); ++at) {
    int digit = DigitValue(static_cast<uint32_t>(text[at]));
    if (digit >= radix) break;
    Number scaled;
    bool over = __builtin_mul_overflow(value, static_cast<Number>(radix), &scaled) ||
                (negative ? __builtin_sub_overflow(scaled, static_cast<Number>(digit), &value)
                          : __builtin_add_overflow(scaled, static_cast<Number>(digit), &value));
    if (over) {
      *out = negative ? Limits::min() : Limits::max();
      return false;
    }
  }
  *out = value;
  return blanks == 0 && at > first_digit && at == text.size();
}

template <class Char>
bool ParseHex(std::basic_string_view<Char> text, int* out) {
  bool negative = !text.empty() && text[0] == '-';
  if (negative || (!text.empty() && text[0] == '+')) text.remove_prefix(1);
  if (text.size() > 2 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X'))
    text.remove_prefix(2);
  unsigned value = 0;
  bool whole =
      !text.empty() && DigitValue(static_cast<uint32_t>(text[0])) < 16 && Parse(text, 16, &value);
  if (negative && value > 0x80000000u) {
    *out = std::numeric_limits<int>::min();
    return false;
  }
  *out = static_cast<int>(negative ? 0u - value : value);
  return whole;
}

}  // namespace

bool StringToInt(std::string_view text, int* out) { return Parse(text, 10, out); }
bool StringToInt(std::wstring_view text, int* out) { return Parse(text, 10, out); }
bool StringToUint(std::string_view text, unsigned* out) { return Parse(text, 10, out); }
bool StringToInt64(std::string_view text, int64_t* out) { return Parse(text, 10, out); }
bool StringToInt64(std::wstring_view text, int64_t* out) { return Parse(text, 10, out); }
bool HexStringToInt(std::string_view text, int* out) { return ParseHex(text, out); }
bool HexStringToInt(std::wstring_view text, int* out) { return ParseHex(text, out); }

bool HexStringToBytes(std::string_view text, std::vector<uint8_t>* out) {
  if (text.empty() || text.size() % 2 != 0) return false;
  std::vector<uint8_t> bytes;
  bytes.reserve(text.size() / 2);
  for (size_t i = 0; i < text.size(); i += 2) {
    int high = DigitValue(static_cast<unsigned char>(text[i]));
    int low = DigitValue(static_cast<unsigned char>(text[i + 1]));
    if (high > 15 || low > 15) return false;
    bytes.push_back(static_cast<uint8_t>(high << 4 | low));
  }
  *out = std::move(bytes);
  return true;
}

std::string HexEncode(const void* bytes, size_t size) {
  std::string text;
  text.reserve(size * 2);
  for (const uint8_t* byte = static_cast<const uint8_t*>(bytes); size > 0; --size, ++byte) {
    text.push_back("0123456789ABCDEF"[*byte >> 4]);
    text.push_back("0123456789ABCDEF"[*byte & 15]);
  }
  return text;
}

std::string Base64Encode(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
  EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                  reinterpret_cast<const unsigned char*>(bytes.data()),
                  static_cast<int>(bytes.size()));
  text.pop_back();
  return text;
}

bool Base64Decode(std::string_view text, std::string* out) {
  if (text.size() % 4 != 0) return false;
  size_t digits = text.find('=');
  digits = std::min(digits, text.size());
  size_t padding = text.size() - digits;
  if (padding > 2 || text.find_first_not_of('=', digits) != text.npos) return false;
  auto is_digit = [](char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '+' ||
           c == '/';
  };
  if (!std::all_of(text.begin(), text.begin() + digits, is_digit)) return false;
  std::string bytes(text.size() / 4 * 3, '\0');
  if (EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                      reinterpret_cast<const unsigned char*>(text.data()),
                      static_cast<int>(text.size())) < 0) {
    return false;
  }
  bytes.resize(bytes.size() - padding);
  *out = std::move(bytes);
  return true;
}

int RandInt(int lowest, int highest) {
  std::random_device system;
  return std::uniform_int_distribution<int>(lowest, highest)(system);
}

void RandBytes(void* out, size_t size) {
  std::random_device system;
  for (uint8_t* byte = static_cast<uint8_t*>(out); size > 0; --size) {
    *byte++ = static_cast<uint8_t>(system());
  }
}

}  // namespace base

namespace url {

std::string EncodeURIComponent(std::string_view text) {
  std::string result;
  for (unsigned char c : text) {
    bool kept = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
                (c != 0 && std::string_view("!'()*-._~").find(static_cast<char>(c)) !=
                               std::string_view::npos);
    if (kept) {
      result.push_back(static_cast<char>(c));
    } else {
      result += '%' + base::HexEncode(&c, 1);
    }
  }
  return result;
}

}  // namespace url
