/*
 * Turns JSON text into Values and back. For reading, the parser of nlohmann::json sends events to
 * Builder, which keeps the open objects and arrays on a stack and puts each finished value into
 * the innermost one; a value with none around it is the result. For writing, a Value is first
 * copied into a tree of that library, which then prints it.
 */
#include <limits>
#include <nlohmann/json.hpp>

#include "platform/base/values.h"

namespace base {
namespace {

// Arrays and objects within one another: the 101st open at once ends the parsing.
constexpr size_t kDeepestLevel = 100;
// Each takes up to 200 bytes, though its text may have three.
constexpr size_t kMostValues = 1'000'000;

// Builds our values from the parser's events. Each false ends the parsing.
class Builder : public nlohmann::json_sax<nlohmann::json> {
 public:
  std::unique_ptr<Value> Take() { return std::move(result_); }

  bool null() override { return Add(Value()); }
  bool boolean(bool value) override { return Add(Value(value)); }
  bool number_integer(int64_t value) override {
    // Whole numbers that an int can't hold become doubles: 2147483647 stays an int, 2147483648
    // does not. Beyond 2^53 a double may lose the last digits.
    bool fits =
        value >= std::numeric_limits<int>::min() && value <= std::numeric_limits<int>::max();
    return Add(fits ? Value(static_cast<int>(value)) : Value(static_cast<double>(value)));
  }
  // The parser sends numbers without a minus sign here and the negative ones to number_integer.
  bool number_unsigned(uint64_t value) override {
    bool fits = value <= static_cast<uint64_t>(std::numeric_limits<int>::max());
    return Add(fits ? Value(static_cast<int>(value)) : Value(static_cast<double>(value)));
  }
  bool number_float(double value, const std::string&) override { return Add(Value(value)); }
  bool string(std::string& value) override { return Add(Value(std::move(value))); }
  bool binary(nlohmann::json::binary_t&) override { return false; }

  bool start_object(size_t) override { return Open(true); }
  bool key(std::string& name) override {
    // Waits here for its value. An object in between has a level of its own, so the outer key
    // isn't overwritten.
    open_.back().key = std::move(name);
    return true;
  }
  bool end_object() override { return Close(); }
  bool start_array(size_t) override { return Open(false); }
  bool end_array() override { return Close(); }
  bool parse_error(size_t, const std::string&, const nlohmann::json::exception&) override {
    // With false, sax_parse returns false too instead of throwing.
    return false;
  }

 private:
  struct Level {
    bool is_object;
    std::string key;
    DictionaryValue object;
    ListValue list;
  };

  bool Add(Value value) {
    // Arrays and objects count as well, when they close: [1,2] makes three.
    if (++value_count_ > kMostValues) return false;
    if (open_.empty()) {
      result_ = std::make_unique<Value>(std::move(value));
    } else if (open_.back().is_object) {
      open_.back().object.SetWithoutPathExpansion(open_.back().key, std::move(value));
    } else {
      open_.back().list.Append(std::move(value));
    }
    return true;
  }
  bool Open(bool is_object) {
    if (open_.size() == kDeepestLevel) return false;
    open_.push_back({is_object, {}, {}, {}});
    return true;
  }
  bool Close() {
    // Taken off the stack before Add, which then finds the level around it, or none when this was
    // the outermost.
    Level level = std::move(open_.back());
    open_.pop_back();
    return Add(level.is_object ? Value(std::move(level.object)) : Value(std::move(level.list)));
  }

  size_t value_count_ = 0;
  std::vector<Level> open_;
  std::unique_ptr<Value> result_;
};

std::unique_ptr<Value> Parse(std::string_view text, bool skip_comments) {
  Builder builder;
  // The `true` asks for the end of the text after the value.
  const bool parsed =
      nlohmann::json::sax_parse(text.begin(), text.end(), &builder,
                                nlohmann::json::input_format_t::json, true, skip_comments);
  // The builder may hold a value even after a failure: in "1 2" the 1 is already the result when
  // the 2 ends the parsing.
  return parsed ? builder.Take() : nullptr;
}

}  // namespace

std::unique_ptr<Value> JSONReader::Read(std::string_view text) { return Parse(text, false); }

std::unique_ptr<Value> JSONReader::ReadWithComments(std::string_view text) {
  return Parse(text, true);
}

struct JSONWriter::Json {
  static nlohmann::json From(const DictionaryValue& object) {
    nlohmann::json json = nlohmann::json::object();
    for (const auto& [key, member] : object) json[key] = From(member);
    return json;
  }
  static nlohmann::json From(const Value& value) {
    if (const DictionaryValue* object = value.AsDictionary()) return From(*object);
    if (const ListValue* list = value.AsList()) {
      nlohmann::json json = nlohmann::json::array();
      for (const Value& member : *list) json.push_back(From(member));
      return json;
    }
    return std::visit(
        [](const auto& plain) -> nlohmann::json {
          // What the library can't make JSON from is written as null.
          if constexpr (std::is_constructible_v<nlohmann::json, decltype(plain)>) return plain;
          return nullptr;
        },
        value.data_);
  }
  static std::string Text(const nlohmann::json& json) {
    // The -1 gives a single line without blanks. Bytes that are no UTF-8 turn into U+FFFD; by
    // default, dump would throw on them.
    return json.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
  }
};

void JSONWriter::Write(const Value& value, std::string* json) {
  *json = Json::Text(Json::From(value));
}
void JSONWriter::Write(const DictionaryValue& value, std::string* json) {
  *json = Json::Text(Json::From(value));
}

}  // namespace base
