// The encoders whose codecs are in the library "codecs" beside the player core.
// Without it, or without the codec, Open is false and no file is touched.
#pragma once

#include "platform/base/native_library.h"
#include "playcore/include/codec_library.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {

class CodecEncoder : public Encoder {
 public:
  int Write(const void* pcm, int frames, int sample_rate, int channels,
            int bits_per_sample) override;
  bool Finish() override;
  int SetTag(const std::wstring& key, const std::wstring& value) override;

 protected:
  enum class Tags { kAllAlike, kTitleArtistAndAlbumApart };
  explicit CodecEncoder(Tags tags) : tags_(tags) {}

  // The settings of a new codec object; null when there is none.
  template <class Settings>
  scoped_refptr<Settings> CreateCodec(REFCLSID clsid);
  // For codecs that write through a callback: after the settings.
  bool OpenOutput(const base::FilePath& path);

  // How many of the frames a codec has taken.
  virtual int Accepted(int answer, int frames) const { return answer == 0 ? frames : 0; }

 private:
  const Tags tags_;
  base::ScopedNativeLibrary library_;
  scoped_refptr<IEncoderCallback> output_;
  scoped_refptr<ICodecEncoder> codec_;
  bool started_ = false;
};

class APEEncoder : public CodecEncoder {
 public:
  APEEncoder() : CodecEncoder(Tags::kTitleArtistAndAlbumApart) {}
  bool Open(const base::FilePath& path, int setting) override;

 private:
  int Accepted(int answer, int frames) const override { return answer > 0 ? answer : 0; }
};

class FlacEncoder : public CodecEncoder {
 public:
  FlacEncoder() : CodecEncoder(Tags::kTitleArtistAndAlbumApart) {}
  bool Open(const base::FilePath& path, int setting) override;
};

class M4AEncoder : public CodecEncoder {
 public:
  M4AEncoder() : CodecEncoder(Tags::kAllAlike) {}
  bool Open(const base::FilePath& path, int setting) override;
};

class MP3Encoder : public CodecEncoder {
 public:
  MP3Encoder() : CodecEncoder(Tags::kAllAlike) {}
  bool Open(const base::FilePath& path, int setting) override;
};

}  // namespace playcore
