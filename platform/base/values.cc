/*
 * Holds JSON values as a tree. Plain values lie in the variant itself, objects and lists behind
 * owning pointers, as they contain values in turn. Typed getters of an object walk the dotted path
 * with Find and leave the type check to the Value they reach. Pointers handed out lead into the
 * tree, which keeps ownership; they end when their member is replaced or removed.
 */
#include "platform/base/values.h"

#include "platform/base/encodings.h"

namespace base {
namespace {

// Matches the stored type exactly, so nothing is converted between truth values, integers and
// doubles.
template <class T, class Data>
bool Read(const Data& data, T* out) {
  const T* value = std::get_if<T>(&data);
  if (value) *out = *value;
  return value != nullptr;
}

}  // namespace

// Constructors and destructor stand here because unique_ptr needs the complete DictionaryValue and
// ListValue, which the header defines only after Value.
Value::Value() = default;
Value::Value(bool value) : data_(value) {}
Value::Value(int value) : data_(value) {}
Value::Value(double value) : data_(value) {}
Value::Value(std::string value) : data_(std::move(value)) {}
Value::Value(DictionaryValue value) : data_(std::make_unique<DictionaryValue>(std::move(value))) {}
Value::Value(ListValue value) : data_(std::make_unique<ListValue>(std::move(value))) {}
Value::Value(Value&& other) noexcept = default;
Value::~Value() = default;

// Written out because a variant with unique_ptr in it can't be copied. Copying an object or a list
// copies its values through this constructor again, so the whole tree is cloned.
Value::Value(const Value& other) {
  std::visit(
      [this](const auto& value) {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, std::unique_ptr<DictionaryValue>>) {
          data_ = std::make_unique<DictionaryValue>(*value);
        } else if constexpr (std::is_same_v<T, std::unique_ptr<ListValue>>) {
          data_ = std::make_unique<ListValue>(*value);
        } else {
          data_ = value;
        }
      },
      other.data_);
}

// The parameter holds the new data before the old is released, so a value may be assigned from
// itself or from one of its own members.
Value& Value::operator=(Value other) noexcept {
  data_ = std::move(other.data_);
  return *this;
}

bool Value::GetAsBoolean(bool* out) const { return Read(data_, out); }
bool Value::GetAsInteger(int* out) const { return Read(data_, out); }

bool Value::GetAsDouble(double* out) const {
  int integer;
  if (Read(data_, out)) return true;
  // A double holds each 32-bit integer exactly. The way back is closed: GetAsInteger refuses 5.0.
  if (!Read(data_, &integer)) return false;
  *out = integer;
  return true;
}

bool Value::GetAsString(std::string* out) const { return Read(data_, out); }

bool Value::GetAsString(std::wstring* out) const {
  const std::string* text = std::get_if<std::string>(&data_);
  if (text) *out = UTF8ToWide(*text);
  return text != nullptr;
}

const DictionaryValue* Value::AsDictionary() const {
  auto value = std::get_if<std::unique_ptr<DictionaryValue>>(&data_);
  return value ? value->get() : nullptr;
}

const ListValue* Value::AsList() const {
  auto value = std::get_if<std::unique_ptr<ListValue>>(&data_);
  return value ? value->get() : nullptr;
}

bool Value::operator==(const Value& other) const {
  if (const DictionaryValue* mine = AsDictionary()) {
    const DictionaryValue* theirs = other.AsDictionary();
    return theirs && *mine == *theirs;
  }
  if (const ListValue* mine = AsList()) {
    const ListValue* theirs = other.AsList();
    return theirs && *mine == *theirs;
  }
  // Objects and lists were compared above by content; here their pointers would be compared by
  // address. If only the other side is one, the types differ and the result is false.
  return data_ == other.data_;
}

const Value* DictionaryValue::FindWithoutPathExpansion(std::string_view key) const {
  // The map's std::less<> lets it search by string_view without building a string.
  auto found = members_.find(key);
  return found == members_.end() ? nullptr : &found->second;
}

