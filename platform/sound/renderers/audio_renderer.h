// The system's audio renderer: a filter that plays on a PCM device.
#pragma once

#include <mutex>

#include "platform/graph/base_renderer.h"
#include "platform/graph/renderer_interfaces.h"
#include "platform/sound/pcm_queue.h"
#include "platform/sound/pcm_stream.h"
#include "platform/sound/renderers/sound_clock.h"

namespace sound {

// The first sample of a segment waits for its time, all others follow it without
// a gap, whatever their times say. Sound before time 0 isn't played. The renderer
// offers the graph's clock, a SoundClock.
//
// The device is open from Run to Stop. While it is gone the renderer connects
// all the same, but Run fails. Each failure reports EC_SNDDEV_OUT_ERROR.
class AudioRenderer
    : public zenmo::ImplementsOn<base_classes_port::BaseRenderer, IBasicAudio, IAMDirectSound>,
      private PcmSource {
 public:
  // Only the class CLSID_DSoundRender answers IAMDirectSound.
  AudioRenderer(REFCLSID clsid, std::shared_ptr<PcmDevice> device);
  ~AudioRenderer() override;

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT SetMediaType(const MediaType* type) override;
  HRESULT GetSampleTimes(IMediaSample* sample, REFERENCE_TIME* start, REFERENCE_TIME* end) override;
  HRESULT DoRenderSample(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  base::TimeDelta GetUnplayed() override;
  HRESULT BeginFlush() override;

  // Inside a segment it is what is heard, also while the clock is ahead of that.
  HRESULT StreamTime(REFERENCE_TIME* out) override;
  HRESULT Run(REFERENCE_TIME start) override;
  HRESULT Pause() override;
  HRESULT Stop() override;

  // IBasicAudio. The values are the user's: they stay from device to device.
  HRESULT put_Volume(LONG volume) override;
  HRESULT get_Volume(LONG* out) override;
  HRESULT put_Balance(LONG balance) override;
  HRESULT get_Balance(LONG* out) override;

  // IAMDirectSound: the renderer is heard whatever window has the focus.
  HRESULT GetFocusWindow(HWND* window, BOOL* mixes_when_unfocused) override;

 private:
  // PcmSource
  int Read(void* buffer, int frames) override;
  void OnPlayed(int frames, base::TimeDelta latency) override;
  void OnDeviceLost(HRESULT error) override;

  // Of a sample that begins at this time.
  size_t BytesBeforeZero(REFERENCE_TIME start) const;
  base::TimeDelta Duration(size_t bytes) const;
  HRESULT OpenStream();
  // Empties the queue, or gives it more room.
  void ChangeQueue(size_t capacity, bool clear);

  const CLSID clsid_;
  const std::shared_ptr<PcmDevice> device_;
  const scoped_refptr<SoundClock> clock_ = zenmo::Make<SoundClock>();
  PcmLevels levels_;

  PcmFormat format_;  // changes while stopped only
  PcmQueue queue_;
  std::atomic<HRESULT> device_error_{S_OK};

  // For the stream: the control thread opens and closes it, a flush may come
  // from elsewhere. It is the innermost lock.
  std::mutex stream_mutex_;
  std::unique_ptr<PcmStream> stream_;
};

}  // namespace sound
