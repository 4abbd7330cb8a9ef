// libavformat compares each tag of a file with all before it: 100,000 take a minute.
#pragma once

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/intreadwrite.h>
}

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <span>
#include <string_view>

#include "platform/ffmpeg/id3_tags.h"

namespace ffmpeg {

// No song has as many.
inline constexpr int kMostTags = 5000;

// While it lives, a demuxer that has read too many tags finds nothing more to read.
class TagLimit {
 public:
  explicit TagLimit(AVFormatContext* demuxer)
      : demuxer_(demuxer),
        io_(demuxer->pb),
        opaque_(io_->opaque),
        read_(io_->read_packet),
        seek_(io_->seek) {
    io_->opaque = this;
    io_->read_packet = [](void* opaque, uint8_t* buffer, int size) {
      auto* limit = static_cast<TagLimit*>(opaque);
      return limit->IsReached() ? AVERROR_EOF : limit->read_(limit->opaque_, buffer, size);
    };
    io_->seek = [](void* opaque, int64_t position, int whence) {
      auto* limit = static_cast<TagLimit*>(opaque);
      return limit->seek_(limit->opaque_, position, whence);
    };
  }
  TagLimit(const TagLimit&) = delete;
  TagLimit& operator=(const TagLimit&) = delete;
  ~TagLimit() {
    io_->opaque = opaque_;
    io_->read_packet = read_;
    io_->seek = seek_;
  }

 private:
  bool IsReached() const {
    int count = av_dict_count(demuxer_->metadata);
    for (const AVStream* stream : std::span(demuxer_->streams, demuxer_->nb_streams)) {
      count = std::max(count, av_dict_count(stream->metadata));
    }
    return count > kMostTags;
  }

  AVFormatContext* const demuxer_;
  AVIOContext* const io_;
  void* const opaque_;
  int (*const read_)(void* opaque, uint8_t* buffer, int size);
  int64_t (*const seek_)(void* opaque, int64_t position, int whence);
};

// The tags of FLAC, Ogg and WAVE, which libavformat reads in one piece. It moves the context's
// position.
class CommentCount {
 public:
  static bool IsPlausible(AVIOContext* io, std::string_view format) {
    const int64_t count = format == "flac"  ? CountInFlac(io)
                          : format == "ogg" ? CountInOgg(io)
                          : format == "wav" ? CountInWave(io)
                                            : 0;
    return count <= kMostTags;
  }

 private:
  // The writer's name stands before the count.
  static int64_t CountAt(AVIOContext* io, int64_t position) {
    constexpr uint32_t kLongestName = 1 << 24;
    avio_seek(io, position, SEEK_SET);
    const uint32_t name = avio_rl32(io);
    if (name > kLongestName) return 0;  // nothing is read then
    avio_skip(io, name);
    return avio_rl32(io);
  }

  static int64_t CountInFlac(AVIOContext* io) {
    constexpr int kComments = 4;
    int64_t count = 0;
    int64_t at = SkipId3Tags(io);
    avio_seek(io, at, SEEK_SET);
    bool is_last = avio_rb32(io) != MKBETAG('f', 'L', 'a', 'C');  // a stream's middle has no blocks
    for (at += 4; !is_last && !avio_feof(io);) {
      avio_seek(io, at, SEEK_SET);
      const int type = avio_r8(io);
      const int64_t size = avio_rb24(io);
      if ((type & 0x7F) == kComments) count += CountAt(io, at + 4);
      is_last = type & 0x80;
      at += 4 + size;
    }
    return count;
  }

  // They begin the second page of each stream.
  static int64_t CountInOgg(AVIOContext* io) {
    int64_t count = 0;
    int64_t at = SkipId3Tags(io);
    for (uint32_t page = 0; page < 2 && !avio_feof(io);) {
      uint8_t head[27], segments[255] = {}, mark[8];
      avio_seek(io, at, SEEK_SET);
      if (avio_read(io, head, sizeof(head)) < 27 || std::memcmp(head, "OggS", 4) != 0) break;
      avio_read(io, segments, head[26]);
      const int64_t data = at + 27 + head[26];
      at = std::accumulate(segments, std::end(segments), data);
      page = AV_RL32(&head[18]);
      if (page != 1 || avio_read(io, mark, sizeof(mark)) < 8) continue;
      if (std::memcmp(mark, "\3vorbis", 7) == 0) count += CountAt(io, data + 7);
      if (std::memcmp(mark, "OpusTags", 8) == 0) count += CountAt(io, data + 8);
      if ((mark[0] & 0x7F) == 4) count += CountAt(io, data + 4);  // FLAC's block
    }
    return count;
  }

  // ID3 tags are a chunk there.
  static int64_t CountInWave(AVIOContext* io) {
    int64_t count = 0;
    int64_t at = SkipId3Tags(io) + 12;
    while (!avio_feof(io) && avio_seek(io, at, SEEK_SET) == at) {
      const uint32_t type = avio_rl32(io);
      const int64_t size = avio_rl32(io);
      // Behind sound that arrives, or tells no size, libavformat looks for nothing either.
      if (type == MKTAG('d', 'a', 't', 'a') && (!io->seekable || size == 0)) break;
      at += 8;
      if (type == MKTAG('i', 'd', '3', ' ') || type == MKTAG('I', 'D', '3', ' ')) {
        count += CountId3Frames(io, at, at + size);
      }
      at += size + size % 2;
    }
    return count;
  }
  static int64_t CountId3Frames(AVIOContext* io, int64_t at, int64_t end) {
    unsigned char head[10];
    if (avio_read(io, head, 10) < 10) return 0;
    const bool has_short_bytes = head[3] == 4;
    int64_t count = 0;
    for (at += 10; at < end && avio_seek(io, at, SEEK_SET) == at; ++count) {
      if (avio_read(io, head, 10) < 10 || head[0] == 0) break;  // padding
      at += 10 + (has_short_bytes ? Id3Size(&head[4]) : AV_RB32(&head[4]));
    }
    return count;
  }
};

}  // namespace ffmpeg
