#include "peerhost/bandwidth_test/download_bandwidth.h"

#include <atomic>

#include "platform/base/logging.h"
#include "platform/base/settings.h"

namespace zenmo_network {
namespace {

constexpr char kTestFile[] = "/M01/200k/00/6C/E4/006CE4BE908DD5918214ED0B833A9563.mp3";
constexpr uint32_t kTestFileKilobytes = 200;
constexpr int32_t kPlainBody = 1;
constexpr int kDownloadSteps = 5;

std::atomic<int> g_steps{0};

}  // namespace

std::string GetContentHost() { return base::GetSetting("CONTENT_HOST", ""); }

int DownloadBandwidthTest::GetSpeed() const { return times_->PerSecond(kTestFileKilobytes); }

void DownloadBandwidthTest::OnDownloadTest() {
  if (++g_steps > kDownloadSteps) return Report(GetSpeed());
  if (stop_token().stop_requested()) return;
  const std::string host = GetContentHost();
  if (host.empty()) {
    LOG(WARNING) << "nothing is downloaded: CONTENT_HOST isn't set";
    return Report(GetSpeed());
  }
  if (network_) Download(host);
  PostStep([this] { OnDownloadTest(); }, waits().after_download);
}

void DownloadBandwidthTest::Download(const std::string& host) {
  const auto on_downloaded = [times = times_, start = base::TimeTicks::Now()](
                                 zenmo::NetworkError result, int32_t status, const uint8_t*,
                                 int32_t) {
    // An error page arrives as a success, too, and much sooner than the file.
    if (result != zenmo::NetworkError::kOk || status < 200 || status > 299) return;
    times->Add(static_cast<uint32_t>((base::TimeTicks::Now() - start).InMilliseconds()));
  };
  network_->NonblockingCUrlGet("http://" + host + kTestFile, kPlainBody, {}, on_downloaded);
}

}  // namespace zenmo_network
