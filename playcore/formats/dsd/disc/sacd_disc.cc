#include "playcore/formats/dsd/disc/sacd_disc.h"

#include <algorithm>
#include <cstring>

#include "playcore/formats/dsd/dsd_bytes.h"

namespace playcore {

bool sacd_disc_t::Open(sacd_media_t* media) {
  sectors_ = SacdSectors::Find(media);
  std::optional<SacdToc> toc = sectors_ ? ReadSacdToc(*sectors_) : std::nullopt;
  if (toc) toc_ = std::move(*toc);
  return toc.has_value();
}

const SacdAreaToc& sacd_disc_t::AreaOf(SacdArea area) const {
  return area == kTwoChannelArea ? toc_.two_channel : toc_.multichannel;
}

int sacd_disc_t::TrackCount(SacdArea area) const {
  return static_cast<int>(AreaOf(area).tracks.size());
}

void sacd_disc_t::GetTrackInfo(int track, SacdTrackInfo* info) const {
  const int two_channel = TrackCount(kTwoChannelArea);
  if (track < 0 || track >= two_channel + TrackCount(kMultichannelArea)) return;
  const SacdTrack& entry = track < two_channel ? toc_.two_channel.tracks[track]
                                               : toc_.multichannel.tracks[track - two_channel];
  *info = {entry.duration, entry.title, toc_.album, toc_.artist};
}

int sacd_disc_t::ChannelCountOf(int track) const {
  return (track < TrackCount(kTwoChannelArea) ? toc_.two_channel : toc_.multichannel).channels;
}

bool sacd_disc_t::SelectTrack(int track, SacdArea area) {
  area_ = nullptr;
  duration_ = 0;
  const SacdAreaToc& toc = AreaOf(area);
  if (track < 0 || track >= TrackCount(area) || !toc.has_track_list) return false;

  const SacdTrack& entry = toc.tracks[track];
  const SacdTrack* next = track + 1 < TrackCount(area) ? &toc.tracks[track + 1] : nullptr;
  if (whole_area_) {
    start_ = track == 0 ? toc.first_sector : entry.start;
    end_ = std::max(start_, next ? next->start + 1 : toc.last_sector);
  } else {
    start_ = entry.start;
    end_ = start_ + entry.length;
  }
  shares_last_sector_ = next && next->start == end_ - 1;
  area_ = &toc;
  duration_ = entry.duration;
  MoveTo(start_);
  return true;
}

bool sacd_disc_t::SeekSeconds(double seconds) {
  if (!area_) return false;
  const double length = end_ - start_;
  const double offset = duration_ > 0 && seconds > 0 ? length * seconds / duration_ : 0;
  MoveTo(start_ + static_cast<int64_t>(std::min(offset, length)));
  return true;
}

void sacd_disc_t::MoveTo(int64_t sector) {
  next_sector_ = sector;
  sector_.Clear();
}

bool sacd_disc_t::ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) {
  *kind = SacdFrame::kDamaged;
  // What starts in a sector that two tracks share belongs to the second.
  if (!area_ || (next_sector_ == end_ && shares_last_sector_)) return false;
  const std::optional<Frame> frame = GatherFrame(std::span(buffer, *length));
  if (!frame) return false;
  if (frame->size == 0) return true;

  int size = static_cast<int>(frame->size);
  if (frame->kind == SacdFrame::kDsd) {
    const int whole = std::min(*length, ChannelCount() * (SampleRate() / 8 / 75));
    if (size < whole) std::fill(buffer + size, buffer + whole, kDsdSilence);
    size = std::max(size, whole);
  }
  *length = size;
  *kind = frame->kind;
  return true;
}

// Joins the packets from the next start of a frame up to the start after it, which waits for
// the next call. Nothing at the end of the track. The rest of a damaged frame has no start, so
// the next call passes over it.
std::optional<sacd_disc_t::Frame> sacd_disc_t::GatherFrame(std::span<uint8_t> buffer) {
  constexpr Frame kDamaged = {SacdFrame::kDamaged, 0};
  std::optional<Frame> frame;
  for (;;) {
    while (!sector_.empty()) {
      const SacdAudioSector::Packet packet = sector_.front();
      if (packet.starts_frame && frame) return frame;
      sector_.pop_front();
      if (packet.starts_frame) frame = {packet.is_dst ? SacdFrame::kDst : SacdFrame::kDsd, 0};
      if (!frame) continue;
      if (packet.is_broken || packet.bytes.size() > buffer.size() - frame->size) return kDamaged;
      std::memcpy(buffer.data() + frame->size, packet.bytes.data(), packet.bytes.size());
      frame->size += packet.bytes.size();
    }
    if (next_sector_ == end_) return frame;
    const int64_t sector = next_sector_++;
    if (sector_.Load(*sectors_, sector)) continue;
    if (sectors_->IsOnMedium(sector)) return kDamaged;
    // The medium ends here. A piece of a compressed frame would decode to noise.
    next_sector_ = end_;
    return frame && frame->kind == SacdFrame::kDsd ? frame : std::nullopt;
  }
}

}  // namespace playcore
