/*
 * Checks the value tree and its JSON reader and writer. Getters are tried on a text that was read,
 * a tree built by hand is compared with its written form byte for byte, and broken, deep and long
 * texts show where the reader stops.
 */
#include "platform/base/values.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Values, GettersWantTheExactTypeAndLeaveTheRestAlone) {
  auto json = JSONReader::Read(
      R"({"i":5,"f":5.0,"big":4294967296,"s":"5","b":true,"o":{"x":1},"l":[1,"2"],"n":null})");
  ASSERT_TRUE(json);
  const DictionaryValue& object = *json->AsDictionary();
  const struct {
    const char* key;
    // 5.0 is no integer though it is whole, and 4294967296 is 2 to the 32nd, too large for an int.
    // A dot steps into a dictionary: o.x finds 1, but i.x fails because i holds a number.
    bool integer, number, text, truth;
  } cases[] = {
      {"i", true, true, false, false},      {"f", false, true, false, false},
      {"big", false, true, false, false},   {"s", false, false, true, false},
      {"b", false, false, false, true},     {"n", false, false, false, false},
      {"o", false, false, false, false},    {"o.x", true, true, false, false},
      {"none", false, false, false, false}, {"i.x", false, false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.key);
    int integer = -7;
    double number = -7;
    std::string text = "kept";
    bool truth = false;
    EXPECT_EQ(object.GetInteger(c.key, &integer), c.integer);
    EXPECT_EQ(object.GetDouble(c.key, &number), c.number);
    EXPECT_EQ(object.GetString(c.key, &text), c.text);
    EXPECT_EQ(object.GetBoolean(c.key, &truth), c.truth);
    // No case holds -7 or "kept", so finding them afterwards shows that a failed getter wrote
    // nothing.
    EXPECT_EQ(integer == -7, !c.integer);
    EXPECT_EQ(number == -7, !c.number);
    EXPECT_EQ(text == "kept", !c.text);
  }
}

TEST(Values, WritesCompactTextSortedByName) {
  DictionaryValue object;
  // 0xFF can't occur in UTF-8: it is written as U+FFFD, the bytes EF BF BD.
  object.SetString("z", "\x01\"\xFF");
  object.SetInteger("a.b.c", 1);
  object.SetBoolean("a.b.d", false);
  object.SetInteger("m", 1);
  object.SetInteger("m.n", 2);  // takes the place of a number
  ListValue list;
  list.Append(Value());
  list.Append(Value(0.5));
  object.Set("l", Value(list));
  std::string text;
  JSONWriter::Write(object, &text);
  EXPECT_EQ(text,
            "{\"a\":{\"b\":{\"c\":1,\"d\":false}},\"l\":[null,0.5],\"m\":{\"n\":2},"
            "\"z\":\"\\u0001\\\"\xEF\xBF\xBD\"}");
  EXPECT_TRUE(object.Remove("a.b.c"));
  EXPECT_FALSE(object.Remove("a.b.c"));
  EXPECT_TRUE(object.Find("a.b.d"));
}

TEST(Values, ReadsStrictJsonOnly) {
  for (const char* wrong :
       {"", "{", "[1,]", "{'a':1}", "[1] x", "// c\n1", "NaN", "\"\xFF\"", "01"}) {
    EXPECT_FALSE(JSONReader::Read(wrong)) << wrong;
  }
  EXPECT_TRUE(JSONReader::Read(" 7 "));
  EXPECT_TRUE(JSONReader::Read("\xEF\xBB\xBF[]"));
  EXPECT_TRUE(JSONReader::Read(std::string(100, '[') + std::string(100, ']')));
  // A reader that recursed without a limit could run out of stack here before it failed.
  EXPECT_FALSE(JSONReader::Read(std::string(1'000'000, '[')));
  std::string longest = "[0";
  // This gives 999,999 zeros, with the array itself a million values. One more zero must fail.
  for (int i = 2; i < 1'000'000; ++i) longest += ",0";
  EXPECT_TRUE(JSONReader::Read(longest + "]"));
  EXPECT_FALSE(JSONReader::Read(longest + ",0]"));
}

}  // namespace
}  // namespace base
