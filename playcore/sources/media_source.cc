#include "playcore/sources/media_source.h"

#include "playcore/sources/media_source_output_pin.h"
#include "playcore/sources/source_stream_wrapper.h"

namespace playcore {

MediaSource::MediaSource()
    : BaseFilter("MediaSource", nullptr, &lock_, GUID_NULL, nullptr),
      pin_(std::make_unique<MediaSourceOutputPin>(this, &lock_, nullptr)) {}

MediaSource::~MediaSource() = default;

scoped_refptr<MediaSource> MediaSource::Create(const MakeStream& make_stream) {
  scoped_refptr<MediaSource> source(new MediaSource);
  scoped_refptr<IUnknown> stream = make_stream(source->pin_->own_unknown());
  return SUCCEEDED(source->pin_->SetStream(stream.get())) ? source : nullptr;
}

scoped_refptr<MediaSource> CreateMediaSourceFromStream(ISourceStream* stream) {
  if (!stream) return nullptr;
  SourceStreamWrapper* wrapper = nullptr;
  auto source = MediaSource::Create([&](IUnknown* outer) {
    wrapper = new SourceStreamWrapper(stream, outer);
    return scoped_refptr<IUnknown>(wrapper->own_unknown());
  });
  source->wrapper_ = wrapper;
  return source;
}

ISourceStream* MediaSource::stream() { return pin_->stream(); }

base_classes_port::BasePin* MediaSource::GetPin(int index) {
  return index == 0 ? pin_.get() : nullptr;
}

void MediaSource::CutOff() {
  if (wrapper_) {
    wrapper_->CutOff();
  } else {
    stream()->Abort();
  }
}

void MediaSource::WaitForLastRead() {
  if (wrapper_) wrapper_->WaitForLastRead();
}

}  // namespace playcore
