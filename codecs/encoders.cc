/*
 * Passes PCM to a SoundEncoder, whose packets go straight on to the writer through a callback.
 * Init moves the state from new to encoding, and Write needs that state. A failed write or finish
 * is final. The bit rate has to be set before Init, which reads the settings.
 */
#include "codecs/encoders.h"

namespace codecs {

int Encoder::Init(IEncoderCallback* callback, const WAVEFORMATEX* format) {
  if (!callback || !format) return E_POINTER;
  if (state_ != State::kNew) return E_UNEXPECTED;
  encoder_ = SoundEncoder::Open(settings_, *format,
                                [this](AVPacket* packet) { return writer_.Write(packet); });
  if (!encoder_ || !writer_.SetFile(callback, encoder_->codec())) return E_FAIL;
  state_ = State::kEncoding;
  return S_OK;
}

int Encoder::Write(const void* pcm, int bytes) {
  if (state_ != State::kEncoding || !pcm || bytes < 0) return E_FAIL;
  if (encoder_->Write(pcm, bytes)) return S_OK;
  state_ = State::kFailed;
  return E_FAIL;
}

int Encoder::Finish() {
  if (state_ == State::kEncoding) {
    // The encoder finishes first, as its last packets still go to the writer. A second call just
    // repeats the result.
    state_ = encoder_->Finish() && writer_.Finish() ? State::kFinished : State::kFailed;
  }
  return state_ == State::kFinished ? S_OK : E_FAIL;
}

int Encoder::SetTag(const wchar_t* key, const wchar_t* value) {
  const bool is_open = state_ == State::kNew || state_ == State::kEncoding;
  return is_open && writer_.SetTag(key, value) ? 1 : 0;
}

int Encoder::TakeBitRate(int kilobits_per_second) {
  if (kilobits_per_second < 0) return E_INVALIDARG;
  settings_.bit_rate = kilobits_per_second * int64_t{1000};
  return S_OK;
}

// LAME turns the sound down, the more the lower the bit rate is. We don't want that.
int Mp3Encoder::Init(IEncoderCallback* callback, const WAVEFORMATEX* format) {
  const int64_t rate = settings_.bit_rate;
  // 128,000 gets 1 / 0.95, 192,000 gets 1 / 0.97, and from 240,000 on the gain stays as it is.
  if (rate < 176'000 || (format && format->nSamplesPerSec <= 24000)) {
    settings_.gain = 1 / 0.95;  // low sample rates have no high bit rates
  } else if (rate < 240'000) {
    settings_.gain = rate < 208'000 ? 1 / 0.97 : 1 / 0.98;
  }
  return Encoder::Init(callback, format);
}

int M4aEncoder::SetPath(const wchar_t* path) {
  if (!path) return E_POINTER;
  file_ = PathFile::Open(base::FilePath(path));
  return file_ ? S_OK : E_FAIL;
}

int M4aEncoder::Init(IEncoderCallback*, const WAVEFORMATEX* format) {
  const int result = Encoder::Init(file_.get(), format);
  // Without a path Init has failed on the null callback, so file_ isn't touched here.
  return FAILED(result) || file_->Clear() ? result : E_FAIL;
}

}  // namespace codecs
