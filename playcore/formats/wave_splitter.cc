/*
 * Sets up StreamSplitter for WaveContainer; the settings go by position, so their order must match
 * the fields of the base's structure.
 */
#include "playcore/formats/wave_splitter.h"

#include "playcore/formats/wave_container.h"

namespace playcore {

WaveSplitter::WaveSplitter(IUnknown* outer, HRESULT* result)
    : StreamSplitter({"WaveSplitter", "WaveSplitterOutputPin", GUID_NULL, MakeContainer<WaveContainer>},
                     outer, result) {}

zenmo::Unknown* WaveSplitter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new WaveSplitter(outer, result);
}

}  // namespace playcore
