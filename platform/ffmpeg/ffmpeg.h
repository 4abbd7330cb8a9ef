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

#include "platform/ffmpeg/id3_tags.h"
#include "platform/ffmpeg/mp4_table_check.h"

namespace ffmpeg {

// What libraries have to say about a file is no matter of the program's output.
inline const bool kQuiet = (av_log_set_level(AV_LOG_QUIET), true);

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

// How much of data that is still arriving may be read to tell its format. What libavformat
// isn't sure of, such as radio that is joined in mid-frame, would keep it waiting for seconds.
inline unsigned ShortProbeSize(AVIOContext* io) {
  constexpr int64_t kBehindTags = 16 << 10;
  constexpr int64_t kLargestProbe = 1 << 20;  // libavformat's own
  const int64_t tags = SkipId3Tags(io);
  avio_seek(io, 0, SEEK_SET);
  return static_cast<unsigned>(tags < kLargestProbe ? tags + kBehindTags : kLargestProbe);
}

// Null when the data is in none of the formats, which are named as libavformat
// does and separated by commas. `options`, which may be null, are the demuxer's.
// Nothing else is opened, whatever files or addresses the data names. An MP4 file has
// to pass Mp4TableCheck. Of data that `is_arriving` no more is probed than needed, and the
// boxes behind an MP4 file's tables and first samples are left for later.
inline Demuxer OpenDemuxer(AVIOContext* io, const char* formats, Dictionary* options = nullptr,
                           bool is_arriving = false) {
  const AVInputFormat* format = nullptr;
  const unsigned probe_size = is_arriving ? ShortProbeSize(io) : 0;
  if (av_probe_input_buffer2(io, &format, "", nullptr, 0, probe_size) < 0) return nullptr;
  const bool is_mp4 = format == av_find_input_format("mov");
  if (is_mp4 && (!Mp4TableCheck::IsPlausible(io, is_arriving) || avio_seek(io, 0, SEEK_SET) != 0)) {
    return nullptr;
  }
  AVFormatContext* context = avformat_alloc_context();
  if (!context) return nullptr;
  context->pb = io;
  if (is_mp4 && is_arriving) context->flags |= AVFMT_FLAG_IGNIDX;
  context->format_whitelist = av_strdup(formats);
  context->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
    return AVERROR(EPERM);
  };
  // It frees the context when it fails.
  const int result =
      avformat_open_input(&context, nullptr, format, options ? options->get() : nullptr);
  return Demuxer(result < 0 ? nullptr : context);
}

}  // namespace ffmpeg
