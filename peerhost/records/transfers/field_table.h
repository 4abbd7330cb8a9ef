// Tables that say which JSON key carries which member of a record.
//
//   using Record = SpeedStat;
//   constexpr Field<Record> kFields[] = {JSON_FIELD(hasFlagCount), {"other key", &Record::more}};
//   WriteFields(kFields, stat, &message);
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>

#include "platform/base/values.h"

// A member of `Record` under its own name.
#define JSON_FIELD(name) \
  { #name, &Record::name }

namespace transfer {

template <class Record>
struct Field {
  std::string_view key;
  std::variant<bool Record::*, uint8_t Record::*, uint16_t Record::*, int32_t Record::*,
               int64_t Record::*, std::string Record::*, std::wstring Record::*,
               std::pair<int32_t, int32_t> Record::*>
      member;
};

// Wide text becomes UTF-8, a number of 64 bits decimal text, and a pair an object with
// "first" and "second".
template <class T>
void WriteValue(std::string_view key, const T& value, base::DictionaryValue* object) {
  if constexpr (std::is_same_v<T, bool>) {
    object->SetBoolean(key, value);
  } else if constexpr (std::is_same_v<T, int64_t>) {
    object->SetString(key, std::to_string(value));
  } else if constexpr (std::is_integral_v<T>) {
    object->SetInteger(key, value);
  } else if constexpr (requires { value.first; }) {
    object->SetInteger(std::string(key) + ".first", value.first);
    object->SetInteger(std::string(key) + ".second", value.second);
  } else {
    object->SetString(key, value);
  }
}

template <class Record, size_t kCount>
void WriteFields(const Field<Record> (&fields)[kCount], const Record& record,
                 base::DictionaryValue* object) {
  for (const Field<Record>& field : fields) {
    std::visit([&](auto member) { WriteValue(field.key, record.*member, object); }, field.member);
  }
}

template <class Record, size_t kCount>
base::DictionaryValue ToObject(const Field<Record> (&fields)[kCount], const Record& record) {
  base::DictionaryValue object;
  WriteFields(fields, record, &object);
  return object;
}

// An object for each record.
template <class Record, size_t kCount, class Records>
base::ListValue ToList(const Field<Record> (&fields)[kCount], const Records& records) {
  base::ListValue list;
  for (const Record& record : records) list.Append(ToObject(fields, record));
  return list;
}

}  // namespace transfer
