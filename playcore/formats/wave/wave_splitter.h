// Plays RIFF/WAVE files.
#pragma once

#include "playcore/formats/splitter/stream_splitter.h"

namespace playcore {

class WaveSplitter : public StreamSplitter {
 public:
  WaveSplitter(IUnknown* outer, HRESULT* result);

  // For the splitter candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);
};

}  // namespace playcore
