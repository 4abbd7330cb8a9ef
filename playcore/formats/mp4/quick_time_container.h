// MP4 files: AAC, ALAC, AC-3 and MPEG sound, and H.264 pictures.
#pragma once

#include <span>

#include "platform/ffmpeg/ffmpeg.h"
#include "playcore/formats/mp4/mp4_box.h"
#include "playcore/formats/mp4/mp4_samples.h"
#include "playcore/formats/splitter/media_container.h"

namespace playcore {

class AudioTrack;

// libavformat reads the sample tables; the samples themselves are read here, in the
// order of their times. What an edit list leaves out in front has times before 0. A track that
// can't be read any further has ended, and the others go on.
class QuickTimeContainer : public MediaContainer {
 public:
  explicit QuickTimeContainer(ISourceStream* stream) : MediaContainer(stream) {}

  // False for files that come in fragments, which have no tables.
  bool Open() override;
  // False when a track has sound that no decoder takes from here: another splitter
  // may know better.
  bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) override;
  bool Prepare() override { return true; }
  // To the last key picture up to the target, and to the sound shortly before it.
  bool Seek(int64_t target, int64_t* actual) override;
  // That of the last sound track.
  std::string GetFormatName() override { return format_name_; }
  bool ReadPacket(PacketList& packets) override;

 private:
  // A track that was handed out as the stream of that number.
  struct Source {
    int32_t stream_number;
    bool is_video;
    Mp4Samples samples;
  };

  // For the decoders that may take it; false when there is none.
  bool DescribeSound(const AVCodecParameters& codec, const Mp4Samples& samples,
                     std::span<const uint8_t> sample_entry, AudioTrack* track);
  bool DescribeMpegSound(const Mp4Samples& samples, AudioTrack* track);

  scoped_refptr<MediaPacket> ReadSample(const Source& source);

  ffmpeg::IoContext io_;
  ffmpeg::Demuxer demuxer_;
  Mp4Box movie_;
  std::vector<Source> sources_;
  std::string format_name_ = "MP4";
};

}  // namespace playcore
