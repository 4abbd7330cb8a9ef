// The settings of the whole process: a host writes them, and whoever plays
// reads them at the moment of need.
//
// A host gets the one record from the export GetPlayerSettings, and filter
// libraries get its address when they are loaded. The accessors are compiled
// into the caller, so the order of the fields is part of the interface. Any
// thread may call them.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <utility>

#include "platform/base/time.h"

namespace base {
template <class T>
class LazyInstance;
}

struct ProxySettings {
  std::wstring address;
  int type = 2;  // 1 or 2 choose one of a network stream's two proxies
  bool enabled = false;
};

class PlayerSettings {
 public:
  // The defaults.
  static constexpr base::TimeDelta kBufferDuration = base::TimeDelta::FromSeconds(4);
  static constexpr base::TimeDelta kInitialBufferDuration = base::TimeDelta::FromSeconds(1);

  // Inside the player core only.
  static PlayerSettings* GetInstance();

  ProxySettings GetProxy() const { return Read(proxy_); }
  void SetProxy(ProxySettings proxy) { Write(proxy_, std::move(proxy)); }

  // How much sound a stream that is still arriving holds ready, and how much
  // of it before the first sound.
  base::TimeDelta GetBufferDuration() const { return Read(buffer_duration_); }
  void SetBufferDuration(base::TimeDelta span) { Write(buffer_duration_, span); }
  base::TimeDelta GetInitialBufferDuration() const { return Read(initial_buffer_duration_); }
  void SetInitialBufferDuration(base::TimeDelta span) { Write(initial_buffer_duration_, span); }

  std::wstring GetDataFolder() const { return Read(data_folder_); }
  void SetDataFolder(std::wstring folder) { Write(data_folder_, std::move(folder)); }

  bool GetCustomPresenter() const { return Read(custom_presenter_); }
  void SetCustomPresenter(bool use) { Write(custom_presenter_, use); }

  // How often a broken playback is taken up again; -1 is without limit.
  int GetRetryLimit() const { return Read(retry_limit_); }
  void SetRetryLimit(int limit) { Write(retry_limit_, limit); }

 private:
  friend class base::LazyInstance<PlayerSettings>;
  PlayerSettings();

  template <class T>
  T Read(const T& field) const {
    std::lock_guard hold(lock_);
    return field;
  }
  template <class T>
  void Write(T& field, T value) {
    std::lock_guard hold(lock_);
    std::swap(field, value);
  }

  ProxySettings proxy_;
  base::TimeDelta buffer_duration_ = kBufferDuration;
  base::TimeDelta initial_buffer_duration_ = kInitialBufferDuration;
  mutable std::mutex lock_;
  std::wstring data_folder_;
  bool custom_presenter_ = true;
  int retry_limit_ = -1;
};

// The export, also ordinal_10.
extern "C" PlayerSettings* GetPlayerSettings();
