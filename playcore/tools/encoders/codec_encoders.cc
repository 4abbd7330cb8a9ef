/*
 * Drives the codec objects of codecs.dll through their class factory. An encoder's Open creates
 * the codec, sets its level or bit rate and then names the destination: the stream file_ behind a
 * callback, or for M4A a path. The codec's Init waits for the first Write, because only that call
 * tells the format of the samples. Finish lets the codec complete its output.
 */
#include "playcore/tools/encoders/codec_encoders.h"

#include "common/unknown.h"
#include "platform/graph/pcm_type.h"
#include "platform/win32/com.h"
#include "playcore/tools/encoders/file_io.h"

namespace playcore {
namespace {

// This level and the next are fixed: the Open methods that use them ignore the caller's setting.
constexpr int kApeLevel = 2000;
constexpr int kFlacLevel = 8;

}  // namespace

// Keeps the new object in codec_ for writing and returns a second interface of the same object for
// its settings. That one is null when any step fails, or when the codec doesn't offer it.
template <class Settings>
scoped_refptr<Settings> CodecEncoder::CreateCodec(REFCLSID clsid) {
  // library_ is declared before codec_ and so destroyed after it: the codec's code has to be
  // loaded still when its last reference goes.
  library_ = base::ScopedNativeLibrary(base::OwnModuleFolder().Append(L"codecs.dll"));
  auto* get_class_object = library_.Get<DllGetClassObjectFunction>("DllGetClassObject");
  scoped_refptr<IClassFactory> factory;
  if (!get_class_object ||
      FAILED(get_class_object(clsid, IClassFactory::kIid, factory.ReceiveVoid())) || !factory ||
      FAILED(factory->CreateInstance(nullptr, ICodecEncoder::kIid, codec_.ReceiveVoid()))) {
    return nullptr;
  }
  return zenmo::Query<Settings>(codec_);
}

bool CodecEncoder::OpenOutput(const base::FilePath& path) {
  // The callback holds a bare pointer to file_. That is safe from dangling in here because file_
  // belongs to the base class, which is destroyed after output_ and codec_.
  output_ = zenmo::Make<FileIO>(&file_);
  return OpenFile(path);
}

int CodecEncoder::Write(const void* pcm, int frames, int sample_rate, int channels,
                        int bits_per_sample) {
  const int64_t bytes = int64_t{frames} * channels * bits_per_sample / 8;
  // The codec takes its length as an int, so more bytes than that are refused whole.
  if (!pcm || frames <= 0 || bytes <= 0 || bytes > INT32_MAX) return 0;
  if (!started_) {
    const MediaType type = PcmType(sample_rate, bits_per_sample, channels);
    // For M4A output_ is null here, as that codec got a path instead. If Init fails, started_
    // stays false and the next Write tries again.
    if (codec_->Init(output_.get(), type.WaveFormat()) < 0) return 0;
    started_ = true;
  }
  // The codecs answer differently: mostly 0 stands for all frames taken, while APEEncoder's
  // override reads a positive answer as the count.
  return Accepted(codec_->Write(pcm, static_cast<int>(bytes)), frames);
}

// The codec goes first, since it can still write through the callback; only then does the state of
// the stream tell whether all of it arrived.
bool CodecEncoder::Finish() { return codec_->Finish() == 0 && file_.flush().good(); }

int CodecEncoder::SetTag(const std::wstring& key, const std::wstring& value) {
  // The comparison is exact: "Title" with a capital goes to the general SetTag below, like any
  // other key.
  if (tags_ == Tags::kTitleArtistAndAlbumApart) {
    if (key == L"title") return codec_->SetTitle(value.c_str());
    if (key == L"artist") return codec_->SetArtist(value.c_str());
    if (key == L"album") return codec_->SetAlbum(value.c_str());
  }
  return codec_->SetTag(key.c_str(), value.c_str());
}

// The file comes last: without a codec, what is there stays.

bool APEEncoder::Open(const base::FilePath& path, int) {
  const auto settings = CreateCodec<IApeEncoderSettings>(CLSID_ApeEncoder);
  return settings && SUCCEEDED(settings->SetCompressionLevel(kApeLevel)) && OpenOutput(path);
}

bool FlacEncoder::Open(const base::FilePath& path, int) {
  const auto settings = CreateCodec<IFlacEncoderSettings>(CLSID_FlacEncoder);
  return settings && SUCCEEDED(settings->SetCompressionLevel(kFlacLevel)) && OpenOutput(path);
}

bool M4AEncoder::Open(const base::FilePath& path, int setting) {
  const auto settings = CreateCodec<IM4aEncoderSettings>(CLSID_M4aEncoder);
  // The codec gets the path itself, so OpenOutput isn't called and file_ stays closed.
  return settings && SUCCEEDED(settings->SetBitRate(setting)) &&
         SUCCEEDED(settings->SetPath(path.value().c_str()));
}

bool MP3Encoder::Open(const base::FilePath& path, int setting) {
  const auto settings = CreateCodec<IMp3EncoderSettings>(CLSID_Mp3Encoder);
  return settings && SUCCEEDED(settings->SetBitRate(setting)) && OpenOutput(path);
}

}  // namespace playcore
