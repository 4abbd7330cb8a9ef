// Hears when something else than the player changes the volume of its sound.
#pragma once

#include <atomic>

#include "common/unknown.h"
#include "playcore/common/signal.h"

namespace playcore {

// What a system with a volume for each program tells of it, on any thread.
struct IAudioSessionEvents : IUnknown {
  static constexpr IID kIid = GUID::Parse("24918ACC-64B3-37C1-8CA9-74A66E9957A8");

  virtual HRESULT OnDisplayNameChanged(const wchar_t* name, const GUID* context) = 0;
  virtual HRESULT OnIconPathChanged(const wchar_t* path, const GUID* context) = 0;
  virtual HRESULT OnSimpleVolumeChanged(float volume, BOOL muted, const GUID* context) = 0;
  virtual HRESULT OnChannelVolumeChanged(DWORD channels, const float* volumes, DWORD changed,
                                         const GUID* context) = 0;
  virtual HRESULT OnGroupingParamChanged(const GUID* group, const GUID* context) = 0;
  virtual HRESULT OnStateChanged(int state) = 0;
  virtual HRESULT OnSessionDisconnected(int reason) = 0;

 protected:
  ~IAudioSessionEvents() = default;
};

// It is registered with no session, by design: the player doesn't follow the system's mixer.
class VolumeNotify : public zenmo::Implements<IAudioSessionEvents> {
 public:
  // The percentages before and after, 0 to 100; the first one counts from 0.
  using VolumeSignal = Signal<int, int>;
  [[nodiscard]] VolumeSignal::Connection Connect(std::function<void(int, int)> listener) {
    return volume_changed_.Connect(std::move(listener));
  }

  HRESULT OnSimpleVolumeChanged(float volume, BOOL, const GUID*) override {
    const int percent = static_cast<int>(volume * 100);
    const int before = last_percent_.exchange(percent);
    if (before != percent) volume_changed_.Emit(before, percent);
    return S_OK;
  }
  HRESULT OnDisplayNameChanged(const wchar_t*, const GUID*) override { return S_OK; }
  HRESULT OnIconPathChanged(const wchar_t*, const GUID*) override { return S_OK; }
  HRESULT OnChannelVolumeChanged(DWORD, const float*, DWORD, const GUID*) override { return S_OK; }
  HRESULT OnGroupingParamChanged(const GUID*, const GUID*) override { return S_OK; }
  HRESULT OnStateChanged(int) override { return S_OK; }
  HRESULT OnSessionDisconnected(int) override { return S_OK; }

 private:
  VolumeSignal volume_changed_;
  std::atomic<int> last_percent_{0};
};

}  // namespace playcore
