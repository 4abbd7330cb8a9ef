// The reader of one container of one-bit audio: lists its tracks and cuts the
// selected one into frames of 1/75 second.
//
// One thread at a time uses a reader and its medium. Everything in the file is
// wrong until checked; a reader reports failures as false and nothing else.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "playcore/formats/dsd/sacd_media.h"

namespace playcore {

// Texts are UTF-8, or bytes as the file has them.
struct SacdTrackInfo {
  double duration = 0;  // seconds
  std::string title;
  std::string album;
  std::string artist;
};

// A source may hold a track list for each; a file has tracks in one of them.
enum SacdArea { kTwoChannelArea = 1, kMultichannelArea = 2 };

enum class SacdFrame {
  kDamaged = -1,
  kDsd = 0,  // one byte of each channel in turn, the oldest of 8 samples highest
  kDst = 1,  // compressed
};

class sacd_reader_t {
 public:
  virtual ~sacd_reader_t() = default;

  // Null when there is no reader for this kind.
  static std::unique_ptr<sacd_reader_t> Create(SuperCDMediaKind kind);

  // Reads the headers, once. The medium outlives the reader.
  virtual bool Open(sacd_media_t* media) = 0;

  virtual int TrackCount(SacdArea area) const = 0;
  virtual int ChannelCount() const = 0;
  // Where the loudspeakers stand: 0 for stereo, 3 for 5 and 4 for 5.1 channels.
  virtual int SpeakerLayout() const = 0;
  virtual int SampleRate() const = 0;  // of the one-bit samples, Hz

  // Tracks count from 0 in each area.
  virtual bool SelectTrack(int track, SacdArea area) = 0;
  // Of the selected track.
  virtual bool IsDst() const = 0;
  virtual int64_t DataSize() const = 0;
  virtual double CurrentDuration() const = 0;  // seconds

  // Fills `buffer` with up to `*length` bytes, and says how many. False at the
  // end of the track.
  virtual bool ReadFrame(uint8_t* buffer, int* length, SacdFrame* kind) = 0;
  // Within the selected track; frames then come from there or a little before. Answers the time
  // of the first one.
  virtual double SeekSeconds(double seconds) = 0;

  // Tracks of the two-channel area count first, then the others.
  virtual void GetTrackInfo(int track, SacdTrackInfo* info) const = 0;
  // Counted alike. Only the tracks of a disc differ in their channels.
  virtual int ChannelCountOf(int track) const { return ChannelCount(); }

  // No medium can be written.
  bool WriteTags() { return false; }
};

}  // namespace playcore
