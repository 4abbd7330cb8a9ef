#include "nettrans/file_transport/p2p/p2p_instance.h"

#include <algorithm>

#include "nettrans/file_transport/locked_exchange.h"

namespace zenmo_p2p {
namespace {

template <class T>
void Clear(T* out) {
  if (out) *out = T();
}

}  // namespace

P2PInstance::P2PInstance(INetwork* network, IKeyManager* keys, std::string machine_id)
    : network_(network), machine_id_(std::move(machine_id)) {
  if (keys) keys->GetKeyApplicant(key_applicant_.Receive());
}

P2PSettings P2PInstance::settings() const {
  std::lock_guard hold(mutex_);
  return settings_;
}

bool P2PInstance::SetConfig(const TransferConfig* config) {
  if (!config) return false;
  TransferConfig merged = *config;
  std::lock_guard hold(mutex_);
  for (auto address : {&TransferConfig::cloudBufferAddress, &TransferConfig::queryMP3DownloadUrl,
                       &TransferConfig::queryMVDownloadUrl}) {
    if ((merged.*address).empty()) merged.*address = settings_.config.*address;
  }
  settings_.config = std::move(merged);
  return true;
}

void P2PInstance::SetSessionActive(bool active) {
  LockedExchange(mutex_, settings_.session_active, active);
}

void P2PInstance::SetUploadLimit(int64_t limit) {
  LockedExchange(mutex_, settings_.upload_limit, limit == 0 ? P2PSettings::kNoLimit : limit);
}

void P2PInstance::SetUploadChannel(int32_t count) {
  if (count > 0) LockedExchange(mutex_, settings_.upload_channels, count);
}

void P2PInstance::SetLowMode(bool low) {
  SetObservedFlag(&P2PSettings::low_mode, low, &IP2PObserver::OnLowModeChanged);
}

void P2PInstance::SetSleep(bool sleep) {
  SetObservedFlag(&P2PSettings::sleep, sleep, &IP2PObserver::OnSleepChanged);
}

void P2PInstance::SetObservedFlag(bool P2PSettings::*flag, bool value,
                                  void (IP2PObserver::*changed)(bool)) {
  std::unique_lock hold(mutex_);
  if (std::exchange(settings_.*flag, value) == value) return;
  const scoped_refptr<IP2PObserver> observer = observer_;
  hold.unlock();
  if (observer) (observer.get()->*changed)(value);
}

void P2PInstance::SetMode(int32_t mode) {
  if (mode >= 0 && mode <= 2) LockedExchange(mutex_, settings_.mode, mode);
}

void P2PInstance::SetSourceCountLimit(int32_t count) {
  if (count > 0) LockedExchange(mutex_, settings_.source_count_limit, count);
}

void P2PInstance::SetUserInfo(int32_t user_id, const std::string& user_token, int32_t vip_type,
                              const std::string& vip_token, bool available_vip,
                              bool music_package_not_expired) {
  std::lock_guard hold(mutex_);
  settings_.user = {user_id,   user_token,    vip_type,
                    vip_token, available_vip, music_package_not_expired};
}

void P2PInstance::SetEnabled(bool enabled) { LockedExchange(mutex_, settings_.enabled, enabled); }

void P2PInstance::SetAreaCode(const std::string& area_code) {
  LockedExchange(mutex_, settings_.area_code, area_code);
}

void P2PInstance::SetObserver(IP2PObserver* observer) {
  LockedExchange(mutex_, observer_, observer);
}

void P2PInstance::SetStatCallback(std::function<void(const TP2PStat&)> finished) {
  LockedExchange(mutex_, stat_callback_, std::move(finished));
}

void P2PInstance::SetReadyCallback(std::function<void()> ready) {
  LockedExchange(mutex_, ready_callback_, std::move(ready));
}

void P2PInstance::SetLocateFileCallback(std::function<void(const Hash&)> locate) {
  LockedExchange(mutex_, locate_file_callback_, std::move(locate));
}

void P2PInstance::GetUploadTimes(int32_t* life_time, int32_t channel_times[3]) {
  if (channel_times) std::fill_n(channel_times, 3, 0);
  if (!life_time) return;
  std::lock_guard hold(mutex_);
  *life_time = static_cast<int32_t>((base::TimeTicks::Now() - upload_stat_since_).InSeconds());
}

void P2PInstance::GetSourcesUploadData(std::vector<PeerUploadRecord>* peers) { Clear(peers); }

void P2PInstance::ResetUploadStat() {
  LockedExchange(mutex_, upload_stat_since_, base::TimeTicks::Now());
}

void P2PInstance::GetSpeedStat(SpeedStat* stat) { Clear(stat); }

void P2PInstance::TakeCloudRequestInfos(std::vector<CloudRequestInfo>* requests) {
  Clear(requests);
}

void P2PInstance::GetUploadTimeStat(int64_t, int32_t, int32_t* can_use_time, int32_t* use_time) {
  Clear(can_use_time);
  Clear(use_time);
}

}  // namespace zenmo_p2p
