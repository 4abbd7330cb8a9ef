// The slots that ICorePlayer and ICorePlayer2 have alike, and the making of either.
#pragma once

#include <algorithm>

#include "common/unknown.h"
#include "playcore/common/player_settings.h"
#include "playcore/engine/players/player_core.h"

namespace playcore {

// `Player` derives from this, and has `PlayerCore& core()`.
template <class Player, class... Interfaces>
class PlayerSlots : public zenmo::Implements<Interfaces...> {
 public:
  // For the exported factories. E_OUTOFMEMORY when the system gives no thread.
  template <class Interface, class... Args>
  static HRESULT Create(Interface** player, Args... args) {
    auto made = zenmo::Make<Player>(args...);
    // *player is written only on success. After E_OUTOFMEMORY it holds what the caller had put
    // there, and `made` gives up the new player.
    if (!made->engine().IsRunning()) return E_OUTOFMEMORY;
    *player = made.Detach();
    return S_OK;
  }

  void Play() override { engine().Play(); }
  void Pause() override { engine().Pause(); }
  void Stop() override { engine().Stop(); }
  void Seek(int64_t position) override { engine().Seek(position); }
  int64_t Reserved11() override { return 0; }
  // Out of range values are moved to the nearest end: 250 becomes 200 and -5 becomes 0.
  void SetVolume(int volume) override { engine().SetVolume(std::clamp(volume, 0, 200)); }
  int GetVolume() override { return engine().volume(); }
  // Any value but 0 mutes, -1 as well as 1.
  void SetMute(int mute) override { engine().SetMute(mute != 0); }
  bool GetMute() override { return engine().muted(); }
  // The top is 100 here, not 200 as for the volume.
  void SetBalance(int balance) override { engine().SetBalance(std::clamp(balance, 0, 100)); }
  int GetBalance() override { return engine().balance(); }
  void SelectAudioTrack(int track) override { engine().SelectAudioTrack(track); }

  int GetPlayInfo(PlayInfo* info) override {
    if (info) engine().GetPlayInfo(info);
    return 0;
  }
  int StartRecording(const wchar_t* path, int64_t max_duration, IUnknown* events, int format,
                     int id) override {
    // The engine gets an empty path in place of a null one.
    engine().StartRecording(path ? path : L"", max_duration, events, format, id);
    return 0;
  }
  int StopRecording(int id) override {
    engine().StopRecording(id);
    return 0;
  }
  void SetBufferDuration(int milliseconds) override {
    // Kept in the settings that all players share, not in this player's engine: what one player
    // sets, another reads back.
    PlayerSettings::GetInstance()->SetBufferDuration(
        base::TimeDelta::FromMilliseconds(milliseconds));
  }
  int64_t GetBufferDuration() override {
    return PlayerSettings::GetInstance()->GetBufferDuration().InMilliseconds();
  }

 protected:
  // The way of every slot that needs the engine. The cast is made at compile time and holds only
  // if `Player` derives from PlayerSlots<Player, ...>; no slot may run before the player's core is
  // built.
  AsyncPlaybackControl& engine() { return static_cast<Player*>(this)->core().engine(); }
};

}  // namespace playcore
