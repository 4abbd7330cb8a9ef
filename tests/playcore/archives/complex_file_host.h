// A host that lists and opens the tracks of files.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/encodings.h"
#include "playcore/include/complex_file.h"
#include "playcore/sources/archive/testing/sample_archives.h"
#include "tests/playcore/player_host.h"

namespace test {

// As a host has one all the time. It keeps the codec library loaded, which every probe and every
// unpacking would else load anew.
struct IdlePlayer {
  Sink sink;
  const scoped_refptr<ICorePlayer2> player = CreatePlayer(&sink);
};

// With texts that last; the record's own are gone.
struct ListedTrack : ComplexFileTrackInfo {
  std::wstring album_text;
  std::wstring title_text;
  std::wstring performer_text;
};

struct TrackSink : zenmo::Implements<IComplexFileTrackSink> {
  HRESULT OnTrack(const ComplexFileTrackInfo* track) override {
    tracks.push_back({*track, track->album, track->title, track->performer});
    return E_FAIL;
  }
  std::vector<ListedTrack> tracks;
};

inline HRESULT Analyze(const std::string& path, IComplexFileTrackSink* sink,
                       IAnalyzeComplexFileAbortDelegate* abort = nullptr) {
  const auto analyze = PlayCore().Get<decltype(ComplexFileAnalyze)>("ComplexFileAnalyze");
  return analyze(base::UTF8ToWide(path).c_str(), sink, abort);
}

inline std::vector<ListedTrack> ListTracks(const std::string& path,
                                           IAnalyzeComplexFileAbortDelegate* abort = nullptr) {
  const auto sink = zenmo::Make<TrackSink>();
  EXPECT_EQ(Analyze(path, sink.get(), abort), S_OK);
  EXPECT_EQ(sink->AddRef(), 2u) << "a reference is left";
  sink->Release();
  return sink->tracks;
}

inline scoped_refptr<ISourceStream> OpenTrack(const std::string& path, int index) {
  const auto create =
      PlayCore().Get<decltype(CreateCompressSourceStream)>("CreateCompressSourceStream");
  scoped_refptr<ISourceStream> stream;
  const HRESULT result = create(base::UTF8ToWide(path).c_str(), index, stream.Receive());
  EXPECT_EQ(result, stream ? S_OK : E_FAIL);
  return stream;
}

// From the position to the end, with a second try after each failure, as a splitter may make.
// Nothing without a stream, or when it doesn't get there.
inline std::optional<std::string> ReadToEnd(const scoped_refptr<ISourceStream>& stream) {
  if (!stream) return std::nullopt;
  std::string bytes;
  char piece[10'000];
  int failures = 0;
  for (bool at_end = false; stream->IsEOF(&at_end), !at_end;) {
    uint32_t count = 0;
    stream->Read(piece, sizeof(piece), &count);
    bytes.append(piece, count);
    failures = count > 0 ? 0 : failures + 1;
    if (failures == 2) return std::nullopt;
  }
  return bytes;
}

}  // namespace test
