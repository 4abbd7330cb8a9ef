#include "deferred/online/lyric_searcher_by_http.h"

#include <utility>

#include "common/lyric_service_reply.h"
#include "deferred/online/network_response_helper.h"
#include "deferred/online/query_string.h"
#include "deferred/run_on.h"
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

}  // namespace lyric::internal
