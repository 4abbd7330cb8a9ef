/*
 * Passes blocks of sound through the record sink, the external DSP and the chain of effects, and
 * keeps the song's clock and spectrum in step. A filter takes a number from AddFilter or
 * AddBorrowingFilter, tells its format with NewSegment and then brings its blocks to
 * ProcessSample. The newest filter from AddFilter carries the song, with its recordings, clock and
 * spectrum; the sound effects serve one filter at a time, and borrowers come first. chain_lock_ is
 * held while a block is processed, whereas the player's settings reach the chain without waiting
 * for it.
 */
#include "playcore/audio/asp_manager.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "common/pcm_conversion.h"
#include "platform/base/at_exit.h"
#include "playcore/common/sample_tag.h"

namespace playcore {
namespace {

constexpr int kRecordingBitRate = 128;  // kilobits per second

// Guards Current() and the managers' player counts.
std::mutex current_lock;

// The one of this process.
base::WeakPtr<ASPManager>& Current() {
  // A weak pointer, so being listed here doesn't keep a manager alive.
  return *base::LazyInstance<base::WeakPtr<ASPManager>>::Get();
}

}  // namespace

ASPManager::ASPManager() : amplifier_(new VolumeAmplifier) { effects_.Add(amplifier_); }

// ---- The player object

void ASPManager::SetEqualizerEnabled(bool enabled) {
  base::AutoLock hold(equalizer_lock_);
  // Enabling twice keeps the equalizer that is there, with its gains. Disabling drops it, so the
  // next one starts afresh.
  if (enabled == static_cast<bool>(equalizer_)) return;
  if (enabled) {
    equalizer_ = new Equalizer;
    effects_.Add(equalizer_);
  } else {
    effects_.Remove(equalizer_.get());
    equalizer_ = nullptr;
  }
}

void ASPManager::SetEqualizerBand(int band, float gain_db) {
  base::AutoLock hold(equalizer_lock_);
  // A band set while the equalizer is off is not remembered.
  if (equalizer_) equalizer_->SetBand(band, gain_db);
}

HRESULT ASPManager::StartRecording(const std::wstring& path, int64_t max_duration, IUnknown* events,
                                   int format, int id) {
  // Comes before the new encoder is made, as both may write the same path. If no encoder can be
  // made, the old recording has ended all the same.
  StopRecording(id);
  scoped_refptr<Encoder> encoder =
      CreateEncoderForFormat(base::FilePath(path), format, kRecordingBitRate);
  if (!encoder) return E_FAIL;
  // The cast checks nothing: events must point to an IAsyncEventSink.
  scoped_refptr<RecordASP> recording =
      new RecordASP(std::move(encoder), max_duration, static_cast<IAsyncEventSink*>(events), id);
  effects_.Add(recording);
  base::AutoLock hold(recordings_lock_);
  recordings_[id] = std::move(recording);
  return S_OK;
}

HRESULT ASPManager::StopRecording(int id) {
  // Declared ahead of the lock on the chain, and so destroyed after that lock is released.
  // Completing the file then doesn't hold up the sound.
  decltype(recordings_)::node_type recording;
  {
    base::AutoLock hold(recordings_lock_);
    recording = recordings_.extract(id);
  }
  if (recording.empty()) return S_FALSE;
  effects_.Remove(recording.mapped().get());
  // The block under way is its last one. Then the file is completed here, and not
  // when somebody may write it anew.
  base::AutoLock hold(chain_lock_);
  return S_OK;
}

void ASPManager::SetExternalDSP(IExternalDSPSet* dsp) {
  // The number tells a new DSP from an old one even when it is allocated at the same address.
  // Setting the same one again changes nothing.
  if (external_dsp_.Get().set != dsp) external_dsp_.Set({dsp, ++external_dsp_count_});
}

// The amplifier only makes sound louder: a volume of 60 gives level 100, and 150 gives 150.
void ASPManager::OnVolumeChanged(int volume) { amplifier_->SetLevel(std::max(volume, 100)); }

// ---- The filters

int ASPManager::AddFilter() {
  const int filter = newest_filter_ = filter_count_++;
  song_clock_.Stop();
  spectrum_.Reset();
  return filter;
}

int ASPManager::AddBorrowingFilter() {
  base::AutoLock hold(chain_lock_);
  // Both kinds of filter draw from one count, so their numbers never clash. newest_filter_ stays
  // as it is, and so the song keeps its filter.
  const int filter = filter_count_++;
  borrowers_[filter] = {};
  return filter;
}

void ASPManager::RemoveFilter(int filter) {
  base::AutoLock hold(chain_lock_);
  borrowers_.erase(filter);
}

bool ASPManager::HasSoundEffects(int filter) const {
  // While there are borrowers, the first of them has the sound effects and the song has none. When
  // the last one is removed, they go back to the newest filter.
  return borrowers_.empty() ? IsNewest(filter) : filter == borrowers_.begin()->first;
}

bool ASPManager::Passes(int filter, const ASP& effect) const {
  // Recordings stay with the song even while a borrower has the equalizer and the amplifier.
  return effect.GetKind() == ASP::kRecording ? IsNewest(filter) : HasSoundEffects(filter);
}

ASPManager::Format ASPManager::ReadFormat(const WAVEFORMATEX* format) {
  if (!format) return {};
  return {.is_float = SampleTag(*format) == WAVE_FORMAT_IEEE_FLOAT,
          .channels = format->nChannels,
          .sample_rate = static_cast<int>(format->nSamplesPerSec),
          .bits_per_sample = format->wBitsPerSample};
}

void ASPManager::NewSegment(int filter, int64_t start, const WAVEFORMATEX* format,
                            scoped_refptr<IReferenceClock> clock) {
  base::AutoLock hold(chain_lock_);
  // The test must come first, as the brackets alone would enter the song's filter as a borrower.
  if (borrowers_.contains(filter)) borrowers_[filter] = ReadFormat(format);
  if (!IsNewest(filter)) return;
  format_ = ReadFormat(format);
  segment_start_ = start;
  // The record sink hears of the segment with its first block, in FeedRecordSink, and not here.
  tell_segment_ = true;
  song_clock_.NewSegment(start, clock);
  spectrum_.Reset();
  spectrum_.SetClock(std::move(clock));
}

// True when the block follows on from the last one with the same filter and DSP. At a break with
// wait above 0 it returns false and leaves the sample alone; the change is noted by then, so the
// next call can go on. A filter without sound effects never gets true, and its blocks are
// processed only once wait is 0 or less.
bool ASPManager::ProcessSample(int filter, IMediaSample* sample, int64_t wait, bool comes_again) {
  base::AutoLock hold(chain_lock_);
  const bool is_song = IsNewest(filter);
  const bool has_effects = HasSoundEffects(filter);
  if (!is_song && !has_effects) return false;
  const bool song_changes = is_song && std::exchange(last_filter_, filter) != filter;
  const bool effects_move =
      has_effects && std::exchange(last_with_sound_effects_, filter) != filter;
  // Taken once, so the number compared and the DSP that processes this block belong together.
  const ExternalDSP dsp = external_dsp_.Get();
  const bool dsp_changes =
      has_effects && std::exchange(last_external_dsp_, dsp.number) != dsp.number;
  // One branch is enough: for a new song FlushLocked also flushes the sound effects, if this
  // filter has them.
  if (song_changes) {
    FlushLocked(filter);
  } else if (effects_move) {
    FlushSoundEffects();
  } else if (dsp_changes && dsp.set) {
    dsp.set->Flush();
  }
  const bool goes_on = has_effects && !song_changes && !effects_move && !dsp_changes;
  if (!goes_on && wait > 0) return false;
  const Format& format = is_song ? format_ : borrowers_[filter];

  BYTE* data = nullptr;
  if (FAILED(sample->GetPointer(&data)) || format.FrameSize() == 0) return goes_on;
  // The room in the sample's buffer, to which the steps below may let the block grow; bytes is
  // what it holds now.
  const int size = sample->GetSize();
  int bytes = sample->GetActualDataLength();
  int64_t start = 0, end = 0;
  if (FAILED(sample->GetTime(&start, &end))) start = 0;

  const bool is_float = format.is_float && format.bits_per_sample == 32;
  // Effects take integer samples, so 32-bit floats are converted in place here and back at the
  // end, by the length the block has then.
  if (is_float) zenmo::ConvertPcmSamples(data, bytes / 4, 32, true, data, 32, false);
  // A block that comes again skips the sink and the external DSP, but still passes through the
  // chain.
  if (is_song && !comes_again) bytes = FeedRecordSink(data, bytes, size, start + wait);
  IExternalDSPSet* const host_effects = has_effects && !comes_again ? dsp.set.get() : nullptr;
  bytes = ApplyEffects(filter, format, host_effects, data, bytes, size);
  sample->SetActualDataLength(bytes);
  // The spectrum gets what the effects have made of the block, and must get it before the samples
  // turn back into floats.
  if (const auto buffer = spectrum_.buffer(); buffer && is_song && bytes > 0) {
    buffer->Write(data, bytes / format_.FrameSize(), format_.channels, format_.bits_per_sample,
                  format_.sample_rate, start);
  }
  if (is_float) zenmo::ConvertPcmSamples(data, bytes / 4, 32, false, data, 32, true);
  return goes_on;
}

int ASPManager::FeedRecordSink(void* data, int bytes, int size, int64_t sample_start) {
  const std::shared_ptr<BranchCallback> sink = record_sink_.Get().lock();
  if (std::exchange(tell_segment_, false) && sink) sink->NewStream(segment_start_);
  if (!sink) return bytes;
  // How far this block lies ahead of what is heard: a segment start of 100, a sample start of 30
  // and a place of 110 give 20. Without a running clock the segment's start stands in for the
  // place, and a late block gets 0.
  const int64_t heard = song_clock_.Now().value_or(SongTime{segment_start_}).place;
  const int64_t offset = std::max<int64_t>(segment_start_ + sample_start - heard, 0);
  const int frames = sink->Receive(data, bytes / format_.FrameSize(), format_.bits_per_sample / 8,
                                   format_.channels, format_.sample_rate, offset);
  // The sink may answer with more or fewer frames; the bounds keep the length within the buffer.
  return std::clamp(frames * format_.FrameSize(), 0, size);
}

int ASPManager::ApplyEffects(int filter, const Format& format, IExternalDSPSet* host_effects,
                             void* data, int bytes, int size) {
  if (host_effects) {
    int answered = bytes;
    host_effects->Process(data, bytes, data, &answered, format.sample_rate, format.channels,
                          format.bits_per_sample, 0);
    bytes = std::clamp(answered, 0, size);
  }
  // An effect that is removed during the loop still gets this block, which is why StopRecording
  // waits for chain_lock_.
  const auto effects = effects_.Get();
  for (const scoped_refptr<ASP>& effect : *effects) {
    if (!Passes(filter, *effect)) continue;
    // Each effect starts from the length that the one before it has left.
    effect->Process(data, &bytes, format.sample_rate, format.channels, format.bits_per_sample);
  }
  return bytes;
}

void ASPManager::Flush(int filter) {
  base::AutoLock hold(chain_lock_);
  FlushLocked(filter);
}

// For callers that hold chain_lock_, as ProcessSample does. The song's part and the effects' part
// are tested apart, since two filters may have them.
void ASPManager::FlushLocked(int filter) {
  if (IsNewest(filter)) {
    if (const auto sink = record_sink_.Get().lock()) sink->Flush();
    spectrum_.Reset();
  }
  if (HasSoundEffects(filter)) FlushSoundEffects();
}

// Recordings are reset with the others, which means nothing to them.
void ASPManager::FlushSoundEffects() {
  if (const auto dsp = external_dsp_.Get().set) dsp->Flush();
  const auto effects = effects_.Get();
  for (const scoped_refptr<ASP>& effect : *effects) effect->Reset();
}

void ASPManager::Run(int filter, int64_t start_time) {
  base::AutoLock hold(chain_lock_);
  if (!IsNewest(filter)) return;
  song_clock_.Run(start_time);
  spectrum_.Run(start_time);
}

void ASPManager::Pause(int filter) {
  base::AutoLock hold(chain_lock_);
  if (!IsNewest(filter)) return;
  song_clock_.Pause();
  spectrum_.Pause();
}

void ASPManager::Stop(int filter) {
  base::AutoLock hold(chain_lock_);
  // An older filter may stop after its successor has started, and mustn't stop the successor's
  // clock.
  if (!IsNewest(filter)) return;
  song_clock_.Stop();
  spectrum_.Pause();
}

// ---- The one of this process

scoped_refptr<ASPManager> GetASPManager() {
  // Held from the look to the entry, so two threads can't each make a manager.
  std::lock_guard hold(current_lock);
  scoped_refptr<ASPManager> manager = Current().Lock();
  if (!manager) {
    manager = new ASPManager;
    Current() = manager->GetWeakPtr();
  }
  return manager;
}

void ASPManager::AddPlayer() {
  std::lock_guard hold(current_lock);
  // The last one before may have gone since GetASPManager.
  if (players_++ == 0) Current() = GetWeakPtr();
}

void ASPManager::RemovePlayer() {
  std::lock_guard hold(current_lock);
  // The last player takes the manager off the list even if filters still hold it, and the next
  // GetASPManager makes a new one. Whoever fetched this one earlier puts it back with AddPlayer.
  if (--players_ == 0) Current() = {};
}

}  // namespace playcore
