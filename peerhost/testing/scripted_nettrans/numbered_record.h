// Records in which every field has another value, so that a swapped key shows.
//
// The fields count from 1 in the order of their declaration, through nested records and pairs.
// A number holds its count, and a text "歌" with its count; a flag is true when its count is the
// raised one. Lists, maps and pointers stay empty and don't count.
#pragma once

#include <numeric>
#include <string>
#include <type_traits>

#include "platform/base/md5.h"

namespace scripted {

// Becomes the value of whichever field it initialises.
struct NextField {
  template <class T>
  operator T() const;

  int* count;
  int raised;
};

// Offers one initialiser more, for as long as the record takes it.
template <class Record, class... Fields>
Record FillRecord(NextField next, Fields... fields) {
  if constexpr (requires { Record{fields..., next}; }) {
    return FillRecord<Record>(next, fields..., next);
  } else {
    return Record{fields...};
  }
}

template <class T>
NextField::operator T() const {
  if constexpr (std::is_same_v<T, bool>) {
    return ++*count == raised;
  } else if constexpr (std::is_integral_v<T>) {
    return static_cast<T>(++*count);
  } else if constexpr (std::is_same_v<T, std::string>) {
    return "歌" + std::to_string(++*count);
  } else if constexpr (std::is_same_v<T, std::wstring>) {
    return L"歌" + std::to_wstring(++*count);
  } else if constexpr (requires { &T::first; }) {
    *count += 2;
    return T{*count - 1, *count};
  } else if constexpr (std::is_aggregate_v<T>) {
    return FillRecord<T>(*this);
  } else {
    return T{};
  }
}

template <class Record>
Record Numbered(int raised = 0) {
  int count = 0;
  return FillRecord<Record>({&count, raised});
}

// 00 01 ... 0F for task 1; the last byte counts on.
inline base::MD5Digest HashOfTask(int task) {
  base::MD5Digest hash;
  std::iota(std::begin(hash.a), std::end(hash.a), 0);
  hash.a[15] += task - 1;
  return hash;
}

}  // namespace scripted
