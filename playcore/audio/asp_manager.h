// The processing that every decoded block passes on its way to the renderer:
// the sing-along tap, the host's effects, equaliser, recordings, amplifier; and
// the source of the spectrum frames. One for the whole process.
#pragma once

#include <boost/signals2/signal.hpp>
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "common/unknown.h"
#include "dsp/include/external_dsp_set.h"
#include "playcore/audio/branch_callback.h"
#include "playcore/audio/effect_list.h"
#include "playcore/audio/shared_slot.h"
#include "playcore/audio/spectrum_loop.h"

class Equalizer;
class VolumeAmplifier;
struct IMediaSample;
struct IReferenceClock;
struct WAVEFORMATEX;

class ASPManager : public zenmo::Implements<> {
 public:
  using SpectrumSignal = SpectrumLoop::Signal;

  ASPManager();

  // --- For the player object, on any thread. ---

  void SetEqualizerEnabled(bool enabled);
  // Nothing without an enabled equaliser. Bands 0 to 30, -24 to 24 dB.
  void SetEqualizerBand(int band, float gain_db);
  void SetSpectrumEnabled(bool enabled);
  // Null for none. The previous object may serve the block under way.
  void SetExternalDSP(IExternalDSPSet* dsp);

  // Records what is heard into a file until StopRecording, or for
  // `max_duration` (100 ns, 0: no limit). An id in use starts anew. E_FAIL when
  // the format is unknown or the file can't be made.
  HRESULT StartRecording(const std::wstring& path, int64_t max_duration, IUnknown* events,
                         int format, int id);
  // S_FALSE for an unknown id.
  HRESULT StopRecording(int id);

  // What the player tells: its position (100 ns), and its volume of 0 to 200;
  // what is above 100 is amplified here, the rest is the renderer's.
  void OnPosition(int64_t position);
  void OnVolumeChanged(int volume);
  // The slot gets (bands of each channel, channels, values per channel) on the
  // thread "ASPManager". It returns soon and doesn't call the manager.
  boost::signals2::connection ConnectSpectrumSlot(const SpectrumSignal::slot_type& slot);

  // --- For the sing-along controller. An expired tap is no tap. ---

  void SetRecordSink(std::weak_ptr<BranchCallback> sink);
};

// The manager of this process, made on first use. Any thread.
scoped_refptr<ASPManager> GetASPManager();

// Each player object calls both, in its constructor and its destructor. The
// last one to go releases the manager, and the next use makes a new one.
scoped_refptr<ASPManager> RetainASPManager();
void ReleaseASPManager();
