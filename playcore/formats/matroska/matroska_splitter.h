// Plays Matroska files.
#pragma once

#include "playcore/formats/splitter/stream_splitter.h"

namespace playcore {

class MatroskaSplitter : public StreamSplitter {
 public:
  MatroskaSplitter(IUnknown* outer, HRESULT* result);

  // For the splitter candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

 protected:
  // The pins carry the file's own track numbers.
  HRESULT CreateOutputPins() override;
};

}  // namespace playcore
