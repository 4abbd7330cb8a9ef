// Fetches one lyric from the lyric service and stores it as a KRC file.
#pragma once

#include <functional>
#include <string>

#include "deferred/include/lyric_file.h"
#include "deferred/online/lyric_service_requester.h"

namespace lyric::internal {

class LyricDownloaderByHTTP : public LyricServiceRequester {
 public:
  // `no_reply` tells that the network had no answer at all. The file is null
  // unless the lyric was stored.
  using Done = std::function<void(bool no_reply, const scoped_refptr<LyricFile>& file)>;

  // What the service knows a lyric by, and the offset that it comes with.
  struct Lyric {
    int id;
    std::string accesskey;
    base::TimeDelta adjust;
  };

  using LyricServiceRequester::LyricServiceRequester;

  // Any thread. True: `done` is called once, on the runner, unless Shutdown
  // comes first. False: nothing was sent, and it isn't called.
  //
  // The lyric replaces a file at `target`; where that can't be, "target(1)" and
  // so on follow.
  bool RequestDownload(int request_id, const Lyric& lyric, const base::FilePath& target, Done done);
};

}  // namespace lyric::internal
