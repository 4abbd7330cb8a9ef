/*
 * Sends one signed JSON request for each song hash and turns the reply into a language number.
 * Request builds the body from the configuration and posts it; the network's answer is moved to
 * the runner, where OnResponse parses it and calls `done`. Configuration and requester are held
 * weakly, so a reply that comes too late is dropped.
 */
#include "deferred/language/song_language_requester.h"

#include "deferred/language/song_languages.h"
#include "deferred/online/network_response_helper.h"
#include "platform/base/values.h"

namespace lyric::internal {
namespace {

constexpr int kTimeoutMs = 30'000;

// Signed by "key", the MD5 of what else is in the body and a text that host and
// service share.
std::string MakeBody(LyricConfigManager& config, const base::MD5Digest& song_hash) {
  const int app_id = config.GetAppId();
  const int version = config.GetClientVersion();
  // Read once, since the same second has to stand in "clienttime" and in the signed text.
  const int now = static_cast<int>(base::Time::Now().ToTimeT());
  base::DictionaryValue song;
  song.SetInteger("audio_id", 0);
  song.SetString("hash", base::MD5DigestToBase16(song_hash));
  base::ListValue songs;
  songs.Append(std::move(song));
  base::DictionaryValue request;
  request.SetInteger("appid", app_id);
  request.SetInteger("clientver", version);
  request.SetString("mid", config.GetMid());
  request.SetInteger("clienttime", now);
  // The parts are joined without separators, in this order: with app id 10, the text "K", version
  // 20 and time 1700000000 the MD5 is taken of "10K201700000000". The "mid" and the song aren't
  // part of it.
  request.SetString("key", base::MD5String(std::to_string(app_id) + config.GetSongLanguageKey() +
                                           std::to_string(version) + std::to_string(now)));
  request.Set("data", std::move(songs));
  std::string body;
  base::JSONWriter::Write(request, &body);
  return body;
}

// {"status": 1, "data": [{"language": "..."}]}
bool ParseReply(const std::string& body, std::wstring* language) {
  std::unique_ptr<base::Value> root = base::JSONReader::Read(body);
  const base::DictionaryValue* object = root ? root->AsDictionary() : nullptr;
  int status;
  const base::ListValue* data;
  const base::DictionaryValue* song;
  // The order matters: the locals have no value until their getter has succeeded, and `&&` stops
  // at the first that fails. Only entry 0 is read, because one song was asked for; an empty list
  // counts as a failure.
  return object && object->GetInteger("status", &status) && status == 1 &&
         object->GetList("data", &data) && data->GetDictionary(0, &song) &&
         song->GetString("language", language);
}

}  // namespace

SongLanguageResquester::SongLanguageResquester(scoped_refptr<INetworkContext> network,
                                               base::WeakPtr<LyricConfigManager> config,
                                               scoped_refptr<base::SequencedTaskRunner> runner)
    : network_(std::move(network)), config_(std::move(config)), runner_(std::move(runner)) {}

bool SongLanguageResquester::Request(const base::MD5Digest& song_hash, Done done) {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config || !network_) return false;
  auto responser = zenmo::Make<NetworkResponseHelper>(
      [self = weak_factory_.GetWeakPtr(), done = std::move(done)](NetworkErrorType type,
                                                                  const std::string& body) {
        // Runs wherever the network calls back. The reference keeps runner_ alive until the task
        // is posted.
        scoped_refptr<SongLanguageResquester> requester = self.Lock();
        if (!requester) return;
        requester->runner_->PostTask(
            "lyric::internal::SongLanguageResquester::SongLanguageRequestSafeCallback",
            base::Bind(&SongLanguageResquester::OnResponse, self, done, type, body));
      });
  const std::string body = MakeBody(*config, song_hash);
  // `body` ends with this method, so its bytes can be read through this pointer only until then.
  return network_->HttpPost(config->GetSongLanguageUrl(), kTimeoutMs, body.data(),
                            static_cast<int>(body.size()), responser.get());
}

void SongLanguageResquester::OnResponse(const Done& done, NetworkErrorType type,
                                        const std::string& body) {
  std::wstring name;
  bool ok = type == NetworkErrorType::kReplied && ParseReply(body, &name);
  // A reply with "粤语" gives true and 1. A name that isn't in the table gives true and 31, which
  // the loader stores like any other language; a failed request gives false and 31, which it
  // doesn't store.
  done(ok, ok ? GetSongLanguageByName(name) : kOtherLanguage);
}

}  // namespace lyric::internal
