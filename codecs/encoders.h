// The encoders that the player core asks for: FLAC, MP3 and M4A files.
#pragma once

#include "codecs/path_file.h"
#include "codecs/sound_encoder.h"
#include "codecs/sound_file_writer.h"
#include "common/unknown.h"

namespace codecs {

// What they have in common. A failure lasts.
class Encoder : public zenmo::Implements<ICodecEncoder> {
 public:
  // The derived class names the muxer and fills in its codec's defaults. They are copied, so the
  // temporary that it passes may end with the call.
  Encoder(IUnknown* outer, const char* file_format, const EncoderSettings& settings)
      : ImplementsOn(outer), settings_(settings), writer_(file_format) {}

  int Init(IEncoderCallback* callback, const WAVEFORMATEX* format) override;
  int Write(const void* pcm, int bytes) override;
  int Finish() override;
  // The three named tags are shorthands for SetTag, so its rules and its result hold for them too.
  int SetTitle(const wchar_t* value) override { return SetTag(L"title", value); }
  int SetArtist(const wchar_t* value) override { return SetTag(L"artist", value); }
  int SetAlbum(const wchar_t* value) override { return SetTag(L"album", value); }
  int SetTag(const wchar_t* key, const wchar_t* value) override;

 protected:
  // 0 is the codec's own choice.
  int TakeBitRate(int kilobits_per_second);

  // Protected, since derived setters write here directly, as SetCompressionLevel does.
  EncoderSettings settings_;

 private:
  enum class State { kNew, kEncoding, kFinished, kFailed };

  // Private, so a derived Init or setter can move it only by way of Encoder's own methods.
  State state_ = State::kNew;
  SoundFileWriter writer_;
  std::unique_ptr<SoundEncoder> encoder_;
};

class FlacEncoder : public zenmo::ImplementsOn<Encoder, IFlacEncoderSettings> {
 public:
  explicit FlacEncoder(IUnknown* outer)
      : ImplementsOn(outer, "flac", EncoderSettings{.codec = "flac", .compression_level = 5}) {}

  int Reserved3(int) override { return E_NOTIMPL; }
  // Only stored here. Until a host calls it, the 5 from the constructor holds.
  int SetCompressionLevel(int level) override {
    settings_.compression_level = level;
    return S_OK;
  }
};

class Mp3Encoder : public zenmo::ImplementsOn<Encoder, IMp3EncoderSettings> {
 public:
  // An MP3 frame carries one or two channels, hence the limit.
  explicit Mp3Encoder(IUnknown* outer)
      : ImplementsOn(outer, "mp3", EncoderSettings{.codec = "libmp3lame", .most_channels = 2}) {}

  int Init(IEncoderCallback* callback, const WAVEFORMATEX* format) override;
  int SetBitRate(int kilobits_per_second) override { return TakeBitRate(kilobits_per_second); }
};

class M4aEncoder : public zenmo::ImplementsOn<Encoder, IM4aEncoderSettings> {
 public:
  // The muxer that writes M4A files is called ipod in libavformat.
  explicit M4aEncoder(IUnknown* outer)
      : ImplementsOn(outer, "ipod", EncoderSettings{.codec = "aac"}) {}

  int Init(IEncoderCallback* callback, const WAVEFORMATEX* format) override;
  int SetBitRate(int kilobits_per_second) override { return TakeBitRate(kilobits_per_second); }
  int SetPath(const wchar_t* path) override;

 private:
  // A counted reference, so the file stays open while the encoder holds it. PathFile is itself an
  // IEncoderCallback, the type that Init takes.
  scoped_refptr<PathFile> file_;
};

}  // namespace codecs
