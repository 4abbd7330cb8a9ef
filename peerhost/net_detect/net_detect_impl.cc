#include "peerhost/net_detect/net_detect_impl.h"

#include <algorithm>
#include <optional>
#include <system_error>
#include <utility>

#include "common/hash_text.h"
#include "common/socket_address.h"
#include "peerhost/core/server_command.h"
#include "peerhost/net_detect/download/download_detector.h"
#include "peerhost/net_detect/services/login_requests.h"
#include "peerhost/net_detect/services/login_service_checker.h"
#include "peerhost/net_detect/services/lyric_service_checker.h"
#include "peerhost/net_detect/services/song_search_checker.h"
#include "platform/base/encodings.h"
#include "platform/base/strings.h"
#include "platform/win32/console_capture.h"

namespace zenmo_network::detail {
namespace {

using namespace zenmo::net_detect;
using Check = NetDetectCheckType;
using State = NetDetectCheckState;

constexpr int kWwwAttempts = 3;
constexpr int32_t kTestLoginTimeoutMs = 5000;  // the core sends it again after 3 s

const char* NatKindName(int32_t type) {
  switch (type) {
    case 0: return "外A";
    case 1: return "内A";
    case 2: return "内B";
    case 3: return "内C";
    case 4: return "外B";
    case 5:
    case 255: return "LAN";
    default: return "未知";
  }
}

}  // namespace

NetDetectImpl::NetDetectImpl(scoped_refptr<INetwork> network)
    : network_(std::move(network)), http_(network_, stop_.get_token()) {}

bool NetDetectImpl::Start(NetDetectTextCallback on_text, NetDetectStateCallback on_state,
                          int32_t flags, NetDetectConfig config) {
  if (worker_.joinable()) return false;
  on_text_ = std::move(on_text);
  on_state_ = std::move(on_state);
  flags_ = flags;
  config_ = std::move(config);
  try {
    worker_ = std::thread(&NetDetectImpl::Run, this);
  } catch (const std::system_error&) {
    return false;
  }
  return true;
}

void NetDetectImpl::Stop() {
  stop_.request_stop();
  if (worker_.joinable()) worker_.join();
}

void NetDetectImpl::Run() {
  const struct {
    NetDetectFlags flag;
    bool (NetDetectImpl::*run)();
    const char* closing_heading;
  } checks[] = {
      {kDetectWww, &NetDetectImpl::CheckWww, "检测 WWW 访问 结束"},
      {kDetectCloud, &NetDetectImpl::CheckCloudDownload, "检测云下载 结束"},
      {kDetectBasicInfo, &NetDetectImpl::CheckBasicInfo, "检测基本信息 结束"},
      {kDetectP2p, &NetDetectImpl::CheckP2pDownload, "检测 P2P 下载 结束"},
      {kDetectServices, &NetDetectImpl::CheckServices, "检测Zenmo服务 结束"},
  };
  for (const auto& check : checks) {
    if ((flags_ & check.flag) && !stopped() && (this->*check.run)()) Heading(check.closing_heading);
  }
  on_state_(stopped() ? Check::kStopped : Check::kFinished, State::kSucceeded, "");
}

bool NetDetectImpl::CheckWww() {
  constexpr char kName[] = "检测 WWW 访问";
  Heading(kName);
  if (config_.www_urls.empty()) {
    Heading(R"(检测 WWW 访问 失败,配置项"WWW_DETECT_URL_COUNT"为0)");
    return false;
  }
  std::vector<ResultRow> rows;
  for (const std::string& url : config_.www_urls) {
    bool answered = false;  // with any status
    for (int attempt = 0; attempt < kWwwAttempts && !answered; ++attempt) {
      const std::optional<HttpResult> result = http_.Get(url);
      if (!result) return false;
      answered = result->error == 0;
    }
    rows.push_back({url, answered});
    Detail("访问网站" + url + " " + ResultText(answered));
  }
  SendTable(Check::kWww, std::ranges::any_of(rows, &ResultRow::succeeded), kName, rows);
  return true;
}

bool NetDetectImpl::CheckCloudDownload() {
  if (!network_) return false;
  constexpr char kName[] = "检测 云下载";
  Heading(kName);
  const std::optional<HttpResult> result = http_.Download(config_.cloud_download_url);
  if (!result) return false;
  const ResultRow row{"歌曲云下载", result->error == 0 && result->status < 400};
  Detail(row.test + ResultText(row.succeeded));
  SendTable(Check::kCloud, row.succeeded, kName, {row});
  return true;
}

bool NetDetectImpl::CheckBasicInfo() {
  if (!network_) return false;
  Heading("");
  Heading("检测基本信息");
  Detail("客户端版本" + std::to_string(network_->GetClientVersion()));
  if (stopped()) return false;
  std::string report = ReportPublicAddress();
  if (stopped()) return false;
  report += CaptureConsoleOutput({"/usr/bin/uname", "-a"}, "运行 systeminfo.exe 失败");
  if (stopped()) return false;
  report += CaptureConsoleOutput({"/bin/ip", "route", "show", "table", "all"},
                                 "运行 route.exe print 失败");
  on_state_(Check::kBasicInfo, State::kSucceeded, report);
  return true;
}

bool NetDetectImpl::CheckP2pDownload() {
  constexpr char kName[] = "检测 P2P 下载";
  Heading("");
  Heading(kName);
  bool succeeded = false;
  if (base::MD5Digest hash; zenmo::ParseHashText(config_.p2p_hash, &hash)) {
    Heading("测试普通文件下载");
    DownloadDetector detector(network_, hash, config_.service.app_id, on_text_, stop_.get_token());
    succeeded = detector.Run();
  }
  SendTable(Check::kP2p, succeeded, kName, {{"p2p下载", succeeded}});
  return true;
}

// After a stop the checkers do nothing, and the table has the rows so far.
bool NetDetectImpl::CheckServices() {
  if (!network_) return false;
  constexpr char kName[] = "检测Zenmo服务";
  Heading("");
  Heading(kName);
  std::vector<ResultRow> rows;
  const ServiceResultCallback on_result = [&](const ResultRow& row, const std::string& detail) {
    rows.push_back(row);
    Detail(detail);
  };

  LyricServiceChecker lyrics(config_.service, &http_, on_result);
  if (const auto found = lyrics.Search()) lyrics.Download(found->id, found->accesskey);
  SongSearchChecker(config_.service, &http_, on_result).Run();
  if (!stopped()) {
    LoginServiceChecker logins(config_.service, network_.get(), &http_, on_result);
    logins.RunHttpLogins();
    logins.RunUdpLogins();
  }
  SendTable(Check::kServices, std::ranges::all_of(rows, &ResultRow::succeeded), kName, rows);
  return true;
}

std::string NetDetectImpl::ReportPublicAddress() {
  if (flags_ & kDetectTestLogin) TryStandaloneLogin();
  const std::string line = base::StringPrintf(
      "公网IP，端口，网络类型：%s:%d %s", zenmo::SockAddrToString(network_->GetPeerIP()).c_str(),
      static_cast<uint16_t>(network_->GetPeerPort()), NatKindName(network_->GetNatType()));
  Detail(line);
  return line;
}

std::string NetDetectImpl::CaptureConsoleOutput(const std::vector<std::string>& arguments,
                                                const char* failure) {
  std::optional<ConsoleCapture> capture = ConsoleCapture::Launch(arguments);
  if (!capture) {
    Detail(failure);
    return "";
  }
  const std::string output = base::WideToUTF8(base::SysNativeMBToWide(capture->ReadToEnd()));
  Detail(output);
  return output;
}

void NetDetectImpl::TryStandaloneLogin() {
  Detail("独立检测工具中尝试登陆...");
  const auto answer = transfer::SendCommandAndWait(
      *network_, kTestLoginUser, kLoginCommand,
      BuildTestLogin(network_.get(), ReadHardwareDigest()), kTestLoginTimeoutMs, stop_.get_token());
  Detail(answer ? "独立检测工具中登陆成功" : "独立检测工具中登陆失败");
}

void NetDetectImpl::SendTable(Check check, bool succeeded, const std::string& name,
                              const std::vector<ResultRow>& rows) const {
  on_state_(check, succeeded ? State::kSucceeded : State::kFailed,
            WriteResultTable(check, name, rows));
}

}  // namespace zenmo_network::detail
