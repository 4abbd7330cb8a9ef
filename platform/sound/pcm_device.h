// Sound devices: what every sound interface of the platform stands on.
//
// ZENMO_SOUND chooses the default device:
//   alsa, alsa:<device>   ALSA
//   file:<path>           a WAV file that holds what a listener would hear
//   null                  silence
// Without it ALSA is used, and silence on a machine that has never shown a
// device. Each keeps real time.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/base/time.h"
#include "platform/sound/pcm_format.h"

namespace sound {

// The result of everything that needs a device which is gone.
inline constexpr HRESULT kDeviceLost = ResultCode(0x88780078);

// Somebody plays on the device, and no two can.
inline constexpr HRESULT kDeviceBusy = ResultCode(0x8878000A);

// An open device, used by one thread at a time.
class PcmOutput {
 public:
  enum class Gap {
    kPause,  // silence is what the listener is to hear
    kLate,   // there should be sound, and it isn't here yet
  };

  virtual ~PcmOutput() = default;

  // Waits until the device wants more, and tells how many frames. After a tenth
  // of a second it returns in any case, with 0. It fails when the device is
  // gone.
  virtual HRESULT WaitForRoom(int* frames) = 0;
  // No more than it has room for.
  virtual HRESULT Play(const void* data, int frames) = 0;
  virtual HRESULT PlayGap(int frames, Gap gap) = 0;
  // Until the last frame of the last Play is heard.
  virtual base::TimeDelta latency() const { return {}; }
};

// Any thread may call it.
class PcmDevice {
 public:
  virtual ~PcmDevice() = default;

  virtual std::wstring name() const = 0;
  // Whether it plays the format when it is there. `extensible` tells how the
  // format was written down, `hardware` that the device is to mix by itself.
  virtual bool Accepts(const PcmFormat& format, bool extensible, bool hardware) const {
    return true;
  }
  // The most that it plays.
  virtual int channels() const { return 8; }
  // Several outputs may be open at once. Null and a failure when the device is
  // gone or refuses.
  virtual std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) = 0;
};

// Opens the device. When it is busy, `make_room` below is called on this thread, and
// the device is asked once more.
std::unique_ptr<PcmOutput> OpenOutput(PcmDevice* device, const PcmFormat& format, HRESULT* result);
// `make_room` closes the outputs that the library can do without.
void SetBusyDeviceHandler(void (*make_room)());
// Calls it. False when there is none.
bool MakeRoomOnDevices();

// Never null.
std::shared_ptr<PcmDevice> DefaultPcmDevice();
// All others that the machine has.
std::vector<std::shared_ptr<PcmDevice>> FurtherPcmDevices();

// What ZENMO_SOUND has chosen.
struct SoundSetting {
  std::shared_ptr<PcmDevice> device;  // the default, whatever tests have put in its place
  bool uses_alsa = false;
  std::string alsa_id;  // of "alsa:<device>"
};
const SoundSetting& GetSoundSetting();

// For tests: another default (null brings the old one back), and one more of the
// further devices while the handle lives.
void SetDefaultPcmDevice(std::shared_ptr<PcmDevice> device);
std::shared_ptr<void> AddPcmDevice(std::shared_ptr<PcmDevice> device);
std::vector<std::shared_ptr<PcmDevice>> AddedPcmDevices();

}  // namespace sound
