// "PeerHostShareData", where a host reads the running service's process id.
#pragma once

namespace transfer {

// Tells it for as long as the object lives.
class ShareData {
 public:
  ShareData();
  ShareData(const ShareData&) = delete;
  ShareData& operator=(const ShareData&) = delete;
  ~ShareData();

  // 0 when no service has told one. That of a service which crashed stays, so a
  // refused connection is worth a few more tries, and then means that none runs.
  static int GetServicePid();
};

}  // namespace transfer
