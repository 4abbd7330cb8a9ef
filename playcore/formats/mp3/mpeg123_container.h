// MPEG audio, Layer I to III, as a bare sequence of frames: what the player
// calls MP3.
#pragma once

#include <vector>

#include "playcore/formats/mp3/mpeg_audio_header.h"
#include "playcore/formats/splitter/media_container.h"

struct ISourceStreamBuffering;

namespace playcore {

class AudioTrack;

// Durations and seeks come from an index of every frame, not from the tables
// that encoders write in front. A file is indexed when it is opened. A stream
// that is still arriving is indexed bit by bit in OnBufferingProgress; until
// then its duration is an estimate that gets better.
class MPEG123Container : public MediaContainer {
 public:
  explicit MPEG123Container(ISourceStream* stream);
  ~MPEG123Container() override;

  // False unless there are six frames in a row. With strictStart the first has
  // to stand right behind the junk at the front.
  bool Open() override;
  bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) override;
  bool Prepare() override { return true; }
  // Lands a frame early; the packets count from the requested time all the same.
  bool Seek(int64_t target, int64_t* actual) override;
  void OnBufferingProgress() override;
  int32_t GetDataOffset() override;
  int64_t GetDataSize() override;
  std::string GetFormatName() override { return "MP3"; }
  // One frame, with the junk that stands before it.
  bool ReadPacket(PacketList& packets) override;

 private:
  struct Frame {
    int64_t start;  // in units of 100 ns
    int64_t position;
    int64_t duration;
    int32_t length;  // in bytes, with the header

    int64_t end_time() const { return start + duration; }
    int64_t end() const { return position + length; }
  };
  enum class Found { kHere, kBehindJunk, kNothing };
  enum class Source { kStream, kArrived };

  // Searches from the stream's position up to `limit`, and leaves it behind the
  // header that it found.
  Found FindNextFrameHeader(int64_t limit, Source source, MpegAudioHeader* header);
  bool FindFrameBehindJunk(int64_t from, MpegAudioHeader* header);
  // The frame whose header was just read.
  bool ParseFrame(const MpegAudioHeader& header, Frame* frame);
  void AppendFrame(const Frame& frame);
  void ClearIndex();

  bool BuildIndex();
  bool StartsWithHeader();
  bool CollectFirstFrames();
  void ScanAllFrames(bool* bit_rate_varies);
  bool DropInfoFrame();
  void BuildTrack(bool bit_rate_varies);

  void ExtendIndex(int64_t available);
  void EstimateDuration();
  int64_t GuessPosition(int64_t time) const;
  void SetExactDuration();

  int64_t IndexedTime() const { return frames_.empty() ? 0 : frames_.back().end_time(); }
  int64_t IndexedEnd() const;

  // What is read: the stream, or a window over it while Open scans a whole file.
  scoped_refptr<ISourceStream> input_;
  scoped_refptr<ISourceStreamBuffering> buffering_;
  int64_t data_start_ = 0;
  int64_t data_end_;
  std::vector<Frame> frames_;
  int64_t indexed_bytes_ = 0;
  bool index_complete_ = false;
  int64_t scan_position_ = 0;
  MpegAudioHeader header_;  // the track's
  scoped_refptr<AudioTrack> track_;
  int64_t next_time_ = 0;  // of the next packet
};

}  // namespace playcore
