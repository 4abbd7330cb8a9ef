/*
 * Puts an interface with HRESULTs in front of an Encoder, whose methods answer with bools and
 * counts. Open chooses the encoder; until it has succeeded, the other methods answer E_POINTER.
 */
#include "playcore/include/encoder_wrapper.h"

#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "playcore/tools/encoders/encoder.h"

namespace playcore {
namespace {

HRESULT ResultOf(bool success) { return success ? S_OK : E_FAIL; }

class EncoderWrapper : public zenmo::Implements<IEncoderWrapper> {
 public:
  HRESULT Open(const wchar_t* path, int format, int bit_rate) override {
    if (!path || !*path) return E_INVALIDARG;
    // The new encoder is opened before the assignment lets go of the former one, which isn't
    // finished on the way. If opening fails, encoder_ ends up null, and the former one is gone as
    // well.
    encoder_ = CreateEncoderForFormat(base::FilePath(path), format, bit_rate);
    return ResultOf(encoder_ != nullptr);
  }
  HRESULT Write(const void* pcm, int frames, int sample_rate, int channels,
                int bits_per_sample) override {
    if (!encoder_) return E_POINTER;
    // Any positive count is a success; the count itself isn't passed on.
    return ResultOf(encoder_->Write(pcm, frames, sample_rate, channels, bits_per_sample) > 0);
  }
  HRESULT Finish() override { return encoder_ ? ResultOf(encoder_->Finish()) : E_POINTER; }
  HRESULT SetTag(const wchar_t* key, const wchar_t* value) override {
    if (!encoder_ || !key || !value) return E_POINTER;
    // An encoder without tags, such as WaveEncoder, answers 0 and thus gives E_FAIL.
    return ResultOf(encoder_->SetTag(key, value) > 0);
  }

 private:
  scoped_refptr<Encoder> encoder_;
};

}  // namespace
}  // namespace playcore

// The caller receives the reference and has to release it.
ZENMO_EXPORT HRESULT CreateEncoderWrapper(IEncoderWrapper** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<playcore::EncoderWrapper>().Detach();
  return S_OK;
}
