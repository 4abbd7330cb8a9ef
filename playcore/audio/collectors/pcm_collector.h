// Filters that end a graph in place of a renderer: the decoded sound goes to
// code of the player core instead of a device.
#pragma once

#include "platform/graph/rendered_input_pin.h"
#include "playcore/common/samples/pcm_format.h"

namespace playcore {

class BasePCMCollector;

// Passes on what the collector wants to know.
class BasePCMCollectInputPin : public base_classes_port::RenderedInputPin {
 public:
  BasePCMCollectInputPin(BasePCMCollector* collector, base::Lock* lock);

  HRESULT CheckMediaType(const MediaType* type) override;
  // Samples that end before the stream begins are skipped.
  HRESULT Receive(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;

 private:
  BasePCMCollector* const collector_;
};

// Takes integer PCM and float in a WAVEFORMATEX; a derived class decides what
// becomes of it.
class BasePCMCollector : public base_classes_port::BaseFilter {
 public:
  BasePCMCollector();

  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

  // From the streaming thread. A failure ends the stream.
  virtual HRESULT OnPCM(const void* data, int bytes) = 0;
  // Just before OnPCM: when that block begins.
  virtual void OnStartTime(REFERENCE_TIME start) {}
  virtual void OnEndOfStream() {}
  // Between the two no sound is welcome, and what was held is worth nothing.
  virtual void OnBeginFlush() {}
  virtual void OnEndFlush() {}

  // E_FAIL while unconnected. For the streaming thread, and while the graph is
  // stopped.
  HRESULT GetInputFormat(PcmFormat* out) const;

 private:
  base::Lock lock_;
  BasePCMCollectInputPin pin_;
};

}  // namespace playcore
