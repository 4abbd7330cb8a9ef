// A device that swallows all in real time.
#pragma once

#include "platform/sound/pcm_device.h"

namespace sound {

// Asks for as many frames as a device would have played by now.
//
// Sound that is less than half a second late doesn't count as missing: what
// follows makes up for it, so a busy machine changes nothing that is heard. Once
// it is later, the whole wait is a gap.
class SilentOutput : public PcmOutput {
 public:
  explicit SilentOutput(const PcmFormat& format) : format_(format) {}

  HRESULT WaitForRoom(int* frames) override;
  HRESULT Play(const void* data, int frames) override;
  HRESULT PlayGap(int frames, Gap gap) override;
  base::TimeDelta latency() const override;

 protected:
  // The gap that a listener hears.
  virtual void OnSilence(int64_t frames) {}

  const PcmFormat format_;

 private:
  base::TimeTicks start_;
  // All count frames.
  int64_t due_ = 0;
  int64_t played_ = 0;
  int64_t turn_ = 0;  // what became due in the last wait
  int64_t late_ = 0;  // of what is overdue, the part that the source is to blame for
  bool in_gap_ = false;
};

class SilentDevice : public PcmDevice {
 public:
  std::wstring name() const override { return L"Silence"; }
  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override;
};

}  // namespace sound
