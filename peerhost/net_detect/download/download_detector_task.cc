#include "peerhost/net_detect/download/download_detector_task.h"

#include <system_error>
#include <utility>

#include "common/hash_text.h"
#include "peerhost/net_detect/download/download_detector.h"

using zenmo_network::NetDetectTextCallback;

bool DownloadDetectorTask::Start(const std::string& hash_text, int32_t app_id,
                                 scoped_refptr<INetwork> network, NetDetectTextCallback log) {
  base::MD5Digest hash;
  if (!zenmo::ParseHashText(hash_text, &hash)) return false;
  try {
    thread_ = std::thread(&DownloadDetectorTask::Run, this, hash, app_id, std::move(network),
                          std::move(log));
  } catch (const std::system_error&) {
    return false;
  }
  return true;
}

bool DownloadDetectorTask::Finish() {
  done_ = true;
  if (thread_.joinable()) thread_.join();
  return succeeded_;
}

void DownloadDetectorTask::Run(const base::MD5Digest& hash, int32_t app_id,
                               scoped_refptr<INetwork> network, const NetDetectTextCallback& log) {
  if (log) log(/*is_detail=*/false, "测试普通文件下载");
  zenmo_network::detail::DownloadDetector detector(std::move(network), hash, app_id, log);
  while (!done_ && detector.has_lookup_stage()) {
    if (detector.RunLookupStage()) {
      succeeded_ = detector.CheckSources(done_);
      break;
    }
  }
  detector.PrintSourceTable();
  ended_.Signal();
}
