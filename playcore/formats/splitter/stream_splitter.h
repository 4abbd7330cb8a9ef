// The splitter of every format whose container reads a byte stream: a new one
// is a container, and a SplitterFormat beside the others.
#pragma once

#include "playcore/formats/splitter/base_splitter.h"

namespace playcore {

struct SplitterFormat {
  const char* filter_name;
  const char* pin_name;
  CLSID clsid;
  std::unique_ptr<MediaContainer> (*make_container)(ISourceStream* stream);
};

// make_container for a container that is made from the stream alone.
template <class Container>
std::unique_ptr<MediaContainer> MakeContainer(ISourceStream* stream) {
  return std::make_unique<Container>(stream);
}

// The pins carry the streams 1, 2, ... in the order of the tracks, and so do the
// container's packets.
class StreamSplitter : public BaseSplitter {
 public:
  StreamSplitter(const SplitterFormat& format, IUnknown* outer, HRESULT* result);

 protected:
  std::unique_ptr<MediaContainer> CreateContainer() override;
  HRESULT CreateOutputPins() override;

 private:
  const SplitterFormat format_;
};

}  // namespace playcore
