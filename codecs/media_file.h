// A song as libavformat reads it: its tracks and their packets.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "codecs/arriving_input.h"
#include "codecs/asf_input.h"
#include "platform/base/ref_counted.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/media_time.h"
#include "platform/graph/media_type.h"
#include "playcore/include/source_stream.h"

namespace codecs {

// One thread uses it at a time. Times are in units of 100 ns and count from the
// beginning of the song.
//
// Of a stream that is still arriving it waits only for what it is asked for. Its end is
// awaited only where the format can't begin without it.
//
// ASF files in a row are one song, as far as their sound has one format.
class MediaFile {
 public:
  // With pictures, the first H.264 stream that is no cover, and whose configuration record
  // stands in the file's header, is a track behind those of the sound.
  enum class Pictures { kWithout, kWith };

  // Null when the stream has no track in a format of ours. Whatever the data
  // names, no other file is opened.
  static std::unique_ptr<MediaFile> Open(scoped_refptr<ISourceStream> stream,
                                         Pictures pictures = Pictures::kWithout);

  int track_count() const { return static_cast<int>(tracks_.size()); }
  const AVCodecParameters& track(int index) const { return *tracks_[index].stream->codecpar; }
  // Null for a sound track; `track` tells of those alone.
  const MediaType* video_type(int index) const {
    return tracks_[index].video_type ? &*tracks_[index].video_type : nullptr;
  }
  // No more packets of the pictures are read.
  void DropPictures();
  // A guess for a song that still arrives and whose length stands only in its end.
  int64_t duration() const { return duration_; }
  // The true one instead of a guess, once all has arrived. It is told once.
  std::optional<int64_t> MeasureArrivedSong();
  int BitRate(int track) const;  // bits per second
  // As libavformat names it.
  const char* container() const { return demuxer_->iformat->name; }

  struct Packet {
    int track;
    int64_t start;
    int64_t end;
    ffmpeg::Packet data;
  };
  // Nothing at the end, and when the data can't be read any further.
  std::optional<Packet> Read();
  // The next packets begin at the position or, if they can't, somewhere before it; the
  // pictures at a key frame.
  void Seek(int64_t position);

 private:
  struct Track {
    AVStream* stream;
    int64_t end;  // of the last packet: the start of one that tells none
    std::optional<MediaType> video_type = std::nullopt;
    std::optional<int64_t> told = std::nullopt;  // the start that the last packet told
  };

  // One of the ASF files in a row. Every other song has only one.
  struct Entry {
    int64_t offset;  // in the stream
    int64_t start;   // in the song
  };

  MediaFile(scoped_refptr<ISourceStream> stream, std::unique_ptr<ArrivingInput> arriving,
            Pictures pictures)
      : stream_(std::move(stream)), arriving_(std::move(arriving)), pictures_(pictures) {}
  // Reads the headers. False when there is nothing to play, and no track then.
  bool Load(size_t entry = 0);
  bool OpenDemuxer();
  ffmpeg::IoContext OpenInput();
  // The next packet of any stream, also from the next entry.
  bool ReadFrame(AVPacket* data);
  bool LoadNextEntry();
  bool IsOgg() const { return demuxer_ && container() == std::string_view("ogg"); }
  // Whether the song goes on there though the times jump. In an arriving Ogg stream each song of a
  // radio begins at 0 again, and so does the first page of FLAC that is joined in mid-song.
  bool IsJump(const Track& track, int64_t told) const;
  int64_t OggPreroll() const;
  // A download drops what lies far behind.
  bool HasBeginning();
  // Without a seek: what comes next counts from there.
  void GoOnAt(int64_t position);
  // In the index or in the data. False when the position wasn't found.
  bool Search(int64_t position);
  // Before the streams are searched for their properties.
  std::optional<Track> FindVideoTrack() const;
  int64_t FindDuration();
  // From the entry's beginning on, packet by packet. The one that reaches the position is
  // held back for the next Read: it may last a second.
  void ReadTo(int64_t position);

  const scoped_refptr<ISourceStream> stream_;
  const std::unique_ptr<ArrivingInput> arriving_;  // null for a stream that never waits
  const Pictures pictures_;
  bool drops_pictures_ = false;
  std::vector<Entry> entries_ = {{0, 0}};  // those that have been met
  size_t entry_ = 0;
  std::unique_ptr<AsfInput> asf_;  // null for other formats
  ffmpeg::IoContext io_;
  ffmpeg::Demuxer demuxer_;
  std::vector<Track> tracks_;
  int seek_stream_ = -1;  // by which libavformat would seek, or negative
  int64_t origin_ = 0;    // where the song begins, in libavformat's times
  int64_t duration_ = 0;
  bool is_to_be_measured_ = false;  // when all has arrived
  std::optional<int64_t> skip_to_;  // the rest of a seek: packets before it are dropped
  std::optional<Packet> held_back_;
  int64_t cover_bytes_ = 0;
  int64_t measured_bit_rate_ = 0;  // 0 where the file tells one
  bool at_beginning_ = true;       // nothing has been read yet
  bool times_stand_still_ = false;
  bool times_jump_ = false;  // a position is only found by reading from the beginning
  int64_t sought_ = 0;       // by the last seek
};

}  // namespace codecs
