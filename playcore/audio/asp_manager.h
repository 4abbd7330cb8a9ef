// The processing that every decoded block passes on its way to the renderer:
// the sing-along tap, the host's effects, equaliser, recordings, amplifier; and
// the source of the spectrum frames. One for the whole process.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "common/unknown.h"
#include "dsp/include/external_dsp_set.h"
#include "platform/base/lock.h"
#include "playcore/audio/branch_callback.h"
#include "playcore/audio/effect_list.h"
#include "playcore/audio/shared_slot.h"
#include "playcore/audio/spectrum_loop.h"

struct IMediaSample;
struct IReferenceClock;
struct WAVEFORMATEX;

namespace playcore {

class Equalizer;
class VolumeAmplifier;

class ASPManager : public zenmo::Implements<> {
 public:
  ASPManager();

  // --- For the player object, on any thread. ---

  // Each time it is switched on, all bands begin at 0 dB.
  void SetEqualizerEnabled(bool enabled);
  // Bands 0 to 30, -24 to 24 dB. Does nothing while the equaliser is off.
  void SetEqualizerBand(int band, float gain_db);
  void SetSpectrumEnabled(bool enabled) { spectrum_.SetEnabled(enabled); }
  // Null for none. The one before may still serve the block under way.
  void SetExternalDSP(IExternalDSPSet* dsp);

  // Records what is heard into a file until StopRecording, or for
  // `max_duration` (100 ns; 0: no limit). An id in use starts anew. E_FAIL when
  // the format is unknown or the file can't be made.
  HRESULT StartRecording(const std::wstring& path, int64_t max_duration, IUnknown* events,
                         int format, int id);
  // S_FALSE for an unknown id.
  HRESULT StopRecording(int id);

  // What the player tells: its position (100 ns), and its volume of 0 to 200.
  // What is above 100 is amplified here, the rest is the renderer's.
  void OnPosition(int64_t position);
  void OnVolumeChanged(int volume);

  // The slot gets (bands of each channel, channels, values per channel) on the
  // thread "ASPManager". It returns soon and doesn't call the manager.
  [[nodiscard]] SpectrumLoop::Signal::Connection ConnectSpectrumSlot(
      std::function<void(const float**, int, int)> slot) {
    return spectrum_.signal().Connect(std::move(slot));
  }

  // --- For the sing-along controller. A tap that has gone is no tap. ---

  void SetRecordSink(std::weak_ptr<BranchCallback> sink);

 private:
  SpectrumLoop spectrum_;
};

// The manager of this process. It is made on first use and goes with the last
// one who holds it: each player object does so all its life. Any thread.
scoped_refptr<ASPManager> GetASPManager();

}  // namespace playcore
