#include "playcore/audio/mixing/audio_writer.h"

#include <algorithm>

#include "playcore/audio/mixing/pcm_sender.h"
#include "playcore/include/encoder_wrapper.h"

namespace playcore {
namespace {

constexpr int kBitRate = 96;  // kilobits per second

}  // namespace

HRESULT AudioWriter::SetOutputPath(const wchar_t* path) {
  if (!path) return E_POINTER;
  path_ = path;
  return S_OK;
}

HRESULT AudioWriter::CheckMediaType(const MediaType* type) {
  return IsIntegerPcm(*type) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT AudioWriter::CompleteConnect(IPin* partner) {
  if (path_.empty()) return E_FAIL;
  encoder_ = CreateEncoderForFormat(base::FilePath(path_), kM4aFile, kBitRate);
  written_frames_ = 0;
  return encoder_ ? BaseRenderer::CompleteConnect(partner) : E_POINTER;
}

HRESULT AudioWriter::Run(REFERENCE_TIME start) {
  FilterInfo info;
  if (FAILED(QueryFilterInfo(&info)) || !info.graph) return E_POINTER;
  auto seeking = zenmo::Query<IMediaSeeking>(info.graph);
  LONGLONG current = 0, stop = 0;
  if (!seeking || FAILED(seeking->GetPositions(&current, &stop))) return E_FAIL;
  total_ = stop;
  if (sink_) sink_->OnStart();
  return BaseRenderer::Run(start);
}

HRESULT AudioWriter::DoRenderSample(IMediaSample* sample) {
  if (!sample || !encoder_) return E_POINTER;
  const LONG length = sample->GetActualDataLength();
  if (length <= 0) return S_FALSE;
  BYTE* data = nullptr;
  const HRESULT result = sample->GetPointer(&data);
  if (FAILED(result) || !data) return result;
  const PcmFormat format = PcmFormatOf(input()->current_type());
  if (format.frame_bytes() == 0 || format.sample_rate <= 0) return E_FAIL;

  const int frames = length / format.frame_bytes();
  if (encoder_->Write(data, frames, format.sample_rate, format.channels, format.bits()) != frames) {
    Fail();
    return E_FAIL;
  }
  written_frames_ += frames;
  // The graph stops at whole packets, so more than the total may come.
  const double written =
      static_cast<double>(written_frames_) * kUnitsPerSecond / format.sample_rate;
  const REFERENCE_TIME total = total_;
  if (sink_) sink_->OnProgress(total > 0 ? static_cast<float>(std::min(written / total, 1.0)) : 0);
  return S_OK;
}

HRESULT AudioWriter::EndOfStream() {
  if (!encoder_) return S_FALSE;
  if (!encoder_->Finish()) {
    Fail();
    return S_FALSE;
  }
  encoder_ = nullptr;
  if (sink_) sink_->OnFinish();
  return BaseRenderer::EndOfStream();
}

void AudioWriter::Fail() {
  encoder_ = nullptr;
  if (sink_) sink_->OnError();
}

}  // namespace playcore
