#include "peerhost/net_detect/services/song_search_checker.h"

#include <string>

#include "platform/base/numbers.h"

namespace zenmo::net_detect {

void SongSearchChecker::Run() {
  const std::string& keyword = config_.song_search_keyword;
  const std::string request_url =
      config_.song_search_url + "?keyword=" + url::EncodeURIComponent(keyword) +
      "&page=1&pagesize=40&filter=0&bitrate=0&isfuzzy=0&tag=em&inputtype=0&platform=PcFilter"
      "&userid=0&clientver=0&iscorrection=0";
  if (const auto result = http_->Get(request_url)) {
    ReportServiceResult(on_result_, "歌曲搜索", HttpErrorText(*result),
                        ",keyword=" + keyword + ",request_url=" + request_url);
  }
}

}  // namespace zenmo::net_detect
