#include "common/lyric_service_reply.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/values.h"

namespace zenmo {
namespace {

// Ids are numbers written as text.
bool GetId(const base::DictionaryValue& object, std::string_view key, int* id) {
  std::string text;
  return object.GetString(key, &text) && base::StringToInt(text, id);
}

bool GetMilliseconds(const base::DictionaryValue& object, std::string_view key,
                     base::TimeDelta* span) {
  int ms;
  if (!object.GetInteger(key, &ms)) return false;
  *span = base::TimeDelta::FromMilliseconds(ms);
  return true;
}

bool ParseCandidate(const base::Value& entry, LyricCandidate* candidate) {
  const base::DictionaryValue* object = entry.AsDictionary();
  return object && GetId(*object, "id", &candidate->id) && GetId(*object, "uid", &candidate->uid) &&
         object->GetString("accesskey", &candidate->accesskey) &&
         object->GetString("singer", &candidate->singer) &&
         object->GetString("song", &candidate->song) &&
         GetMilliseconds(*object, "duration", &candidate->duration) &&
         object->GetInteger("score", &candidate->score) &&
         GetMilliseconds(*object, "adjust", &candidate->adjust);
}

// Highest score first, but the one that the service proposes before all.
void Rank(int proposed_id, std::vector<LyricCandidate>* candidates) {
  std::ranges::stable_sort(*candidates, std::greater(), &LyricCandidate::score);
  if (proposed_id == 0) return;
  auto proposed = std::ranges::find(*candidates, proposed_id, &LyricCandidate::id);
  if (proposed != candidates->end()) {
    std::rotate(candidates->begin(), proposed, proposed + 1);
  }
}

}  // namespace

bool ParseSearchReply(std::string_view body, LyricSearchResult* result) {
  const std::unique_ptr<base::Value> root = base::JSONReader::Read(body);
  const base::DictionaryValue* object = root ? root->AsDictionary() : nullptr;
  std::string proposal;
  if (!object || !object->GetString("proposal", &proposal)) return false;
  if (!base::StringToInt(proposal, &result->proposal)) result->proposal = 0;

  const base::ListValue* candidates;
  if (!object->GetInteger("status", &result->status) || !object->GetString("info", &result->info) ||
      !object->GetString("keyword", &result->keyword) ||
      !object->GetList("candidates", &candidates)) {
    return false;
  }
  for (const base::Value& entry : *candidates) {
    LyricCandidate candidate;
    if (ParseCandidate(entry, &candidate)) result->candidates.push_back(std::move(candidate));
  }
  Rank(result->proposal, &result->candidates);
  return true;
}

std::string EncodeAccessKey(std::string_view accesskey) {
  std::string encoded;
  for (char c : accesskey) {
    bool ends_it = static_cast<unsigned char>(c) <= ' ' || c == '\x7F' || c == '&' || c == '#';
    encoded += ends_it ? "%" + base::HexEncode(&c, 1) : std::string(1, c);
  }
  return encoded;
}

}  // namespace zenmo
