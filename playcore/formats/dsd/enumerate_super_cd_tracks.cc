/*
 * Opens a source, asks its reader about one track after the other and turns the answers into
 * records. A source that can't be opened or read counts as having no tracks.
 */
#include "playcore/formats/dsd/enumerate_super_cd_tracks.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/formats/dsd/open_super_cd_media.h"
#include "playcore/formats/dsd/sacd_reader.h"

namespace playcore {
namespace {

// Up to the first 0: old tags fill their fields up with them.
std::wstring ToWide(const std::string& text) { return base::SysNativeMBToWide(text.c_str()); }

}  // namespace

int EnumerateSuperCDTracks(const base::FilePath& path, std::vector<SuperCDTrackRecord>* records,
                           const std::function<bool()>& stop) {
  std::unique_ptr<sacd_media_t> media = OpenSuperCDMedia(path);
  if (!media) return 0;
  std::unique_ptr<sacd_reader_t> reader = sacd_reader_t::Create(media->Kind());
  if (!reader || !reader->Open(media.get())) return 0;

  const int count = reader->TrackCount(kTwoChannelArea) + reader->TrackCount(kMultichannelArea);
  double total = 0;
  for (int i = 0; i < count; ++i) {
    // The records appended so far keep a bit rate of 0, as it is set only after the loop.
    if (stop && stop()) return 0;
    SacdTrackInfo info;
    reader->GetTrackInfo(i, &info);
    total += info.duration;
    records->push_back({.index = i,
                        .duration = DsdTime(info.duration),
                        .title = ToWide(info.title),
                        .album = ToWide(info.album),
                        .artist = ToWide(info.artist),
                        .channels = reader->ChannelCountOf(i),
                        .sample_rate = reader->SampleRate()});
  }
  // An average over the whole source: 4,000,000 bytes in 10 s give 3,200,000 bits per second.
  // Without any playing time it is 0, and the cap is the largest int32_t, which keeps the cast
  // below in range.
  const double bit_rate = total > 0 ? std::min(media->Size() * 8 / total, 0x1p31 - 1) : 0;
  for (SuperCDTrackRecord& record : *records) record.bit_rate = static_cast<int32_t>(bit_rate);
  return count;
}

}  // namespace playcore
