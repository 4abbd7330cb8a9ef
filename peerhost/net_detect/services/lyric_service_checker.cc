#include "peerhost/net_detect/services/lyric_service_checker.h"

#include "platform/base/numbers.h"

namespace zenmo::net_detect {

std::optional<LyricCandidate> LyricServiceChecker::Search() {
  const std::string request_url = config_.lyric_search_url + "?ver=1&man=yes&client=pc&keyword=" +
                                  url::EncodeURIComponent(config_.lyric_song_name) +
                                  "&duration=" + std::to_string(config_.lyric_song_duration) +
                                  "&hash=" + config_.lyric_song_hash;
  const std::optional<HttpResult> result = http_->Get(request_url, HttpWaiter::kKeepBody);
  if (!result) return std::nullopt;

  std::string error = HttpErrorText(*result);
  LyricSearchResult reply;
  if (error.empty()) ParseSearchReply(result->body, &reply);  // even a spoiled one is an answer
  if (reply.status == 500) error = "歌词服务响应异常,content.Status=500";
  Report("搜索歌词", request_url, error);
  if (!error.empty()) return std::nullopt;
  return reply.candidates.empty() ? LyricCandidate() : reply.candidates.front();
}

void LyricServiceChecker::Download(int32_t id, const std::string& accesskey) {
  const std::string request_url =
      config_.lyric_download_url + "?ver=1&client=pc&id=" + std::to_string(id) +
      "&accesskey=" + EncodeAccessKey(accesskey) + "&fmt=krc&charset=utf8";
  if (const auto result = http_->Get(request_url)) {
    Report("下载歌词", request_url, HttpErrorText(*result));
  }
}

void LyricServiceChecker::Report(const char* test, const std::string& request_url,
                                 const std::string& error) const {
  ReportServiceResult(on_result_, test, error,
                      ",song_name=" + config_.lyric_song_name +
                          ",song_hash=" + config_.lyric_song_hash +
                          ",song_duration=" + std::to_string(config_.lyric_song_duration) +
                          ",request_url=" + request_url);
}

}  // namespace zenmo::net_detect
