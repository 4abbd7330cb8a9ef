// A microphone that hears a file.
#pragma once

#include "platform/base/file_path.h"
#include "platform/sound/capture/microphone.h"

namespace sound {

// The file is a 16-bit mono or stereo WAVE of 8 to 48 kHz; any other fails with EINVAL.
// Each input plays it from its start in real time, and then silence.
class FileMicrophone : public Microphone {
 public:
  explicit FileMicrophone(const base::FilePath& path) : Microphone(L"file"), path_(path) {}

  std::unique_ptr<PcmInput> Open(int* error) override;

 private:
  const base::FilePath path_;
};

}  // namespace sound
