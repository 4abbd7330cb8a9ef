/*
 * Downloads the lyrics of one song by giving the lyric storage a network context that passes its
 * requests on to an INetwork. Each reply comes back through a completion callback to the responser
 * that asked for it. When the search is over, a notification fulfils a promise, on which the
 * calling thread waits. The storage has to be initialised and told its folder and addresses before
 * it is asked for a song.
 */
#include "tests/whole_system/host/lyrics.h"

#include <future>

#include "common/unknown.h"
#include "deferred/include/lyric_config_manager.h"
#include "deferred/include/lyric_loader.h"
#include "deferred/include/lyric_storage.h"
#include "tests/whole_system/host/check.h"

namespace whole_host {
namespace {

// The curl pool has time limits of its own.
class NetworkContext : public zenmo::Implements<lyric::INetworkContext> {
 public:
  explicit NetworkContext(INetwork* network) : network_(network) {}

  bool HttpGet(const std::string& url, int, lyric::INetworkResponser* responser) override {
    return network_->NonblockingCUrlGet(url, 0, {}, AnswerTo(responser)) == kOk;
  }
  bool HttpPost(const std::string& url, int, const char* body, int length,
                lyric::INetworkResponser* responser) override {
    return network_->NonblockingCUrlPostData(url, {}, body, length, 0, AnswerTo(responser)) == kOk;
  }

 private:
  static constexpr zenmo::NetworkError kOk = zenmo::NetworkError::kOk;

  // The parameter is a counted reference and the callback keeps a copy, so the responser lives
  // until the reply comes, although the caller passed a bare pointer.
  static zenmo_network::HttpCompletion AnswerTo(scoped_refptr<lyric::INetworkResponser> responser) {
    return [responser](zenmo::NetworkError result, int32_t, const uint8_t* body, int32_t length) {
      using enum lyric::NetworkErrorType;
      responser->OnResponse(result == kOk ? kReplied : kNoReply,
                            reinterpret_cast<const char*>(body), length);
    };
  }

  const scoped_refptr<INetwork> network_;
};

struct LoadNotify : zenmo::Implements<lyric::LyricAutoLoadCompletedNotify> {
  void OnAutoLoadCompleted(int, int code, lyric::LyricFile* file, bool) override {
    // With any other code the path is empty and `file` isn't touched.
    path.set_value(code == lyric::kLyricFound ? file->GetPath() : base::FilePath());
  }

  std::promise<base::FilePath> path;
};

}  // namespace

base::FilePath DownloadLyrics(INetwork* network, const std::string& url, const std::wstring& song,
                              const base::FilePath& folder) {
  lyric::LyricStorage storage;
  storage.Init(zenmo::Make<NetworkContext>(network).get(), nullptr, nullptr,
               base::NewThreadTaskRunner("lyrics").get(),
               base::NewThreadTaskRunner("lyric folder").get(),
               base::NewThreadTaskRunner("languages").get());
  storage.config()->SetLyricFolder(folder.value());
  // The address has to end with "/", because the names are simply appended.
  storage.config()->SetSearchUrl(url + "search");
  storage.config()->SetDownloadUrl(url + "download");

  lyric::LyricAutoLoadInfo info;
  info.name = song;
  info.duration = base::TimeDelta::FromSeconds(2);
  const auto notify = zenmo::Make<LoadNotify>();
  std::future<base::FilePath> answer = notify->path.get_future();
  // Without a positive result it throws here, rather than wait below for a notice that may not
  // come.
  Check(storage.lyric_loader()->AutoLoadLyric(info, false, notify.get()) > 0, "asking for lyrics");
  const base::FilePath path = answer.get();
  // The shutdown comes before the check, so that it also happens when no lyrics were found and the
  // check throws.
  storage.ShutdownService();
  Check(!path.empty(), "finding the lyrics");
  return path;
}

}  // namespace whole_host
