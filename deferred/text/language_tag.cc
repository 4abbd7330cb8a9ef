#include "deferred/text/language_tag.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/values.h"

namespace lyric::internal {
namespace {

LyricLine LineFrom(const base::ListValue& words) {
  LyricLine line;
  for (const base::Value& word : words) {
    std::wstring text;
    if (word.GetAsString(&text)) line.words.push_back({.text = std::move(text)});
  }
  return line;
}

// Without lines when the element is malformed.
LanguageEntry EntryFrom(const base::DictionaryValue& element) {
  LanguageEntry entry;
  const base::ListValue* lines;
  if (!element.GetInteger("type", &entry.type)) return {};
  entry.type = std::clamp<int>(entry.type, LanguageEntry::kByWord, LanguageEntry::kByLine);
  if (entry.type == LanguageEntry::kByLine && !element.GetInteger("language", &entry.language)) {
    return {};
  }
  entry.language = std::clamp(entry.language, 0, 2);
  if (!element.GetList("lyricContent", &lines)) return {};
  for (const base::Value& line : *lines) {
    if (const base::ListValue* words = line.AsList()) entry.lines.push_back(LineFrom(*words));
  }
  return entry;
}

}  // namespace

std::vector<LanguageEntry> DecodeLanguageTag(std::wstring_view value) {
  std::string json;
  if (!base::Base64Decode(base::WideToUTF8(value), &json)) return {};
  std::unique_ptr<base::Value> root = base::JSONReader::Read(json);
  const base::DictionaryValue* object = root ? root->AsDictionary() : nullptr;
  double version;
  const base::ListValue* content;
  if (!object || !object->GetDouble("version", &version) || version < 1 ||
      !object->GetList("content", &content)) {
    return {};
  }
  std::vector<LanguageEntry> entries;
  for (const base::Value& element : *content) {
    const base::DictionaryValue* members = element.AsDictionary();
    LanguageEntry entry = members ? EntryFrom(*members) : LanguageEntry();
    if (!entry.lines.empty()) entries.push_back(std::move(entry));
  }
  return entries;
}

std::string EncodeLanguageTag(const std::vector<LanguageEntry>& entries) {
  base::ListValue content;
  for (const LanguageEntry& entry : entries) {
    base::ListValue lines;
    for (const LyricLine& line : entry.lines) {
      base::ListValue words;
      for (const LyricWord& word : line.words) words.Append(base::WideToUTF8(word.text));
      lines.Append(std::move(words));
    }
    base::DictionaryValue element;
    element.SetInteger("type", entry.type);
    element.SetInteger("language", entry.language);
    element.Set("lyricContent", std::move(lines));
    content.Append(std::move(element));
  }
  base::DictionaryValue root;
  root.SetInteger("version", 1);
  root.Set("content", std::move(content));
  std::string json;
  base::JSONWriter::Write(root, &json);
  return base::Base64Encode(json);
}

}  // namespace lyric::internal
