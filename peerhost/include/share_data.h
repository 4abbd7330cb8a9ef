// "PeerHostShareData", where a host reads the running service's process id.
#pragma once

namespace transfer {

class ShareData {
 public:
  ShareData() = default;
  ShareData(const ShareData&) = delete;
  ShareData& operator=(const ShareData&) = delete;
  ~ShareData();

  // Tells this process's id for as long as the object lives. False when there is no
  // room for it; that may change.
  bool Publish();

  // 0 when no service has told one. That of a service which crashed stays, so a
  // refused connection is worth a few more tries, and then means that none runs.
  static int GetServicePid();
};

}  // namespace transfer
