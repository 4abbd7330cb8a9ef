// FFmpeg's objects as handles that free themselves, and demuxers that read a byte
// stream.
//
//   ffmpeg::IoContext io = ffmpeg::ReadFrom(stream);
//   ffmpeg::Demuxer demuxer = ffmpeg::OpenDemuxer(io.get(), "flac,ogg");
//   ffmpeg::Packet packet(av_packet_alloc());
//   while (av_read_frame(demuxer.get(), packet.get()) == 0) ...
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/intreadwrite.h>
#include <libswresample/swresample.h>
}

#include <algorithm>
#include <memory>
#include <optional>
#include <string_view>

#include "platform/ffmpeg/id3_tags.h"
#include "platform/ffmpeg/matroska_head.h"
#include "platform/ffmpeg/mp4_table_check.h"
#include "platform/ffmpeg/tag_limit.h"

namespace ffmpeg {

// What libraries have to say about a file is no matter of the program's output.
inline const bool kQuiet = (av_log_set_level(AV_LOG_QUIET), true);
// A small file may claim an index of gigabytes. That of 24 hours of sound needs 200 MB.
inline const bool kFrugal = (av_max_alloc(256 << 20), true);

template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(&object);
  }
};

struct FreeIoContext {
  void operator()(AVIOContext* io) const {
    av_freep(&io->buffer);  // what it still holds is not written
    avio_context_free(&io);
  }
};

struct FreeMuxer {
  void operator()(AVFormatContext* muxer) const { avformat_free_context(muxer); }
};

using Packet = std::unique_ptr<AVPacket, Free<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Free<av_frame_free>>;
using Codec = std::unique_ptr<AVCodecContext, Free<avcodec_free_context>>;
using Parameters = std::unique_ptr<AVCodecParameters, Free<avcodec_parameters_free>>;
using Resampler = std::unique_ptr<SwrContext, Free<swr_free>>;
using IoContext = std::unique_ptr<AVIOContext, FreeIoContext>;
// Both leave their IoContext to its own handle, which outlives them.
using Demuxer = std::unique_ptr<AVFormatContext, Free<avformat_close_input>>;
using Muxer = std::unique_ptr<AVFormatContext, FreeMuxer>;

// Options and tags.
class Dictionary {
 public:
  Dictionary() = default;
  Dictionary(const Dictionary&) = delete;
  Dictionary& operator=(const Dictionary&) = delete;
  ~Dictionary() { av_dict_free(&entries_); }

  void Set(const char* key, const char* value) { av_dict_set(&entries_, key, value, 0); }
  // For functions that take entries out, or put some in.
  AVDictionary** get() { return &entries_; }

 private:
  AVDictionary* entries_ = nullptr;
};

inline constexpr int kIoBufferSize = 32 * 1024;

// Reads a stream that has the operations of the player core's ISourceStream. The
// stream outlives the context. Whatever a read answers, the count tells what came.
template <class Stream>
IoContext ReadFrom(Stream* stream) {
  auto read = [](void* opaque, uint8_t* buffer, int size) {
    auto* stream = static_cast<Stream*>(opaque);
    uint32_t count = 0;
    const auto result = stream->Read(buffer, static_cast<uint32_t>(size), &count);
    if (count > 0) return static_cast<int>(std::min<uint32_t>(count, size));
    bool at_end = false;
    if (result < 0 && (stream->IsEOF(&at_end) < 0 || !at_end)) return AVERROR(EIO);
    return AVERROR_EOF;
  };
  // libavformat knows where it is, and asks for no other seeks.
  auto seek = [](void* opaque, int64_t position, int whence) -> int64_t {
    auto* stream = static_cast<Stream*>(opaque);
    int64_t size = 0;
    if (whence & AVSEEK_SIZE) {
      return stream->GetSize(&size) < 0 || size == INT64_MAX ? AVERROR(ENOSYS) : size;
    }
    if ((whence & ~AVSEEK_FORCE) != SEEK_SET || position < 0) return AVERROR(EINVAL);
    return stream->Seek(position) < 0 ? AVERROR(EIO) : position;
  };
  auto* buffer = static_cast<uint8_t*>(av_malloc(kIoBufferSize));
  return IoContext(avio_alloc_context(buffer, kIoBufferSize, 0, stream, read, nullptr, seek));
}

// Null when none is found. Tags of that size stand in front. Of data that `is_arriving` little is
// read: what libavformat isn't sure of, such as radio that is joined in mid-frame, would keep it
// waiting for seconds.
inline const AVInputFormat* FindFormat(AVIOContext* io, int64_t tags, bool is_arriving) {
  constexpr int64_t kLargestTags = 64 << 20;
  const unsigned behind_tags = is_arriving ? 16 << 10 : 1 << 20;
  const AVInputFormat* format = nullptr;
  if (tags > kLargestTags || avio_seek(io, 0, SEEK_SET) != 0) return nullptr;
  const auto offset = static_cast<unsigned>(tags);
  av_probe_input_buffer2(io, &format, "", nullptr, offset, offset + behind_tags);
  return format;
}

// With which flags libavformat opens the file in a short time and little memory. Nothing where it
// can't. It moves the context's position.
inline std::optional<int> FlagsFor(const AVInputFormat* format, AVIOContext* io, bool is_arriving) {
  constexpr int64_t kMostEarlyCues = 1000;  // good files may have a few
  const std::string_view name = format->name;
  bool is_plausible = true, ignores_index = false;
  if (name.starts_with("mov")) {
    is_plausible = Mp4TableCheck::IsPlausible(io, is_arriving);
    ignores_index = is_arriving;
  } else if (name.starts_with("matroska")) {
    const auto head = MatroskaHead::Read(io, is_arriving);
    is_plausible = head.tags <= kMostTags;
    ignores_index = head.early_cues > kMostEarlyCues;
  } else {
    is_plausible = CommentCount::IsPlausible(io, name);
  }
  if (!is_plausible) return std::nullopt;
  return ignores_index ? AVFMT_FLAG_IGNIDX : 0;
}

// Null when the data is in none of the formats, which are named as libavformat
// does and separated by commas. `options`, which may be null, are the demuxer's.
// Nothing else is opened, whatever files or addresses the data names. A file that would take
// gigabytes or minutes is refused. ID3 tags in front aren't read: skip_initial_bytes tells their
// size. Of data that `is_arriving` no more is probed than needed, and the boxes behind an MP4
// file's tables and first samples are left for later.
inline Demuxer OpenDemuxer(AVIOContext* io, const char* formats, Dictionary* options = nullptr,
                           bool is_arriving = false) {
  const int64_t tags = SkipId3Tags(io);
  const AVInputFormat* format = FindFormat(io, tags, is_arriving);
  const auto flags = format ? FlagsFor(format, io, is_arriving) : std::nullopt;
  if (!flags || avio_seek(io, 0, SEEK_SET) != 0) return nullptr;
  AVFormatContext* context = avformat_alloc_context();
  if (!context) return nullptr;
  context->pb = io;
  context->flags |= *flags;
  // Each takes memory of its own, also of a small file. Recordings of many stations have more.
  if (format->name != std::string_view("mpegts")) context->max_streams = 128;
  context->skip_initial_bytes = tags;
  context->format_whitelist = av_strdup(formats);
  context->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
    return AVERROR(EPERM);
  };
  const TagLimit limit(context);
  // It frees the context when it fails.
  const int result =
      avformat_open_input(&context, nullptr, format, options ? options->get() : nullptr);
  return Demuxer(result < 0 ? nullptr : context);
}

}  // namespace ffmpeg
