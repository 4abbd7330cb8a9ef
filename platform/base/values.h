// JSON in memory: objects and lists of typed values, read and written as text.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace base {

class DictionaryValue;
class ListValue;

// Null, a truth value, an integer of 32 bits, another number, UTF-8 text, an
// object or a list.
class Value {
 public:
  Value();
  Value(bool value);
  Value(int value);
  Value(double value);
  Value(std::string value);
  Value(const char* value) : Value(std::string(value)) {}
  Value(DictionaryValue value);
  Value(ListValue value);
  Value(const Value& other);
  Value(Value&& other) noexcept;
  Value& operator=(Value other) noexcept;
  ~Value();

  bool is_null() const { return std::holds_alternative<std::monostate>(data_); }

  // Each is false for a value of another type and leaves `out` alone.
  bool GetAsBoolean(bool* out) const;
  bool GetAsInteger(int* out) const;
  // Takes integers, too.
  bool GetAsDouble(double* out) const;
  bool GetAsString(std::string* out) const;
  bool GetAsString(std::wstring* out) const;
  // Null for another type.
  const DictionaryValue* AsDictionary() const;
  const ListValue* AsList() const;

  // A deep comparison; 5 and 5.0 differ.
  bool operator==(const Value& other) const;

 private:
  friend class JSONWriter;
  std::variant<std::monostate, bool, int, double, std::string, std::unique_ptr<DictionaryValue>,
               std::unique_ptr<ListValue>>
      data_;
};

// An object. A dot in a key leads into nested objects: "proxy.port"; the
// functions "WithoutPathExpansion" take the key as it stands.
class DictionaryValue {
 public:
  // Sorted by name.
  using Members = std::map<std::string, Value, std::less<>>;

  // Null when there is none.
  const Value* Find(std::string_view path) const;
  const Value* FindWithoutPathExpansion(std::string_view key) const;

  // Each is false when the member is missing or of another type, and leaves
  // `out` alone.
  bool GetBoolean(std::string_view path, bool* out) const;
  bool GetInteger(std::string_view path, int* out) const;
  bool GetDouble(std::string_view path, double* out) const;
  bool GetString(std::string_view path, std::string* out) const;
  bool GetString(std::string_view path, std::wstring* out) const;
  bool GetDictionary(std::string_view path, const DictionaryValue** out) const;
  bool GetList(std::string_view path, const ListValue** out) const;

  // Makes the objects on the way, in place of members of other types.
  void Set(std::string_view path, Value value);
  void SetWithoutPathExpansion(std::string_view key, Value value);
  void SetBoolean(std::string_view path, bool value) { Set(path, Value(value)); }
  void SetInteger(std::string_view path, int value) { Set(path, Value(value)); }
  void SetString(std::string_view path, std::string value) { Set(path, Value(std::move(value))); }
  void SetString(std::string_view path, std::wstring_view value);
  bool Remove(std::string_view path);

  bool empty() const { return members_.empty(); }
  size_t size() const { return members_.size(); }
  Members::const_iterator begin() const { return members_.begin(); }
  Members::const_iterator end() const { return members_.end(); }
  bool operator==(const DictionaryValue&) const = default;

 private:
  Members members_;
};

class ListValue {
 public:
  // False beyond the end and for another type; it then leaves `out` alone.
  bool GetDictionary(size_t index, const DictionaryValue** out) const;

  void Append(Value value) { values_.push_back(std::move(value)); }

  bool empty() const { return values_.empty(); }
  size_t size() const { return values_.size(); }
  const Value& operator[](size_t index) const { return values_[index]; }
  std::vector<Value>::const_iterator begin() const { return values_.begin(); }
  std::vector<Value>::const_iterator end() const { return values_.end(); }
  bool operator==(const ListValue&) const = default;

 private:
  std::vector<Value> values_;
};

class JSONReader {
 public:
  // Strict JSON in UTF-8, a byte-order mark allowed. Null for anything else,
  // and for more than 100 levels or 1,000,000 values.
  static std::unique_ptr<Value> Read(std::string_view text);
  // The same, but comments in the two styles of C++ are skipped.
  static std::unique_ptr<Value> ReadWithComments(std::string_view text);
};

class JSONWriter {
 public:
  // Compact, members sorted by name. Bytes that are no UTF-8 become U+FFFD.
  static void Write(const Value& value, std::string* json);
  static void Write(const DictionaryValue& value, std::string* json);

 private:
  struct Json;
};

}  // namespace base
