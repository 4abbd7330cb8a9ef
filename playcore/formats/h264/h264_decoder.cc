/*
 * Decodes H.264 through libavcodec. Open turns a media type into a ready context, or returns null
 * where the type doesn't fit or a step fails. Then Send hands in data and TakePicture fetches
 * pictures until it returns null; pictures come out later than their data, so SendEnd is needed to
 * get the last ones. Pictures should be taken between calls of Send, as libavcodec accepts no
 * packet while its output is full.
 */
#include "playcore/formats/h264/h264_decoder.h"

extern "C" {
#include <libavutil/cpu.h>
}

#include <cstring>
#include <mutex>

#include "common/avc_record.h"
#include "platform/ffmpeg/extra_data.h"
#include "platform/video/pixels/picture.h"
#include "playcore/formats/h264/cpu_feature_probe.h"
#include "playcore/formats/h264/video_format.h"

namespace playcore {
namespace {

constexpr uint32_t kTags[] = {FourCC("H264"), FourCC("h264"), FourCC("X264"), FourCC("x264"),
                              FourCC("VSSH"), FourCC("vssh"), FourCC("DAVC"), FourCC("davc"),
                              FourCC("PAVC"), FourCC("pavc"), FourCC("AVC1"), FourCC("avc1")};
constexpr GUID kTransportStreamSubtype = GUID::Parse("8D2D71CB-243F-45E3-B2D8-5FD7967EC09B");

// The flags hold for the whole process: nobody may lose what FFmpeg has found itself.
void InitFFmpegOnce() {
  static std::once_flag once;
  std::call_once(once, [] {
    // The call replaces the whole set, so the flags already found are merged in.
    av_force_cpu_flags(av_get_cpu_flags() | CpuFeatureProbe::GetInstance()->features);
  });
}

// Where the units of a picture have lengths, the type holds bare parameter sets.
std::vector<uint8_t> ExtraDataFor(const MediaType& type) {
  const std::span<const BYTE> data = GetExtraData(type);
  if (type.format_type == FORMAT_MPEG2Video &&
      type.format.size() >= offsetof(MPEG2VIDEOINFO, dwSequenceHeader)) {
    // Only the fixed part in front of the sequence header is copied, as the header's length
    // varies. If no record can be made from it, the data goes on unchanged below.
    MPEG2VIDEOINFO info{};
    std::memcpy(&info, type.format.data(), offsetof(MPEG2VIDEOINFO, dwSequenceHeader));
    if (auto record = zenmo::MakeAvcRecord(data, info.dwProfile, info.dwLevel, info.dwFlags)) {
      return *record;
    }
  }
  return {data.begin(), data.end()};
}

}  // namespace

std::optional<uint32_t> H264CodecTag(const GUID& subtype) {
  if (subtype == kTransportStreamSubtype) return FourCC("avc1");
  // The whole GUID must be the one built from its first field; a known tag in front of a foreign
  // tail is refused.
  const bool known =
      subtype == SubtypeOfTag(subtype.Data1) && std::ranges::count(kTags, subtype.Data1);
  return known ? std::optional(subtype.Data1) : std::nullopt;
}

std::unique_ptr<H264Decoder> H264Decoder::Open(const MediaType& type) {
  // Must come before the codec is opened, since it chooses its routines by the flags at that time.
  InitFFmpegOnce();
  const std::optional<uint32_t> tag = H264CodecTag(type.subtype);
  const std::optional<BITMAPINFOHEADER> header = GetBitmapInfoHeader(type);
  const AVCodec* codec = avcodec_find_decoder(AV_CODEC_ID_H264);
  // INT32_MIN has no positive counterpart, so std::abs below couldn't take it. Other negative
  // heights are fine and lose their sign.
  if (!tag || !header || header->biHeight == INT32_MIN || !codec) return nullptr;
  ffmpeg::Codec context(avcodec_alloc_context3(codec));
  if (!context) return nullptr;
  const std::vector<uint8_t> extra_data = ExtraDataFor(type);
  if (!extra_data.empty() && !ffmpeg::SetExtraData(context.get(), extra_data)) return nullptr;
  context->width = header->biWidth;
  context->height = std::abs(header->biHeight);
  context->codec_tag = *tag;
  context->workaround_bugs = FF_BUG_AUTODETECT;
  context->error_concealment = FF_EC_GUESS_MVS | FF_EC_DEBLOCK;
  context->err_recognition = AV_EF_CAREFUL;
  context->idct_algo = FF_IDCT_AUTO;
  context->skip_loop_filter = AVDISCARD_DEFAULT;
  // The stream may claim another size than its container.
  context->max_pixels = int64_t{video::kLargestSide} * video::kLargestSide;
  // One doesn't keep up with 4K. Each holds a picture back.
  context->thread_count = 4;
  if (avcodec_open2(context.get(), codec, nullptr) < 0) return nullptr;
  return std::unique_ptr<H264Decoder>(new H264Decoder(std::move(context)));
}

void H264Decoder::Send(std::span<const uint8_t> data, REFERENCE_TIME start) {
  const ffmpeg::Packet packet(av_packet_alloc());
  if (!packet || data.empty()) return;  // an empty one would be the end
  // libavcodec copies and pads what it doesn't own.
  packet->data = const_cast<uint8_t*>(data.data());
  packet->size = static_cast<int>(data.size());
  // The start time travels through the decoder with the data and comes out on the picture, even
  // where pictures are reordered.
  packet->pts = start;
  avcodec_send_packet(context_.get(), packet.get());
}

// A null packet makes the decoder give out the pictures it still holds; it takes no more data
// after that.
void H264Decoder::SendEnd() { avcodec_send_packet(context_.get(), nullptr); }

ffmpeg::Frame H264Decoder::TakePicture() {
  ffmpeg::Frame picture(av_frame_alloc());
  // Pictures without data or a time are passed over, and the same frame is filled again. Null
  // means that more data is needed, the end is reached or an error occurred.
  while (picture && avcodec_receive_frame(context_.get(), picture.get()) == 0) {
    if (picture->data[0] && picture->pts != AV_NOPTS_VALUE) return picture;
  }
  return nullptr;
}

}  // namespace playcore
