// The first filter of every graph: offers a byte stream to the splitters.
//
// Its one output pin answers to IAsyncReader and, for readers that want the
// stream itself, to the interfaces of the stream.
#pragma once

#include <functional>
#include <memory>

#include "platform/graph/base_filter.h"
#include "playcore/include/legacy_p2p_stream.h"
#include "playcore/include/source_stream.h"

namespace playcore {

class MediaSourceOutputPin;

class MediaSource : public base_classes_port::BaseFilter {
 public:
  // Makes the stream as a part of `outer` and returns its own_unknown(), null
  // when there is no such stream.
  using MakeStream = std::function<scoped_refptr<IUnknown>(IUnknown* outer)>;

  // Null when no stream was made.
  static scoped_refptr<MediaSource> Create(const MakeStream& make_stream);
  ~MediaSource() override;

  // Lives as long as the filter.
  ISourceStream* stream();

  // Ends the source for good, from any thread: a read that waits returns, later
  // ones deliver nothing, and a host's stream is free for another source...
  void CutOff();
  // ...once this has waited for the last read to return.
  void WaitForLastRead();
  // Whether the end that a splitter tells may be a read that has failed.
  bool HasLastReadFailed();

  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override;

 private:
  MediaSource();

  base::Lock lock_;
  const std::unique_ptr<MediaSourceOutputPin> pin_;
};

// Over a stream that belongs to the host, which sees its position move. Of the
// interfaces of the stream only ISourceStream and ISuperCDStream are passed on.
scoped_refptr<MediaSource> CreateMediaSourceFromStream(ISourceStream* stream);
// Over a song that the host is still downloading.
scoped_refptr<MediaSource> CreateMediaSourceFromP2PStream(ILegacyP2PStream* stream);

}  // namespace playcore
