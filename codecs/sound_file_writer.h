// Writes packets of sound, and tags, into a file of a certain format.
#pragma once

#include "platform/base/ref_counted.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "playcore/include/codec_library.h"

namespace codecs {

// Nothing is written before the first packet, so that tags can come until then. An
// object that goes without Finish writes nothing more.
class SoundFileWriter {
 public:
  // `format` as libavformat names it; there is one of that name.
  explicit SoundFileWriter(const char* format);

  // Before the first packet.
  bool SetFile(scoped_refptr<IEncoderCallback> file, const AVCodecContext& codec);

  // False when the tag came too late for the format.
  bool SetTag(const wchar_t* key, const wchar_t* value);

  // Both are false when the file can't be written.
  bool Write(AVPacket* packet);
  bool Finish();

 private:
  bool WriteHeader();

  scoped_refptr<IEncoderCallback> file_;
  ffmpeg::IoContext io_;
  const ffmpeg::Muxer muxer_;
  const bool tags_are_last_;  // in the file
  bool header_written_ = false;
  bool has_free_tags_ = false;
};

}  // namespace codecs
