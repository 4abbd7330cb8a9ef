// Reads SACDs and their images: two areas of tracks, whose frames run through the packets of
// their sectors.
#pragma once

#include <optional>
#include <span>

#include "playcore/formats/dsd/disc/sacd_audio_sector.h"
#include "playcore/formats/dsd/disc/sacd_toc.h"
#include "playcore/formats/dsd/sacd_reader.h"

namespace playcore {

class sacd_disc_t : public sacd_reader_t {
 public:
  // An area that is broken is left out, so a disc may open without tracks.
  bool Open(sacd_media_t* media) override;

  int TrackCount(SacdArea area) const override;
  // Of the selected track's area; 0 without one.
  int ChannelCount() const override { return area_ ? area_->channels : 0; }
  int SpeakerLayout() const override { return area_ ? area_->speaker_layout : 0; }
  int SampleRate() const override { return 2822400; }

  // Tracks that are selected from now on reach up to the next one, so that together they
  // cover their area with its pauses.
  void SetWholeArea(bool whole_area) { whole_area_ = whole_area; }
  bool SelectTrack(int track, SacdArea area) override;
  bool IsDst() const override { return area_ && area_->is_dst; }
  int64_t DataSize() const override { return area_ ? (end_ - start_) * sectors_->stride() : 0; }
  double CurrentDuration() const override { return duration_; }

  // A sector that can't be read, and a frame that is too long, each give one damaged frame.
  // A track ends where the medium ends.
  bool ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) override;
  // By the times that the sectors tell. Where those are broken, by the share of the track's
  // sectors, to the next frame that starts there.
  double SeekSeconds(double seconds) override;

  void GetTrackInfo(int track, SacdTrackInfo* info) const override;
  int ChannelCountOf(int track) const override;

 private:
  struct Frame {
    SacdFrame kind;
    size_t size;
  };

  // Where a frame starts, and its time in 1/75 s.
  struct FrameStart {
    int64_t sector;
    int time;
  };

  const SacdAreaToc& AreaOf(SacdArea area) const;
  std::optional<Frame> GatherFrame(std::span<uint8_t> buffer);
  void MoveTo(int64_t sector);
  // The first one from the sector on.
  std::optional<FrameStart> FindStart(int64_t sector, int64_t end) const;
  // The last one, at the beginning of a sector's frames, that isn't later than `time`.
  std::optional<FrameStart> Search(const FrameStart& first, int time) const;

  std::optional<SacdSectors> sectors_;
  SacdToc toc_;
  bool whole_area_ = false;

  // The selected track.
  const SacdAreaToc* area_ = nullptr;
  int64_t start_ = 0;  // sectors
  int64_t end_ = 0;
  bool shares_last_sector_ = false;  // with the next track
  double duration_ = 0;

  int64_t next_sector_ = 0;
  SacdAudioSector sector_;  // the one before that
};

}  // namespace playcore
