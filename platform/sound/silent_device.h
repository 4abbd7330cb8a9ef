// A device that swallows all in real time.
#pragma once

#include "platform/sound/pcm_device.h"

namespace sound {

// Asks for as many frames as a device would have played by now.
class SilentOutput : public PcmOutput {
 public:
  explicit SilentOutput(const PcmFormat& format) : format_(format) {}

  HRESULT WaitForRoom(int* frames) override;
  HRESULT Play(const void* data, int frames) override;
  HRESULT PlayGap(int frames, Gap gap) override;

 protected:
  // Sound that is up to half a second late doesn't count as missing: what
  // follows makes up for it. A busy machine changes nothing that is heard.
  bool IsMissing(int frames, Gap gap) const {
    return gap == Gap::kPause || frames >= format_.sample_rate / 2;
  }

  const PcmFormat format_;

 private:
  base::TimeTicks start_;
  int64_t played_ = 0;
};

class SilentDevice : public PcmDevice {
 public:
  std::wstring name() const override { return L"Silence"; }
  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override;
};

}  // namespace sound
