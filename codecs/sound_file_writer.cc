/*
 * Muxes the packets of a single sound stream with libavformat, whose output goes through WriteFile
 * and SeekFile to the caller's IEncoderCallback. SetFile has to come first, as it makes the stream
 * and the I/O context. Tags gather in the muxer's metadata; the first Write fixes the header and
 * with it which tags can still come, and Finish writes the trailer.
 */
#include "codecs/sound_file_writer.h"

extern "C" {
#include <libavutil/avstring.h>
}

#include <algorithm>
#include <cstring>

#include "platform/base/encodings.h"

namespace codecs {
namespace {

constexpr char kM4a[] = "ipod";

// The tags that M4A has fields for. Others are dropped without a word, unless the
// muxer writes all tags as free ones, which few players read.
constexpr const char* kM4aTags[] = {
    "title",         "artist",     "album_artist", "composer", "album",    "date",
    "comment",       "genre",      "copyright",    "grouping", "lyrics",   "description",
    "synopsis",      "show",       "episode_id",   "network",  "keywords", "episode_sort",
    "season_number", "media_type", "compilation",  "track",    "disc"};

int WriteFile(void* opaque, uint8_t* data, int size) {
  return static_cast<IEncoderCallback*>(opaque)->Write(data, size) == 0 ? size : AVERROR(EIO);
}

int64_t SeekFile(void* opaque, int64_t offset, int whence) {
  auto* file = static_cast<IEncoderCallback*>(opaque);
  int64_t position = 0;
  if ((whence & ~AVSEEK_FORCE) != AVSEEK_SIZE) {
    file->Seek(offset, whence & ~AVSEEK_FORCE, &position);
    return position;
  }
  // A request for the size must not move the file, so the position is noted, the end sought, and
  // the position restored.
  int64_t size = 0, ignored = 0;
  file->Seek(0, SEEK_CUR, &position);
  file->Seek(0, SEEK_END, &size);
  file->Seek(position, SEEK_SET, &ignored);
  return size;
}

AVFormatContext* MakeMuxer(const char* format) {
  AVFormatContext* muxer = nullptr;
  avformat_alloc_output_context2(&muxer, nullptr, format, nullptr);
  return muxer;
}

}  // namespace

SoundFileWriter::SoundFileWriter(const char* format)
    : muxer_(MakeMuxer(format)), tags_are_last_(std::strcmp(format, kM4a) == 0) {}

bool SoundFileWriter::SetFile(scoped_refptr<IEncoderCallback> file, const AVCodecContext& codec) {
  AVStream* stream = avformat_new_stream(muxer_.get(), nullptr);
  if (!stream || avcodec_parameters_from_context(stream->codecpar, &codec) < 0) return false;
  // The I/O context gets only a raw pointer, so this reference keeps the file alive for it.
  file_ = std::move(file);
  auto* buffer = static_cast<uint8_t*>(av_malloc(ffmpeg::kIoBufferSize));
  io_.reset(avio_alloc_context(buffer, ffmpeg::kIoBufferSize, 1, file_.get(), nullptr, &WriteFile,
                               &SeekFile));
  muxer_->pb = io_.get();
  return io_ != nullptr;
}

bool SoundFileWriter::SetTag(const wchar_t* key, const wchar_t* value) {
  if (!key || !*key || !value) return false;
  const std::string name = base::WideToUTF8(key);
  const bool is_free = tags_are_last_ && std::ranges::none_of(kM4aTags, [&](const char* tag) {
                         return av_strcasecmp(tag, name.c_str()) == 0;
                       });
  // After the header, only M4A still takes tags, since it writes them at the end. A free one also
  // needs an earlier free one, because WriteHeader sets the muxer's option for them just once.
  if (header_written_ && (!tags_are_last_ || (is_free && !has_free_tags_))) return false;
  has_free_tags_ |= is_free;
  return av_dict_set(&muxer_->metadata, name.c_str(), base::WideToUTF8(value).c_str(), 0) >= 0;
}

bool SoundFileWriter::WriteHeader() {
  ffmpeg::Dictionary options;
  if (has_free_tags_) options.Set("movflags", "use_metadata_tags");
  return avformat_write_header(muxer_.get(), options.get()) >= 0;
}

bool SoundFileWriter::Write(AVPacket* packet) {
  if (!header_written_ && !WriteHeader()) return false;
  header_written_ = true;
  const AVStream* stream = muxer_->streams[0];
  // The header must be written before this, as the muxer may change the stream's time base then.
  // At 48000 Hz and a time base of 1/1000, a pts of 960 becomes 20. The caller's packet is changed
  // in place.
  av_packet_rescale_ts(packet, {1, stream->codecpar->sample_rate}, stream->time_base);
  packet->stream_index = 0;
  return av_write_frame(muxer_.get(), packet) >= 0;
}

bool SoundFileWriter::Finish() {
  // Without a packet there is no header, and this fails without writing. The I/O context remembers
  // errors of earlier buffered writes, so its state is checked too.
  return header_written_ && av_write_trailer(muxer_.get()) >= 0 && io_->error >= 0;
}

}  // namespace codecs
