/*
 * Lists the tracks of the source at a path to the caller's sink, and answers whether there were
 * any; the sink may be null.
 */
#include "platform/base/native_library.h"
#include "playcore/formats/dsd/enumerate_super_cd_tracks.h"
#include "playcore/include/cd_track_info.h"

ZENMO_EXPORT bool GetCDTrackInfo(const wchar_t* path, ICDTrackInfoSink* sink) {
  if (!path) return false;
  std::vector<playcore::SuperCDTrackRecord> records;
  playcore::EnumerateSuperCDTracks(base::FilePath(path), &records);
  if (sink) {
    for (const auto& record : records) {
      // The text pointers lead into `records`, which is gone once this function returns.
      sink->OnTrack(record.index, record.duration, record.title.c_str(), record.album.c_str(),
                    record.artist.c_str());
    }
  }
  return !records.empty();
}