const Value* DictionaryValue::Find(std::string_view path) const {
  const DictionaryValue* object = this;
  // For "proxy.port" the loop looks up "proxy" and leaves "port" for the last line. A path without
  // a dot skips the loop.
  for (size_t dot; (dot = path.find('.')) != path.npos; path.remove_prefix(dot + 1)) {
    const Value* member = object->FindWithoutPathExpansion(path.substr(0, dot));
    // A missing member and one that is no object end the search alike.
    object = member ? member->AsDictionary() : nullptr;
    if (!object) return nullptr;
  }
  return object->FindWithoutPathExpansion(path);
}

bool DictionaryValue::GetBoolean(std::string_view path, bool* out) const {
  const Value* member = Find(path);
  return member && member->GetAsBoolean(out);
}
bool DictionaryValue::GetInteger(std::string_view path, int* out) const {
  const Value* member = Find(path);
  return member && member->GetAsInteger(out);
}
bool DictionaryValue::GetDouble(std::string_view path, double* out) const {
  const Value* member = Find(path);
  return member && member->GetAsDouble(out);
}
bool DictionaryValue::GetString(std::string_view path, std::string* out) const {
  const Value* member = Find(path);
  return member && member->GetAsString(out);
}
bool DictionaryValue::GetString(std::string_view path, std::wstring* out) const {
  const Value* member = Find(path);
  return member && member->GetAsString(out);
}
// `out` receives a pointer into this object, not a copy.
bool DictionaryValue::GetDictionary(std::string_view path, const DictionaryValue** out) const {
  const Value* member = Find(path);
  if (!member || !member->AsDictionary()) return false;
  *out = member->AsDictionary();
  return true;
}
bool DictionaryValue::GetList(std::string_view path, const ListValue** out) const {
  const Value* member = Find(path);
  if (!member || !member->AsList()) return false;
  *out = member->AsList();
  return true;
}

void DictionaryValue::Set(std::string_view path, Value value) {
  DictionaryValue* object = this;
  for (size_t dot; (dot = path.find('.')) != path.npos; path.remove_prefix(dot + 1)) {
    // A missing member is created as null here, and the next line makes it an object. Setting
    // "a.b" where "a" is 5 therefore loses the 5.
    Value& member = object->members_[std::string(path.substr(0, dot))];
    if (!member.AsDictionary()) member = Value(DictionaryValue());
    // The cast only undoes the const of AsDictionary; the member belongs to this object, which may
    // be changed.
    object = const_cast<DictionaryValue*>(member.AsDictionary());
  }
  object->SetWithoutPathExpansion(path, std::move(value));
}

void DictionaryValue::SetWithoutPathExpansion(std::string_view key, Value value) {
  members_.insert_or_assign(std::string(key), std::move(value));
}

void DictionaryValue::SetString(std::string_view path, std::wstring_view value) {
  Set(path, Value(WideToUTF8(value)));
}

// Splits at the last dot: for "a.b.c" it finds "a.b" and erases "c" there. The parent stays, even
// when that leaves it empty. False when the parent or the member is missing.
bool DictionaryValue::Remove(std::string_view path) {
  DictionaryValue* object = this;
  size_t dot = path.rfind('.');
  if (dot != path.npos) {
    const Value* parent = Find(path.substr(0, dot));
    object = parent ? const_cast<DictionaryValue*>(parent->AsDictionary()) : nullptr;
    path.remove_prefix(dot + 1);
  }
  return object && object->members_.erase(std::string(path)) > 0;
}

bool ListValue::GetDictionary(size_t index, const DictionaryValue** out) const {
  // The index is checked first, since the vector's operator[] does not check it.
  if (index >= size() || !values_[index].AsDictionary()) return false;
  *out = values_[index].AsDictionary();
  return true;
}

}  // namespace base
