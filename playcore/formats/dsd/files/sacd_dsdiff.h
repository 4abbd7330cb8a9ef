// Reads DSDIFF files: one-bit audio, plain or as DST frames, in nested chunks.
// Marks may cut the sound into tracks.
#pragma once

#include <optional>
#include <vector>

#include "playcore/formats/dsd/files/dsdiff_chunks.h"
#include "playcore/formats/dsd/sacd_reader.h"

namespace playcore {

class sacd_dsdiff_t : public sacd_reader_t {
 public:
  // False also when the file has no sound.
  bool Open(sacd_media_t* media) override;

  int TrackCount(SacdArea area) const override;
  int ChannelCount() const override { return channels_; }
  // 65535 when the file leaves it open.
  int SpeakerLayout() const override { return speaker_layout_; }
  int SampleRate() const override { return static_cast<int>(sample_rate_); }

  bool SelectTrack(int track, SacdArea area) override;
  bool IsDst() const override { return dst_; }
  int64_t DataSize() const override { return read_end_ - read_start_; }
  double CurrentDuration() const override { return tracks_[current_track_].duration(); }

  bool ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) override;
  // To a frame's beginning. In a DST file without an index all frames before it are counted, once.
  double SeekSeconds(double seconds) override;

  void GetTrackInfo(int track, SacdTrackInfo* info) const override;

 private:
  struct Track {
    double duration() const { return stop > start ? stop - start : 0; }
    double start;  // seconds
    double stop;
  };
  struct Mark {
    int type;
    int seconds;
    int64_t samples;
  };

  bool ReadProperties(const DsdiffChunk& chunk, std::vector<uint8_t>* tag);
  bool ReadDstSound(const DsdiffChunk& chunk);
  void ReadMarks(const DsdiffChunk& chunk);
  void CutIntoTracks();

  struct DstFrame {
    int64_t begin;  // of its bytes
    int64_t size;
    int64_t end;
  };

  // Of the frame that sounds at this time; beyond the sound, the count of frames.
  int64_t FrameAt(double time) const;
  int64_t FramePosition(int64_t frame);
  int64_t CountedPosition(int64_t frame);
  // The first one that begins from the position on, and has so many bytes at most.
  std::optional<DstFrame> FindDstFrame(int64_t position, int64_t end, int64_t longest);
  // Where the next chunk may begin that belongs to DST sound; `end` without one.
  int64_t SkipDamage(int64_t position, int64_t end);
  bool ReadPlainFrame(uint8_t* buffer, int* length, SacdFrame* kind);
  bool ReadDstFrame(uint8_t* buffer, int* length, SacdFrame* kind);

  sacd_media_t* media_ = nullptr;
  uint32_t sample_rate_ = 0;
  uint16_t channels_ = 0;
  int speaker_layout_ = 65535;

  bool dst_ = false;
  int64_t sound_start_ = 0;
  int64_t sound_end_ = 0;
  int64_t index_start_ = 0;
  int64_t index_entries_ = 0;
  int64_t frame_size_ = 0;  // of plain sound
  int64_t frame_count_ = 0;
  std::vector<int64_t> counted_;  // where every 75th DST frame begins, as far as they are known

  std::vector<Mark> marks_;
  std::vector<Track> tracks_;
  std::vector<std::vector<uint8_t>> tags_;  // by track

  int current_track_ = 0;
  int64_t read_start_ = 0;
  int64_t read_end_ = 0;
};

}  // namespace playcore
