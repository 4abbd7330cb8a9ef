// A device whose sound is kept in WAV files.
#pragma once

#include "platform/base/file_path.h"
#include "platform/sound/pcm_device.h"

namespace sound {

// The file holds what a listener hears: the frames as they were played, with
// pauses and dropouts as silence between them. It begins with the first sound,
// ends with the last one, and can be read at any time. One-bit audio is written as it
// is, behind the header of 8-bit sound at an eighth of the rate.
//
// Outputs that follow each other in the same format share the file. One that
// opens while another one is open, or has another format, gets a file of its
// own: name.wav, name-2.wav, name-3.wav.
class WavFileDevice : public PcmDevice {
 public:
  explicit WavFileDevice(const base::FilePath& path);
  ~WavFileDevice() override;

  std::wstring name() const override { return L"File"; }
  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override;

 private:
  struct Files;
  const std::shared_ptr<Files> files_;
};

}  // namespace sound
