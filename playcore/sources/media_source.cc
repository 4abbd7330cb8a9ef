/*
 * Wraps a byte stream as a filter with a single output pin. Create makes the filter first, since
 * the stream is built as a part of its pin, and then hands the stream to the pin. The remaining
 * calls reach the stream through the pin and use IRevocableStream where the stream offers it.
 */
#include "playcore/sources/media_source.h"

#include "playcore/sources/media_source_output_pin.h"
#include "playcore/sources/network/legacy_p2p_stream.h"
#include "playcore/sources/source_stream_wrapper.h"

namespace playcore {

MediaSource::MediaSource()
    : BaseFilter("MediaSource", nullptr, &lock_, GUID_NULL, nullptr),
      pin_(std::make_unique<MediaSourceOutputPin>(this, &lock_, nullptr)) {}

MediaSource::~MediaSource() = default;

scoped_refptr<MediaSource> MediaSource::Create(const MakeStream& make_stream) {
  scoped_refptr<MediaSource> source(new MediaSource);
  // The pin's own unknown becomes the stream's outer object, so the pin must exist before the
  // stream is made.
  scoped_refptr<IUnknown> stream = make_stream(source->pin_->own_unknown());
  // If the pin doesn't accept the stream, the only reference to the filter ends here and the
  // caller gets null.
  return SUCCEEDED(source->pin_->SetStream(stream.get())) ? source : nullptr;
}

scoped_refptr<MediaSource> CreateMediaSourceFromStream(ISourceStream* stream) {
  if (!stream) return nullptr;
  // The lambda holds a plain pointer, which is enough because Create calls it before returning.
  return MediaSource::Create([stream](IUnknown* outer) {
    // In COM aggregation the inner object's own unknown counts references to itself, while its
    // other interfaces pass them on to the outer object.
    return scoped_refptr<IUnknown>((new SourceStreamWrapper(stream, outer))->own_unknown());
  });
}

scoped_refptr<MediaSource> CreateMediaSourceFromP2PStream(ILegacyP2PStream* stream) {
  if (!stream) return nullptr;
  return MediaSource::Create([stream](IUnknown* outer) {
    return scoped_refptr<IUnknown>((new LegacyP2PStream(stream, outer))->own_unknown());
  });
}

ISourceStream* MediaSource::stream() { return pin_->stream(); }

base_classes_port::BasePin* MediaSource::GetPin(int index) {
  return index == 0 ? pin_.get() : nullptr;
}

void MediaSource::CutOff() {
  if (auto revocable = zenmo::Query<IRevocableStream>(stream())) {
    revocable->CutOff();
  } else {
    // A stream that can't be revoked is only told to abort, and WaitForLastRead then returns
    // without waiting.
    stream()->Abort();
  }
}

void MediaSource::WaitForLastRead() {
  if (auto revocable = zenmo::Query<IRevocableStream>(stream())) revocable->WaitForLastRead();
}

bool MediaSource::HasLastReadFailed() {
  auto revocable = zenmo::Query<IRevocableStream>(stream());
  // False also stands for a stream that doesn't offer the interface, so it is no proof that the
  // last read went well.
  return revocable && revocable->HasLastReadFailed();
}

}  // namespace playcore
