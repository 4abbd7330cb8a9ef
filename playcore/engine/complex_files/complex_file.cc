/*
 * Lists the tracks of disc images, cue sheets and archives, and opens a single track as a source
 * stream. Both exported functions pick the way by the upper-cased extension, and the helpers turn
 * each kind of track into the same ComplexFileTrackInfo. A listing is collected whole before the
 * sink hears of its first track. Null pointers from the host are answered with E_POINTER before
 * anything is opened.
 */
#include "playcore/include/complex_file.h"

#include "platform/base/files.h"
#include "platform/base/native_library.h"
#include "platform/base/strings.h"
#include "playcore/common/run_guarded.h"
#include "playcore/formats/dsd/enumerate_super_cd_tracks.h"
#include "playcore/formats/dsd/super_cd_stream.h"
#include "playcore/include/instant_media_info.h"
#include "playcore/sources/archive/archive.h"
#include "playcore/sources/archive/cue_sheet.h"

namespace playcore {
namespace {

class GetMediaInfoDelegate : public Archive::Delegate {
 public:
  bool GetMediaInfo(ISourceStream* source, int64_t* duration) override {
    return GetInstantMediaInfo(source, duration, nullptr, nullptr, nullptr, nullptr, nullptr,
                               nullptr, nullptr, nullptr);
  }
};

bool IsArchive(const std::wstring& extension) {
  return extension == L".ZIP" || extension == L".RAR";
}

// The performer is a parameter because a SuperCDTrackRecord calls it artist, while the cue and
// archive tracks call it performer. It comes by reference: c_str() of a copy would dangle on
// return.
template <class Track>
ComplexFileTrackInfo Describe(const Track& track, const std::wstring& performer) {
  ComplexFileTrackInfo info{};
  info.album = track.album.c_str();
  info.title = track.title.c_str();
  info.performer = performer.c_str();
  return info;
}

HRESULT AnalyzeDiscImageTracks(const base::FilePath& path, IComplexFileTrackSink* sink,
                               IAnalyzeComplexFileAbortDelegate* abort) {
  if (!base::PathExists(path) || base::DirectoryExists(path)) return E_INVALIDARG;
  std::vector<SuperCDTrackRecord> tracks;
  // Without an abort delegate the question is always answered with false. An image that yields no
  // tracks still gives S_OK, with no call to the sink.
  EnumerateSuperCDTracks(path, &tracks, [abort] { return abort && abort->ShouldAbort(); });
  for (const SuperCDTrackRecord& track : tracks) {
    ComplexFileTrackInfo info = Describe(track, track.artist);
    info.duration = track.duration;
    info.channels = track.channels;
    info.sample_rate = track.sample_rate;
    info.bit_rate = track.bit_rate;
    info.index = track.index;
    sink->OnTrack(&info);
  }
  return S_OK;
}

HRESULT AnalyzeCueSheetTracks(const base::FilePath& path, IComplexFileTrackSink* sink) {
  std::vector<CueTrack> tracks;
  CueSheet(path).ParseLines(tracks);
  for (const CueTrack& track : tracks) {
    ComplexFileTrackInfo info = Describe(track, track.performer);
    info.duration = CueDuration(track.start, track.end);
    info.start = track.start;
    info.end = track.end;
    sink->OnTrack(&info);
  }
  // S_FALSE passes SUCCEEDED, so a caller that cares about an empty sheet has to compare with it.
  return tracks.empty() ? S_FALSE : S_OK;
}

HRESULT AnalyzeArchiveTracks(const base::FilePath& path, IComplexFileTrackSink* sink,
                             IAnalyzeComplexFileAbortDelegate* abort) {
  // The archive is given only the address, so the delegate is declared outside the guarded call in
  // which the archive is opened.
  GetMediaInfoDelegate media_info;
  std::vector<ArchiveTrack> tracks;
  RunGuarded([&] {
    const std::shared_ptr<Archive> archive = OpenArchive(path, abort);
    archive->set_media_info_delegate(&media_info);
    archive->ListTracks(&tracks);
    return S_OK;
  });
  for (const ArchiveTrack& track : tracks) {
    ComplexFileTrackInfo info = Describe(track, track.performer);
    info.duration = track.duration;
    info.index = track.index;
    info.start = track.start;
    info.end = track.end;
    info.size = track.size;
    sink->OnTrack(&info);
  }
  return S_OK;
}

HRESULT OpenArchiveTrack(const base::FilePath& path, int32_t index,
                         scoped_refptr<ISourceStream>* stream) {
  GetMediaInfoDelegate media_info;
  const std::shared_ptr<Archive> archive = OpenArchive(path, nullptr);
  archive->set_media_info_delegate(&media_info);
  *stream = archive->SeekTrack(index);
  return *stream ? S_OK : E_FAIL;
}

HRESULT OpenDiscTrack(const base::FilePath& path, int32_t index,
                      scoped_refptr<ISourceStream>* stream) {
  // A constructor can return nothing, so it reports through result. The stream is set even then;
  // on failure the caller's scoped_refptr drops it.
  HRESULT result = S_OK;
  *stream = zenmo::Make<SuperCDStream>(path, index, nullptr, &result);
  return result;
}

}  // namespace
}  // namespace playcore

ZENMO_EXPORT HRESULT ComplexFileAnalyze(const wchar_t* path, IComplexFileTrackSink* sink,
                                        IAnalyzeComplexFileAbortDelegate* abort) {
  using namespace playcore;
  if (!path || !sink) return E_POINTER;
  const base::FilePath file(path);
  // A name that ends in ".Zip" thus compares equal to ".ZIP".
  const std::wstring extension = base::ToUpperASCII(file.Extension());
  if (extension == L".ISO" || extension == L".DSF" || extension == L".DFF") {
    return AnalyzeDiscImageTracks(file, sink, abort);
  }
  if (extension == L".CUE") return AnalyzeCueSheetTracks(file, sink);
  return IsArchive(extension) ? AnalyzeArchiveTracks(file, sink, abort) : E_FAIL;
}

ZENMO_EXPORT HRESULT CreateCompressSourceStream(const wchar_t* path, int32_t index,
                                                ISourceStream** stream) {
  using namespace playcore;
  if (!path || !stream) return E_POINTER;
  const base::FilePath file(path);
  // What is no archive goes to OpenDiscTrack, whatever its extension.
  const auto open =
      IsArchive(base::ToUpperASCII(file.Extension())) ? OpenArchiveTrack : OpenDiscTrack;
  scoped_refptr<ISourceStream> opened;
  const HRESULT result = RunGuarded([&] { return open(file, index, &opened); });
  // The host's pointer is left untouched on failure.
  if (FAILED(result)) return result;
  // opened gives up its own reference at the end of the scope. This one belongs to the caller, who
  // has to release it.
  opened->AddRef();
  *stream = opened.get();
  return S_OK;
}
