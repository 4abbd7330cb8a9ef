// The older player's faces for effects and devices: other slots before the same work.
#pragma once

#include "common/unknown.h"
#include "playcore/engine/players/player_core.h"
#include "playcore/include/older_player.h"

namespace playcore {

// Passes calls to the newer effects interface of the same PlayerCore, so it keeps no settings
// itself. What is set here is what the newer face reads back.
class OlderDSPConfig final : public zenmo::Implements<IDSPConfig> {
 public:
  OlderDSPConfig(IUnknown* player, PlayerCore* core) : ImplementsOn(player), core_(core) {}

  void SetPreamp(float gain) override { config().SetPreamp(gain); }
  float GetPreamp() override { return config().GetPreamp(); }
  void Reserved5(int value) override { config().Reserved5(value); }
  int Reserved6() override { return config().Reserved6(); }
  void Reserved7(float value) override { config().Reserved7(value); }
  // Slots without work behind them still have to be there, because a host calls by place in the
  // table: leaving one out would shift those that follow.
  void Reserved8(int, int) override {}
  void Reserved9(int, int* zero) override {
    // The caller gets a defined value even though nothing is looked up.
    if (zero) *zero = 0;
  }
  int Reserved10(int, int) override { return -1; }
  void Reserved11(int) override {}
  void Reserved12(int) override {}
  void Reserved13(int) override {}
  void EnableEqualizer(int enable) override { config().EnableEqualizer(enable); }
  void SetEqualizerBand(int band, float gain) override { config().SetEqualizerBand(band, gain); }
  void SetSpectrumEnabled(int enable) override { config().SetSpectrumEnabled(enable); }
  // The numbers in these names count slots of one interface, so 17 here is 11 there. Look up the
  // partner before adding another forward, and don't match by number.
  void Reserved17(int value) override { config().Reserved11(value); }
  void SetExternalDSPSet(IExternalDSPSet* set) override { config().SetExternalDSPSet(set); }

 private:
  // Fetched at each call and not in the constructor, since the owner may pass the address of a
  // core that isn't built yet.
  IDSPConfig2& config() { return core_->dsp_config(); }

  // Not owned; the player holds both this object and the core.
  PlayerCore* const core_;
};

// Device questions are answered here by index, because the newer interface knows devices by name
// only. Fades, proxy and video output go on unchanged to the newer face, whose checks of the
// arguments then count for these hosts too.
class OlderPlayerConfig final : public zenmo::Implements<IPlayerConfig> {
 public:
  OlderPlayerConfig(IUnknown* player, PlayerCore* core) : ImplementsOn(player), core_(core) {}

  int GetOutputDeviceIndices(int* indices, int max) override;
  int GetOutputDeviceNameByIndex(int index, wchar_t* buffer, int max_chars) override;
  int Reserved5(int, void* eight_zero_bytes, int) override;
  void GetSelectedOutputDevice(int* index, int* kind) override;
  bool SelectOutputDeviceByIndex(int index, int) override;
  void Reserved8(int value) override { config().Reserved8(value); }
  void Reserved9(int value) override { config().Reserved9(value); }
  void EnableAudioFading(int enable) override { config().EnableAudioFading(enable); }
  void SetFadingDuration(int fade_in, int fade_out) override {
    config().SetFadingDuration(fade_in, fade_out);
  }
  void SetProxy(const wchar_t* address, int type, uint8_t enabled) override {
    config().SetProxy(address, type, enabled);
  }
  void SetOutputOptions(const GUID* video_renderer, int kind) override {
    config().SetOutputOptions(video_renderer, kind);
  }
  void SetOutputFlag(uint8_t flag) override { config().SetOutputFlag(flag); }

 private:
  IPlayerConfig2& config() { return core_->player_config(); }

  PlayerCore* const core_;
};

}  // namespace playcore
