// One run of the network diagnosis: web sites, a cloud download, the machine's basic facts, a
// download from peers, and the lyric, search and login services, in this order.
#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "nettrans/include/network.h"
#include "peerhost/net_detect/http_waiter.h"
#include "peerhost/net_detect/net_detect_config.h"
#include "peerhost/net_detect/net_detect_report.h"
#include "platform/base/ref_counted.h"

namespace zenmo_network::detail {

// One thread owns it. The callbacks come from other threads, some under a lock: they only post,
// and none comes after the run's end notice.
class NetDetectImpl {
 public:
  // Without a network object, web sites and peers fail and the other checks are left out.
  explicit NetDetectImpl(scoped_refptr<INetwork> network);
  ~NetDetectImpl() { Stop(); }

  // An object runs once. False while it has a worker, and when it can't get one.
  bool Start(NetDetectTextCallback on_text, NetDetectStateCallback on_state, int32_t flags,
             NetDetectConfig config);
  // Returns when the end notice has been given. It waits for nothing in the network, but for a
  // console program.
  void Stop();

 private:
  void Run();

  // Each tells whether it came to its end.
  bool CheckWww();
  bool CheckCloudDownload();
  bool CheckBasicInfo();
  bool CheckP2pDownload();
  bool CheckServices();

  // These give their share of the basic information.
  std::string ReportPublicAddress();
  std::string CaptureConsoleOutput(const std::vector<std::string>& arguments, const char* failure);
  void TryStandaloneLogin();

  bool stopped() const { return stop_.stop_requested(); }
  void Heading(const std::string& text) const { on_text_(false, text); }
  void Detail(const std::string& text) const { on_text_(true, text); }
  void SendTable(NetDetectCheckType check, bool succeeded, const std::string& name,
                 const std::vector<ResultRow>& rows) const;

  const scoped_refptr<INetwork> network_;
  std::stop_source stop_;
  zenmo::net_detect::HttpWaiter http_;
  NetDetectTextCallback on_text_;
  NetDetectStateCallback on_state_;
  int32_t flags_ = 0;
  NetDetectConfig config_;
  std::thread worker_;
};

}  // namespace zenmo_network::detail
