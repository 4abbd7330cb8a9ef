#include "deferred/online/lyric_searcher_by_http.h"

#include <algorithm>
#include <optional>

#include "deferred/online/network_response_helper.h"
#include "deferred/online/query_string.h"
#include "deferred/run_on.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/values.h"

namespace lyric::internal {
namespace {

struct SearchReply {
  int status;
  std::vector<LyricSearchContent> candidates;
};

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

bool ParseSearchContent(const base::Value& entry, LyricSearchContent* content) {
  const base::DictionaryValue* object = entry.AsDictionary();
  return object && GetId(*object, "id", &content->id) && GetId(*object, "uid", &content->uid) &&
         object->GetString("accesskey", &content->accesskey) &&
         object->GetString("singer", &content->singer) &&
         object->GetString("song", &content->song) &&
         GetMilliseconds(*object, "duration", &content->duration) &&
         object->GetInteger("score", &content->score) &&
         GetMilliseconds(*object, "adjust", &content->adjust);
}

// Highest score first, but the one that the service proposes before all.
void Rank(int proposed_id, std::vector<LyricSearchContent>* candidates) {
  std::ranges::stable_sort(*candidates, std::greater(), &LyricSearchContent::score);
  if (proposed_id == 0) return;
  auto proposed = std::ranges::find(*candidates, proposed_id, &LyricSearchContent::id);
  if (proposed != candidates->end()) {
    std::rotate(candidates->begin(), proposed, proposed + 1);
  }
}

// A bad candidate is left out, any other flaw spoils the reply.
std::optional<SearchReply> ParseSearchReply(const std::string& body) {
  std::unique_ptr<base::Value> root = base::JSONReader::Read(body);
  const base::DictionaryValue* object = root ? root->AsDictionary() : nullptr;
  SearchReply reply;
  std::string proposal, info, keyword;
  const base::ListValue* candidates;
  if (!object || !object->GetString("proposal", &proposal) ||
      !object->GetInteger("status", &reply.status) || !object->GetString("info", &info) ||
      !object->GetString("keyword", &keyword) || !object->GetList("candidates", &candidates)) {
    return {};
  }
  for (const base::Value& entry : *candidates) {
    LyricSearchContent content;
    if (ParseSearchContent(entry, &content)) reply.candidates.push_back(std::move(content));
  }
  int proposed_id;
  if (!base::StringToInt(proposal, &proposed_id)) proposed_id = 0;
  Rank(proposed_id, &reply.candidates);
  return reply;
}

SearchDoneResult ResultOf(int status) {
  switch (status) {
    case 200: return SearchDoneResult::kFound;
    case 400: return SearchDoneResult::kBadRequest;
    case 404: return SearchDoneResult::kNotFound;
    case 500: return SearchDoneResult::kNoReply;
    default: return SearchDoneResult::kUnreadable;
  }
}

}  // namespace

LyricSearcherByHTTP::LyricSearcherByHTTP(scoped_refptr<INetworkContext> network,
                                         base::WeakPtr<LyricConfigManager> config,
                                         scoped_refptr<base::SequencedTaskRunner> runner)
    : network_(std::move(network)), config_(std::move(config)), runner_(std::move(runner)) {}

bool LyricSearcherByHTTP::RequestSearch(int request_id, bool manual, const std::wstring& keyword,
                                        base::TimeDelta duration, const base::MD5Digest& song_hash,
                                        Done done) {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  std::string url = config ? config->GetSearchUrl() : "";
  if (url.empty() || !pending_.Add(request_id, std::move(done))) return false;

  std::string query;
  AppendQueryInt("ver", 1, &query);
  AppendQueryText("man", manual ? "yes" : "no", &query);
  AppendQueryText("client", "pc", &query);
  AppendQueryText("keyword", url::EncodeURIComponent(base::WideToUTF8(keyword)), &query);
  AppendQueryInt("duration", static_cast<int>(duration.InMilliseconds()), &query);
  AppendQueryDigest("hash", song_hash, &query);
  bool sent = HttpGet(network_.get(), url + "?" + FinishQuery(query),
                      base::Bind(&LyricSearcherByHTTP::SearchLyricSafeCallbackOnVector,
                                 weak_factory_.GetWeakPtr(), request_id));
  if (!sent) pending_.Take(request_id);
  return sent;
}

void LyricSearcherByHTTP::SearchLyricSafeCallbackOnVector(int request_id, NetworkErrorType type,
                                                          const std::string& body) {
  if (pending_.closed()) return;
  RunOn(runner_, "lyric::internal::LyricSearcherByHTTP::SearchLyricSafeCallbackOnVector",
        base::Bind(&LyricSearcherByHTTP::OnSearchReply, weak_factory_.GetWeakPtr(), request_id,
                   type, body));
}

void LyricSearcherByHTTP::OnSearchReply(int request_id, NetworkErrorType type,
                                        const std::string& body) {
  Done done = pending_.Take(request_id);
  if (!done) return;
  if (type != NetworkErrorType::kReplied) {
    done(SearchDoneResult::kNoReply, {});
    return;
  }
  std::optional<SearchReply> reply = ParseSearchReply(body);
  SearchDoneResult result = reply ? ResultOf(reply->status) : SearchDoneResult::kUnreadable;
  if (result == SearchDoneResult::kFound) {
    done(result, reply->candidates);
  } else {
    done(result, {});
  }
}

}  // namespace lyric::internal
