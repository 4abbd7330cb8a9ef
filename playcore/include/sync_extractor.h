// Decodes a range of any byte stream into a host's sink, as fast as it can.
//
//   scoped_refptr<ISyncExtractor> extractor;  // platform/base/ref_counted.h
//   CreateSyncAudioInformationExtractor(extractor.Receive());
//   extractor->Open(stream);
//   extractor->SetOutputFormat(48000, 32, 1, true);
//   extractor->Run(-1, -1, sink);
#pragma once

#include "playcore/include/source_stream.h"
#include "playcore/include/sync_extractor_sink.h"

// One thread uses it at a time. The stream is read and the sink is called on that thread;
// neither may call the extractor back. Times are in units of 100 ns.
struct ISyncExtractor : IUnknown {
  // False when the stream can't be decoded; then nothing is open.
  virtual bool Open(ISourceStream* stream) = 0;
  // Of the decoded sound. E_POINTER for a null pointer, and when nothing is open.
  virtual HRESULT GetInfo(int* sample_rate, int* bits_per_sample, int* channels,
                          int64_t* duration) = 0;
  // Between Open and the first Run, else E_FAIL. E_INVALIDARG for floats of other than 32
  // bits.
  virtual HRESULT SetOutputFormat(int sample_rate, int bits_per_sample, int channels,
                                  bool is_float) = 0;
  // Any number of times; -1 is an open end. The range comes in whole blocks, so there may
  // be a little more at both ends, and a lossy decoder may swallow the first block after a
  // seek. False for an empty range, without an output format, and when the sink has refused a
  // block. The sink is held until the next Run or Close.
  virtual bool Run(int64_t start, int64_t stop, ISyncExtractorSink* sink) = 0;
  virtual void Close() = 0;

 protected:
  ~ISyncExtractor() = default;
};

// E_POINTER for a null `out`; otherwise 0 and an extractor with one reference.
extern "C" HRESULT CreateSyncAudioInformationExtractor(ISyncExtractor** out);
