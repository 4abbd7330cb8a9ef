// The player's own audio renderer: the last filter of a graph, which writes
// into one of several outputs.
//
// It keeps the pace itself: a sample that fits into the output's free space is
// written at once, another one waits on the clock until enough will have been
// played.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "platform/graph/base_reference_clock.h"
#include "platform/graph/base_renderer.h"
#include "platform/graph/renderer_interfaces.h"
#include "playcore/audio/output/i_output.h"
#include "playcore/audio/shared_slot.h"

namespace playcore {

// Takes PCM, floats and DSD. It offers a clock of its own and then runs by it.
// A device that can't be opened in the stream's format refuses the connection,
// a failing write aborts the graph.
class AudioRender : public zenmo::ImplementsOn<base_classes_port::BaseRenderer, IBasicAudio> {
 public:
  enum Mode { kAsio = 0, kWasapi = 1, kDirectSound = 2 };

  // `device` is an index into the mode's list below. DirectSound always plays
  // on the default device.
  AudioRender(int mode, int device);

  // The first with "ASIO：" before each name, the second with the bare names.
  static std::vector<std::wstring> GetAsioDeviceNames();
  static std::vector<std::wstring> GetWasapiDeviceNames();

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;

  HRESULT GetSampleTimes(IMediaSample* sample, REFERENCE_TIME* start, REFERENCE_TIME* end) override;
  HRESULT ShouldDrawSampleNow(IMediaSample* sample, REFERENCE_TIME* start,
                              REFERENCE_TIME* end) override;
  HRESULT DoRenderSample(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;

  HRESULT Run(REFERENCE_TIME start) override;
  HRESULT Pause() override;
  HRESULT Stop() override;

  HRESULT put_Volume(LONG volume) override;
  HRESULT get_Volume(LONG* out) override;
  HRESULT put_Balance(LONG balance) override;
  HRESULT get_Balance(LONG* out) override;

 protected:
  std::unique_ptr<base_classes_port::RendererInputPin> MakeInputPin() override;

 private:
  class InputPin;

  struct Format {
    int sample_rate = 0;
    int channels = 0;
    int bits_per_sample = 0;
  };

  std::unique_ptr<IOutput> MakeOutput() const;
  HRESULT AnswerClock(void** out);

  const int mode_;
  const int device_;
  SharedSlot<std::shared_ptr<IOutput>> output_;  // null while unconnected
  Format format_;
  std::atomic<bool> first_sample_{true};  // of a segment, or behind a flush

  base::Lock clock_lock_;
  scoped_refptr<base_classes_port::BaseReferenceClock> clock_;
};

}  // namespace playcore
