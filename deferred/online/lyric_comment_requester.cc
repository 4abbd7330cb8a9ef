#include "deferred/online/lyric_comment_requester.h"

#include "common/hash_text.h"
#include "deferred/online/network_response_helper.h"
#include "deferred/online/query_string.h"
#include "platform/base/values.h"

namespace lyric::internal {

LyricCommentResquester::LyricCommentResquester(scoped_refptr<INetworkContext> network,
                                               scoped_refptr<base::SequencedTaskRunner> runner,
                                               std::string url)
    : network_(std::move(network)), runner_(std::move(runner)), url_(std::move(url)) {}

bool LyricCommentResquester::RequestCommentCount(const std::vector<base::MD5Digest>& hashes,
                                                 Done done) {
  if (hashes.empty()) return false;
  std::string list;
  for (const base::MD5Digest& hash : hashes) {
    if (!list.empty()) list += ",";
    list += base::MD5DigestToBase16(hash);
  }
  std::string query;
  AppendQueryText("r", "comments/getcommentsnum", &query);
  AppendQueryText("hash", list, &query);
  // Always posted, also when the reply comes on the runner.
  auto reply = [self = weak_factory_.GetWeakPtr(), runner = runner_, done = std::move(done)](
                   NetworkErrorType, const std::string& body) {
    runner->PostTask("lyric::internal::LyricCommentResquester::RequestCommentCountSafeCallback",
                     base::Bind(&LyricCommentResquester::OnCommentCountReply, self, done, body));
  };
  return HttpGet(network_.get(), url_ + "?" + FinishQuery(query), reply);
}

// {"00112233445566778899aabbccddeeff": 12, ...}; other members are skipped.
void LyricCommentResquester::OnCommentCountReply(const Done& done, const std::string& body) {
  Counts counts;
  std::unique_ptr<base::Value> root = base::JSONReader::Read(body);
  if (const base::DictionaryValue* object = root ? root->AsDictionary() : nullptr) {
    for (const auto& [name, value] : *object) {
      base::MD5Digest hash;
      int count;
      if (zenmo::ParseHashText(name, &hash) && value.GetAsInteger(&count)) {
        counts.emplace_back(hash, count);
      }
    }
  }
  done(counts);
}

}  // namespace lyric::internal
