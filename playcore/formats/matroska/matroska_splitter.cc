#include "playcore/formats/matroska/matroska_splitter.h"

#include "playcore/formats/matroska/matroska_container.h"
#include "playcore/formats/matroska/matroska_splitter_output_pin.h"

namespace playcore {

MatroskaSplitter::MatroskaSplitter(IUnknown* outer, HRESULT* result)
    : StreamSplitter({.filter_name = "MatroskaSplitter",
                      .pin_name = nullptr,
                      .clsid = GUID_NULL,
                      .make_container = MakeContainer<MatroskaContainer>},
                     outer, result) {}

zenmo::Unknown* MatroskaSplitter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new MatroskaSplitter(outer, result);
}

HRESULT MatroskaSplitter::CreateOutputPins() {
  std::vector<scoped_refptr<Track>> tracks;
  if (!container()->GetTracks(tracks)) return kUnrecognised;
  int audio_count = 0, video_count = 0;
  for (const auto& track : tracks) {
    const std::string kind = track->GetKind() == Track::kAudio
                                 ? ", Audio " + std::to_string(++audio_count)
                                 : ", Video " + std::to_string(++video_count);
    const std::string name = "MKVSplOutput - Track " + std::to_string(track->stream_number) + kind;
    AddOutputPin(std::make_unique<MatroskaSplitterOutputPin>(
        track->media_types, name.c_str(), this, lock(), track->stream_number, nullptr));
  }
  return tracks.empty() ? E_FAIL : S_OK;
}

}  // namespace playcore
