// Plays DSD sources: one pin that offers one-bit samples first, then float PCM.
#pragma once

#include "playcore/formats/splitter/stream_splitter.h"

namespace playcore {

class SuperCDSplitter : public StreamSplitter {
 public:
  SuperCDSplitter(IUnknown* outer, HRESULT* result);

  // For the splitter candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

 protected:
  HRESULT CreateOutputPins() override;
};

}  // namespace playcore
