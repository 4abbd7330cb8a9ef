// Reads a file through the decoder object and feeds it to a receiver, in blocks of 16 bits.
#pragma once

#include <optional>

#include "platform/base/ref_counted.h"
#include "playcore/include/audio_information_extracter.h"
#include "playcore/include/decoder.h"
#include "playcore/include/play_info.h"

namespace playcore {

// One thread uses it at a time.
class AudioExtractionPipeline {
 public:
  // After a failure the file before stays open.
  bool Open(const wchar_t* path);
  // In units of 100 ns.
  bool Seek(int64_t position) { return decoder_ && decoder_->Seek(position); }
  // Nothing unless a file is open.
  std::optional<PlayInfo> GetPlayInfo() const;

  // From the decoder's position on, until the sound ends or the receiver refuses. False when
  // no file is open, the receiver can't be fed, or its blocks can't be had.
  bool Run(scoped_refptr<IAudioSampleReceiver> receiver);

 private:
  bool Feed(const PlayInfo& format, int64_t block_frames);

  scoped_refptr<IAudioSampleReceiver> receiver_;  // of the latest run
  scoped_refptr<IDecoderEx> decoder_;
};

}  // namespace playcore
