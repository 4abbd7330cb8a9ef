/*
 * Makes a splitter out of a SplitterFormat: its function builds the container over the reader's
 * byte stream, and each track that the container then lists becomes an output pin.
 */
#include "playcore/formats/splitter/stream_splitter.h"

namespace playcore {

StreamSplitter::StreamSplitter(const SplitterFormat& format, IUnknown* outer, HRESULT* result)
    : BaseSplitter(format.filter_name, outer, format.clsid, result), format_(format) {}

std::unique_ptr<MediaContainer> StreamSplitter::CreateContainer() {
  auto stream = zenmo::Query<ISourceStream>(reader());
  // A reader without a byte stream gives no container but null.
  return stream ? format_.make_container(stream.get()) : nullptr;
}

HRESULT StreamSplitter::CreateOutputPins() {
  std::vector<scoped_refptr<Track>> tracks;
  if (!container()->GetTracks(tracks)) return kUnrecognised;
  int32_t stream_number = 0;
  for (const auto& track : tracks) {
    // The pin's number counts the position in the list, from 1, and not the track's own
    // stream_number.
    AddOutputPin(std::make_unique<BaseSplitterOutputPin>(track->media_types, format_.pin_name, this,
                                                         lock(), ++stream_number, nullptr));
  }
  return tracks.empty() ? E_FAIL : S_OK;
}

}  // namespace playcore
