// 128-bit ids of interfaces, classes and media types.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

struct GUID {
  uint32_t Data1;
  uint16_t Data2;
  uint16_t Data3;
  uint8_t Data4[8];

  // "440F7DBE-8B77-4254-8CA2-730452B30CDB", with or without braces. Text that
  // is no id doesn't compile.
  static consteval GUID Parse(const char* text) {
    if (*text == '{') ++text;
    auto digits = [&text](int count) {
      uint64_t value = 0;
      for (; count > 0; --count, ++text) {
        char c = *text;
        if (c >= '0' && c <= '9')
          value = value * 16 + (c - '0');
        else if (c >= 'A' && c <= 'F')
          value = value * 16 + (c - 'A' + 10);
        else if (c >= 'a' && c <= 'f')
          value = value * 16 + (c - 'a' + 10);
        else
          throw "not a hexadecimal digit";
      }
      return value;
    };
    auto dash = [&text] {
      if (*text++ != '-') throw "'-' expected";
    };
    GUID id{};
    id.Data1 = static_cast<uint32_t>(digits(8));
    dash();
    id.Data2 = static_cast<uint16_t>(digits(4));
    dash();
    id.Data3 = static_cast<uint16_t>(digits(4));
    dash();
    for (int i = 0; i < 8; ++i) {
      if (i == 2) dash();
      id.Data4[i] = static_cast<uint8_t>(digits(2));
    }
    return id;
  }

  friend constexpr bool operator==(const GUID&, const GUID&) = default;
  friend constexpr auto operator<=>(const GUID&, const GUID&) = default;
};
static_assert(sizeof(GUID) == 16);

using IID = GUID;
using CLSID = GUID;
using REFIID = const GUID&;
using REFCLSID = const GUID&;

inline constexpr GUID GUID_NULL{};
