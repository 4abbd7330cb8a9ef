#include "setupaid/frame/installer_stack.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cwchar>

namespace setupaid {
namespace {

// Too large for any radix when it is no digit.
uint32_t DigitValue(wchar_t c) {
  if (c >= L'0' && c <= L'9') return c - L'0';
  if (c >= L'a' && c <= L'f') return c - L'a' + 10;
  if (c >= L'A' && c <= L'F') return c - L'A' + 10;
  return UINT32_MAX;
}

uint32_t ReadDigits(std::wstring_view text, uint32_t radix) {
  uint32_t value = 0;
  for (const wchar_t c : text) {
    if (DigitValue(c) >= radix) break;
    value = value * radix + DigitValue(c);
  }
  return value;
}

}  // namespace

int InstallerParseInt(std::wstring_view text) {
  if (text.starts_with(L"0x") || text.starts_with(L"0X")) return ReadDigits(text.substr(2), 16);
  if (text.size() > 1 && text[0] == L'0' && DigitValue(text[1]) < 8) return ReadDigits(text, 8);
  return text.starts_with(L'-') ? -ReadDigits(text.substr(1), 10) : ReadDigits(text, 10);
}

InstallerStack::InstallerStack(StackEntry** top, int string_size)
    : top_(top), string_size_(std::max(string_size, 1)) {}

std::wstring InstallerStack::PopString(size_t buffer_size) {
  if (!top_ || !*top_) return {};
  StackEntry* const entry = *top_;
  std::wstring text(entry->text, wcsnlen(entry->text, std::min(buffer_size - 1, string_size_)));
  *top_ = entry->next;
  std::free(entry);
  return text;
}

int InstallerStack::PopInt() {
  constexpr size_t kLongestNumber = 40;
  return InstallerParseInt(PopString(kLongestNumber + 1));
}

void InstallerStack::PushString(std::wstring_view text) {
  if (!top_) return;
  auto* const entry =
      static_cast<StackEntry*>(std::calloc(1, sizeof(StackEntry) + string_size_ * sizeof(wchar_t)));
  if (!entry) return;
  text.copy(entry->text, string_size_ - 1);
  entry->next = *top_;
  *top_ = entry;
}

void InstallerStack::PushInt(int value) { PushString(std::to_wstring(value)); }

}  // namespace setupaid
