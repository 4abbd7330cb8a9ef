/*
 * Lets one channel of stereo PCM be heard on both sides by copying it over the other, in place.
 * With -1 the sound passes unchanged.
 */
#include "playcore/engine/graph/channel_select.h"

#include <cstring>

namespace playcore {

ChannelSelect::ChannelSelect() : ImplementsOn("ChannelSelect", nullptr, GUID_NULL, nullptr) {}

HRESULT ChannelSelect::CheckInputType(const MediaType* type) {
  const WAVEFORMATEX* wave = type->WaveFormat();
  const bool fits = type->major_type == MEDIATYPE_Audio && type->subtype == MEDIASUBTYPE_PCM &&
                    wave && wave->nChannels == 2;
  return fits ? S_OK : E_FAIL;
}

HRESULT ChannelSelect::Transform(IMediaSample* sample) {
  const int channel = channel_;
  const int bytes = input()->current_type().WaveFormat()->wBitsPerSample / 8;
  if (channel < 0 || bytes == 0) return S_OK;
  BYTE* frame = nullptr;
  const HRESULT result = sample->GetPointer(&frame);
  if (FAILED(result)) return result;
  // CheckInputType lets in two channels only, so a frame is twice bytes long; the division drops
  // an incomplete one at the end.
  for (int left = sample->GetActualDataLength() / (2 * bytes); left > 0; --left) {
    // With 16 bits and channel 1, bytes 2 and 3 of the frame go over bytes 0 and 1.
    std::memcpy(frame + (1 - channel) * bytes, frame + channel * bytes, bytes);
    frame += 2 * bytes;
  }
  return S_OK;
}

HRESULT ChannelSelect::GetChannelCount(int8_t* out) {
  if (!out) return E_POINTER;
  *out = 2;
  return S_OK;
}

HRESULT ChannelSelect::SetChannel(int8_t channel) {
  if (channel < -1 || channel > 1) return E_FAIL;
  channel_ = channel;
  return S_OK;
}

HRESULT ChannelSelect::GetChannel(int8_t* out) {
  if (!out) return E_POINTER;
  *out = channel_;
  return S_OK;
}

}  // namespace playcore
