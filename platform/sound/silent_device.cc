#include "platform/sound/silent_device.h"

#include <chrono>
#include <thread>

namespace sound {

HRESULT SilentOutput::WaitForRoom(int* frames) {
  if (start_.is_null()) start_ = base::TimeTicks::Now();
  std::this_thread::sleep_for(std::chrono::milliseconds(10));
  const int64_t elapsed = (base::TimeTicks::Now() - start_).InMicroseconds();
  *frames = static_cast<int>(elapsed * format_.sample_rate / 1'000'000 - played_);
  return S_OK;
}

HRESULT SilentOutput::Play(const void*, int frames) {
  played_ += frames;
  return S_OK;
}

HRESULT SilentOutput::PlayGap(int frames, Gap gap) {
  if (IsMissing(frames, gap)) played_ += frames;
  return S_OK;
}

std::unique_ptr<PcmOutput> SilentDevice::Open(const PcmFormat& format, HRESULT* result) {
  *result = S_OK;
  return std::make_unique<SilentOutput>(format);
}

}  // namespace sound
