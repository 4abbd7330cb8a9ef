// The pins of our splitter.
#pragma once

#include "codecs/media_file.h"
#include "platform/base/thread.h"
#include "platform/graph/base_output_pin.h"
#include "playcore/include/base_audio_info.h"
#include "playcore/include/optional_pin.h"

namespace codecs {

class Splitter;

// Takes bytes from a pin that answers IAsyncReader and ISourceStream.
class SplitterInputPin : public base_classes_port::BasePin {
 public:
  SplitterInputPin(Splitter* splitter, base::Lock* lock);

  HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;
  HRESULT BeginFlush() override { return E_UNEXPECTED; }
  HRESULT EndFlush() override { return E_UNEXPECTED; }

 private:
  Splitter* const splitter_;
};

// Carries one track to a decoder, on a thread of its own.
class SplitterOutputPin
    : public zenmo::ImplementsOn<base_classes_port::BaseOutputPin, BaseAudioInfo, IOptionalPin> {
 public:
  SplitterOutputPin(Splitter* splitter, base::Lock* lock, int track);

  // IGetAudioInfo is for sound, IOptionalPin for pictures.
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;
  bool is_video() const { return type_.major_type == MEDIATYPE_Video; }

  // Sends the packets between two positions of the song. False when the system
  // gives no thread.
  bool Start(int64_t from, int64_t to);
  void WaitForEnd() { thread_.Stop(); }

  // The steps of that, for a splitter that pushes on its caller's thread instead.
  void BeginSegment(int64_t from, int64_t to);
  HRESULT SendPacket(const MediaFile::Packet& packet, int64_t segment_start);

  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;

  // IGetAudioInfo
  HRESULT GetFormatName(char* buffer, int32_t size) override;

 private:
  void Send(int64_t from, int64_t to);
  // A buffer of at least this size.
  HRESULT GetBuffer(LONG size, IMediaSample** out);
  std::optional<WAVEFORMATEX> ConnectedFormat() override;

  Splitter* const splitter_;
  const int track_;
  const MediaType type_;
  const std::string format_name_;
  bool discontinuity_ = true;
  base::Thread thread_{"Codec splitter"};
};

}  // namespace codecs
