#include "playcore/formats/dsd/disc/sacd_disc.h"

#include <algorithm>
#include <cstring>

#include "playcore/formats/dsd/dsd_bytes.h"

namespace playcore {
namespace {

constexpr int kFramesPerSecond = 75;

}  // namespace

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

double sacd_disc_t::SeekSeconds(double seconds) {
  if (!area_) return 0;
  const double share = duration_ > 0 ? std::clamp(seconds / duration_, 0.0, 1.0) : 0;
  MoveTo(start_ + static_cast<int64_t>((end_ - start_) * share));
  const double target = share * duration_;
  if (share == 0 || share == 1) return target;
  // Compressed frames differ in size.
  const std::optional<FrameStart> first = FindStart(start_, end_);
  if (!first) return target;
  // A time at a frame's very beginning may come out a hair too early.
  const int frames = static_cast<int>(target * kFramesPerSecond + 1e-6);
  const std::optional<FrameStart> found = Search(*first, first->time + frames);
  if (!found) return target;
  MoveTo(found->sector);
  return static_cast<double>(found->time - first->time) / kFramesPerSecond;
}

std::optional<sacd_disc_t::FrameStart> sacd_disc_t::FindStart(int64_t sector, int64_t end) const {
  SacdAudioSector candidate;
  for (; sector < end; ++sector) {
    if (!candidate.Load(*sectors_, sector) && !sectors_->IsOnMedium(sector)) break;
    for (; !candidate.empty(); candidate.pop_front()) {
      if (candidate.front().starts_frame) return FrameStart{sector, candidate.front().time};
    }
  }
  return std::nullopt;
}

// A drive takes a tenth of a second for each jump: mostly the guess by time is near at once, and
// the rest is read in a row. Nothing when the times don't rise.
std::optional<sacd_disc_t::FrameStart> sacd_disc_t::Search(const FrameStart& first,
                                                           int time) const {
  constexpr int kNear = kFramesPerSecond / 4;
  FrameStart before = first;
  FrameStart after = {end_, first.time + static_cast<int>(duration_ * kFramesPerSecond)};
  for (int step = 0; time - before.time > kNear && after.sector - before.sector > 1; ++step) {
    const int64_t room = after.sector - before.sector;
    const double share = step % 4 == 3 || after.time <= before.time
                             ? 0.5
                             : 1.0 * (time - before.time) / (after.time - before.time);
    const int64_t guess =
        before.sector + std::clamp(static_cast<int64_t>(room * share), int64_t{1}, room - 1);
    const std::optional<FrameStart> found = FindStart(guess, after.sector);
    if (found && found->time <= before.time) return std::nullopt;
    if (found && found->time <= time) {
      before = *found;
    } else {
      after = {guess, found ? found->time : after.time};
    }
  }
  for (;;) {
    const std::optional<FrameStart> next = FindStart(before.sector + 1, after.sector);
    if (!next || next->time > time) return before;
    before = *next;
  }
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
