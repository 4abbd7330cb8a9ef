/*
 * Joins QuickTimeContainer to the common StreamSplitter, which gets the names, the class id and a
 * factory for the container; CreateInstance makes such an object and passes outer and result on.
 */
#include "playcore/formats/mp4/quick_time_splitter.h"

#include "playcore/formats/mp4/quick_time_container.h"

namespace playcore {

QuickTimeSplitter::QuickTimeSplitter(IUnknown* outer, HRESULT* result)
    : StreamSplitter({.filter_name = "QuickTimeSplitter",
                      .pin_name = "QuickTimeSplitterOutputPin",
                      .clsid = kClsid,
                      .make_container = MakeContainer<QuickTimeContainer>},
                     outer, result) {}

zenmo::Unknown* QuickTimeSplitter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new QuickTimeSplitter(outer, result);
}

}  // namespace playcore
