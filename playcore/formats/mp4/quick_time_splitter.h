// Plays MP4 files.
#pragma once

#include "playcore/formats/splitter/stream_splitter.h"

namespace playcore {

class QuickTimeSplitter : public StreamSplitter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("449B3CD2-87F3-4684-A93B-53F4FCE51362");

  QuickTimeSplitter(IUnknown* outer, HRESULT* result);

  // For the splitter candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);
};

}  // namespace playcore
