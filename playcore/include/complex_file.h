// Files that hold several songs: disc images and DSD files, cue sheets, zip and rar archives.
#pragma once

#include "playcore/include/source_stream.h"

// What doesn't apply is 0, or an empty text. The texts are valid during the call.
struct ComplexFileTrackInfo {
  const wchar_t* album;
  const wchar_t* title;  // of an archive's entry: its name, which must never be used as a path
  const wchar_t* performer;
  int32_t reserved1;
  int64_t duration;  // in units of 100 ns; 0 for an archive's entry
  // These four only for DSD.
  int32_t channels;
  int32_t sample_rate;
  int32_t third_property;  // always 0
  int32_t bit_rate;        // bits per second
  // For CreateCompressSourceStream. An archive's indices may have gaps; the tracks of a cue
  // sheet that is a file of its own all have 0.
  int32_t index;
  int32_t reserved2;
  // A cue track's range in its audio, in ms. One that ends before it starts runs to the audio's
  // end, and its duration is negative.
  int64_t start;
  int64_t end;
  int64_t size;  // of an archive's entry, in bytes
};

struct IComplexFileTrackSink : IUnknown {
  // Once for each track, in their order. The result isn't used.
  virtual HRESULT OnTrack(const ComplexFileTrackInfo* track) = 0;

 protected:
  ~IComplexFileTrackSink() = default;
};

struct IAnalyzeComplexFileAbortDelegate : IUnknown {
  // True cuts the list short. Asked before each track of a disc and each read of an archive.
  virtual bool ShouldAbort() = 0;

 protected:
  ~IAnalyzeComplexFileAbortDelegate() = default;
};

// Exported by the player core. Both work on the caller's thread, go by the path's extension in
// any case, and give E_POINTER for a null argument other than `abort`.
extern "C" {

// Lists the tracks, and keeps no reference to the sink or the delegate.
//   .iso .dsf .dff   E_INVALIDARG when the path is no file
//   .cue             S_FALSE without tracks; the host finds the sheet's audio itself
//   .zip .rar        S_OK even when it is missing or damaged: the list is then empty or short
//   any other        E_FAIL
HRESULT ComplexFileAnalyze(const wchar_t* path, IComplexFileTrackSink* sink,
                           IAnalyzeComplexFileAbortDelegate* abort);

// Opens a track of a zip or rar archive, or else of a disc image or DSD file. The stream of a cue
// track is its whole audio. A failure leaves `*stream` alone; damage may show only in a read.
HRESULT CreateCompressSourceStream(const wchar_t* path, int32_t index, ISourceStream** stream);
}
