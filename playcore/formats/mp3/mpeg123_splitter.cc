#include "playcore/formats/mp3/mpeg123_splitter.h"

#include "playcore/formats/mp3/mpeg123_container.h"

namespace playcore {
namespace {

// The index grows by a few frames a step, and there are some 20 idle moments in
// a second. With less the exact duration would be known when the song is over.
constexpr int kStepsWhileIdle = 50;

}  // namespace

MPEG123Splitter::MPEG123Splitter(IUnknown* outer, HRESULT* result)
    : StreamSplitter({.filter_name = "MPEG123Splitter",
                      .pin_name = "MPEG OutputPin",
                      .clsid = GUID_NULL,
                      .make_container = MakeContainer<MPEG123Container>},
                     outer, result) {}

zenmo::Unknown* MPEG123Splitter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new MPEG123Splitter(outer, result);
}

HRESULT MPEG123Splitter::SetDetecting(bool detecting) {
  detecting_ = detecting;
  return S_OK;
}

HRESULT MPEG123Splitter::GetDuration(LONGLONG* out) {
  if (!out) return E_POINTER;
  *out = GetTotalDuration();
  return S_OK;
}

void MPEG123Splitter::OnDemuxIdle(base::CancellationFlag* flag) {
  for (int i = 0; i < kStepsWhileIdle && !flag->is_cancelled(); ++i) {
    container()->OnBufferingProgress();
  }
}

}  // namespace playcore
