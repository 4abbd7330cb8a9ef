// Microphones: what a PcmDevice is to playing, they are to capturing.
//
// ZENMO_MICROPHONE chooses the first one:
//   alsa, alsa:<device>   ALSA; the shareable input of each card follows
//   file:<path>           a WAVE file in real time, then silence
//   null                  silence
// Without it ALSA is used. A machine without an input has no microphone: silence never
// stands in unasked.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace sound {

// An open microphone, used by one thread at a time. It gives 16-bit stereo.
class PcmInput {
 public:
  static constexpr int kChannels = 2;

  virtual ~PcmInput() = default;

  virtual int sample_rate() const = 0;
  // Waits for sound, and answers how many frames it has stored, `frames` at most. A device
  // that stalls soon answers 0, one that is gone -1.
  virtual int Read(int16_t* samples, int frames) = 0;
};

// Any thread may call it.
class Microphone {
 public:
  virtual ~Microphone() = default;

  // "Microphone (<detail>)": callers know a microphone by that word, which cards lack.
  const std::wstring& name() const { return name_; }
  virtual bool IsPresent() const { return true; }
  // Null and an errno value when the device is gone or refuses.
  virtual std::unique_ptr<PcmInput> Open(int* error) = 0;

 protected:
  explicit Microphone(const std::wstring& detail) : name_(L"Microphone (" + detail + L")") {}

 private:
  const std::wstring name_;
};

// The microphones that ZENMO_MICROPHONE leads to, which is read when the object is made.
// Any thread may call it.
class MicrophoneList {
 public:
  MicrophoneList();

  // Those that are there now. Each call looks again.
  std::vector<std::shared_ptr<Microphone>> GetPresent() const;

 private:
  std::shared_ptr<Microphone> first_;
  bool uses_alsa_ = false;
};

// For tests: one more at the end of every list, while the handle lives.
std::shared_ptr<void> AddMicrophone(std::shared_ptr<Microphone> microphone);

}  // namespace sound
