#include "deferred/online/lyric_searcher_by_http.h"

#include "common/lyric_service_reply.h"
#include "deferred/online/query_string.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"

namespace lyric::internal {
namespace {

LyricSearchContent ContentOf(const zenmo::LyricCandidate& candidate) {
  return {.id = candidate.id,
          .uid = candidate.uid,
          .accesskey = candidate.accesskey,
          .singer = candidate.singer,
          .song = candidate.song,
          .reserved = {},
          .duration = candidate.duration,
          .score = candidate.score,
          .adjust = candidate.adjust};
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

void ReadReply(const LyricSearcherByHTTP::Done& done, NetworkErrorType type,
               const std::string& body) {
  if (type != NetworkErrorType::kReplied) {
    done(SearchDoneResult::kNoReply, {});
    return;
  }
  zenmo::LyricSearchResult reply;
  const SearchDoneResult result = zenmo::ParseSearchReply(body, &reply)
                                      ? ResultOf(reply.status)
                                      : SearchDoneResult::kUnreadable;
  std::vector<LyricSearchContent> contents;
  if (result == SearchDoneResult::kFound) {
    for (const auto& candidate : reply.candidates) contents.push_back(ContentOf(candidate));
  }
  done(result, contents);
}

}  // namespace

bool LyricSearcherByHTTP::RequestSearch(int request_id, bool manual, const std::wstring& keyword,
                                        base::TimeDelta duration, const base::MD5Digest& song_hash,
                                        Done done) {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config) return false;
  std::string query;
  AppendQueryInt("ver", 1, &query);
  AppendQueryText("man", manual ? "yes" : "no", &query);
  AppendQueryText("client", "pc", &query);
  AppendQueryText("keyword", url::EncodeURIComponent(base::WideToUTF8(keyword)), &query);
  AppendQueryInt("duration", static_cast<int>(duration.InMilliseconds()), &query);
  AppendQueryDigest("hash", song_hash, &query);
  return Request(request_id, config->GetSearchUrl(), FinishQuery(query),
                 "lyric::internal::LyricSearcherByHTTP::SearchLyricSafeCallbackOnVector",
                 base::Bind(ReadReply, std::move(done)));
}

}  // namespace lyric::internal
