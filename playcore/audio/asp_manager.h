// The processing that every decoded block passes on its way to the renderer:
// the sing-along tap, the host's effects, equaliser, recordings, amplifier; and
// the source of the spectrum frames. One for the whole process.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "dsp/include/external_dsp_set.h"
#include "platform/base/lock.h"
#include "platform/base/weak_ptr.h"
#include "platform/graph/interfaces.h"
#include "playcore/audio/branch_callback.h"
#include "playcore/audio/effect_list.h"
#include "playcore/audio/effects/equalizer.h"
#include "playcore/audio/effects/volume_amplifier.h"
#include "playcore/audio/record_asp.h"
#include "playcore/audio/shared_slot.h"
#include "playcore/audio/song_clock.h"
#include "playcore/audio/spectrum/spectrum_loop.h"

namespace playcore {

class ASPManager : public base::RefCountedThreadSafe<ASPManager> {
 public:
  ASPManager();
  base::WeakPtr<ASPManager> GetWeakPtr() const { return weak_factory_.GetWeakPtr(); }

  // --- For the player object, on any thread. ---

  // Each player counts itself as long as it lives.
  void AddPlayer();
  void RemovePlayer();

  // Each time it is switched on, all bands begin at 0 dB.
  void SetEqualizerEnabled(bool enabled);
  // Bands 0 to 30, -24 to 24 dB. Does nothing while the equaliser is off.
  void SetEqualizerBand(int band, float gain_db);
  void SetSpectrumEnabled(bool enabled) { spectrum_.SetEnabled(enabled); }
  // Null for none. The one before may still serve the block under way.
  void SetExternalDSP(IExternalDSPSet* dsp);

  // Records what is heard into a file until StopRecording, or for
  // `max_duration` (100 ns; 0: no limit). An id in use starts anew. E_FAIL when
  // the format is unknown or the file can't be made. `events`, which may be null, is
  // an IAsyncEventSink.
  HRESULT StartRecording(const std::wstring& path, int64_t max_duration, IUnknown* events,
                         int format, int id);
  // S_FALSE for an unknown id.
  HRESULT StopRecording(int id);

  // The player's volume, of 0 to 200. What is above 100 is amplified here, the rest is the
  // renderer's.
  void OnVolumeChanged(int volume);

  // The slot gets (spectrum of each channel, channels, values in each) on the
  // thread "ASPManager". It returns soon and doesn't call the manager.
  [[nodiscard]] SpectrumLoop::Signal::Connection ConnectSpectrumSlot(
      std::function<void(const float**, int, int)> slot) {
    return spectrum_.signal().Connect(std::move(slot));
  }

  // --- For the sing-along controller. A tap that has gone is no tap. ---

  void SetRecordSink(std::weak_ptr<BranchCallback> sink) { record_sink_.Set(std::move(sink)); }
  std::optional<SongTime> GetSongTime() { return song_clock_.Now(); }

  // --- For the filters in the graphs. ---

  // Answers the number by which the filter names itself below. Only the newest
  // filter is heard there, also when it has gone and an older graph plays on.
  int AddFilter();
  // The same for the filter of a graph that writes a file. Until RemoveFilter it has the
  // host's effects, equaliser and amplifier, and the song goes without them; record sink,
  // recordings and spectrum stay with the song. Of several the oldest has them.
  int AddBorrowingFilter();
  void RemoveFilter(int filter);
  // On the streaming thread: what follows begins at `start` of the song, and
  // has the format given.
  void NewSegment(int filter, int64_t start, const WAVEFORMATEX* format,
                  scoped_refptr<IReferenceClock> clock);
  // On the streaming thread: changes the sample, and maybe its length. Sound that lasts `wait`
  // (100 ns) still waits in effects, and is heard first.
  //
  // False when the host's effects aren't with this filter, or others than before: what waited in
  // those is lost. If anything did, the sample stays as it is, and comes after that sound, which
  // `comes_again` and passes only our own effects.
  bool ProcessSample(int filter, IMediaSample* sample, int64_t wait = 0, bool comes_again = false);
  // What comes next doesn't belong to what came before.
  void Flush(int filter);
  void Run(int filter, int64_t start_time);
  void Pause(int filter);
  void Stop(int filter);

 private:
  friend class base::RefCountedThreadSafe<ASPManager>;

  struct Format {
    bool is_float = false;
    int channels = 0;
    int sample_rate = 0;
    int bits_per_sample = 0;

    int FrameSize() const { return bits_per_sample / 8 * channels; }
  };

  struct ExternalDSP {
    scoped_refptr<IExternalDSPSet> set;
    int number = 0;  // an address may serve again
  };

  ~ASPManager() = default;

  static Format ReadFormat(const WAVEFORMATEX* format);
  bool IsNewest(int filter) const { return filter == newest_filter_; }
  bool HasSoundEffects(int filter) const;
  // Whether the filter's blocks pass this entry of the effect list.
  bool Passes(int filter, const ASP& effect) const;
  void FlushLocked(int filter);
  void FlushSoundEffects();
  // Both answer how many bytes the block has then, at most `size`.
  int FeedRecordSink(void* data, int bytes, int size, int64_t sample_start);
  int ApplyEffects(int filter, const Format& format, IExternalDSPSet* host_effects, void* data,
                   int bytes, int size);

  EffectList effects_;
  const scoped_refptr<VolumeAmplifier> amplifier_;
  SharedSlot<ExternalDSP> external_dsp_;
  std::atomic<int> external_dsp_count_{0};
  SharedSlot<std::weak_ptr<BranchCallback>> record_sink_;
  SongClock song_clock_;
  std::atomic<int> filter_count_{0};    // of both kinds
  std::atomic<int> newest_filter_{-1};  // of a song, or negative

  base::Lock equalizer_lock_;
  scoped_refptr<Equalizer> equalizer_;  // null while it is off

  base::Lock recordings_lock_;
  std::map<int, scoped_refptr<RecordASP>> recordings_;  // by their ids

  // Held while a block is processed. Nobody else wants it then, but for a new
  // graph that takes over, a borrower, and a flush. Who is the newest filter is asked
  // under it: once that one has told its format, no block of another comes.
  base::Lock chain_lock_;
  Format format_;
  int last_filter_ = 0;
  std::map<int, Format> borrowers_;  // the oldest comes first
  int last_with_sound_effects_ = 0;
  int last_external_dsp_ = 0;
  int64_t segment_start_ = 0;
  bool tell_segment_ = false;  // the record sink doesn't know of it yet

  SpectrumLoop spectrum_;
  int players_ = 0;
  base::WeakPtrFactory<ASPManager> weak_factory_{this};
};

// The manager of this process, made on first use. Any thread. When the last
// player has gone, the next one begins with a new manager.
scoped_refptr<ASPManager> GetASPManager();

}  // namespace playcore
