/*
 * Sets up StreamSplitter to read through a WaveContainer, which the base makes by the function
 * passed here.
 */
#include "playcore/formats/wave/wave_splitter.h"

#include "playcore/formats/wave/wave_container.h"

namespace playcore {

WaveSplitter::WaveSplitter(IUnknown* outer, HRESULT* result)
    : StreamSplitter({.filter_name = "WaveSplitter",
                      .pin_name = "WaveSplitterOutputPin",
                      .clsid = GUID_NULL,
                      .make_container = MakeContainer<WaveContainer>},
                     outer, result) {}

// The object is returned whatever `result` holds, so callers must look at both.
zenmo::Unknown* WaveSplitter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new WaveSplitter(outer, result);
}

}  // namespace playcore
