/*
 * Scales and converts pictures through a libswscale context that is kept between calls. Both
 * Convert() methods describe their work as a Job; Run() has Prepare() rebuild the context when the
 * Job differs from the last one, then scales either straight into the target or into `wider_` and
 * copies from there. A Picture that already has the target's format and size is just copied.
 */
#include "platform/video/pixels/picture_scaler.h"

extern "C" {
#include <libswscale/swscale.h>
}

#include "platform/ffmpeg/ffmpeg.h"

namespace video {
namespace {

// libswscale writes rows in whole vectors, of so many pixels at most.
constexpr int kVectorPixels = 64;
constexpr int kVectorAlignment = 16;

// A little-endian 0xRRGGBB lies in memory as blue, green, red and a spare byte. YV12 and I420
// share one format here, because a Picture holds its planes as Y, U, V for both.
AVPixelFormat ToFFmpeg(PixelFormat format) {
  switch (format) {
    case PixelFormat::kRgb32: return AV_PIX_FMT_BGR0;
    case PixelFormat::kNv12: return AV_PIX_FMT_NV12;
    case PixelFormat::kYuy2: return AV_PIX_FMT_YUYV422;
    default: return AV_PIX_FMT_YUV420P;
  }
}

bool HoldsWholeVectors(const Picture& picture) {
  return picture.width % kVectorPixels == 0 && picture.strides[0] % kVectorAlignment == 0 &&
         reinterpret_cast<uintptr_t>(picture.planes[0]) % kVectorAlignment == 0;
}

// Both sides get the matrix, so that nothing changes between two YUV formats.
void SetMatrix(SwsContext* context, ColourMatrix matrix) {
  int *from_table, *to_table;
  int from_range, to_range, brightness, contrast, saturation;
  // Read first, so that the ranges, brightness and the rest go back unchanged and just the tables
  // are replaced.
  if (sws_getColorspaceDetails(context, &from_table, &from_range, &to_table, &to_range, &brightness,
                               &contrast, &saturation) < 0) {
    return;
  }
  const int* table =
      sws_getCoefficients(matrix == ColourMatrix::kBt709 ? SWS_CS_ITU709 : SWS_CS_ITU601);
  sws_setColorspaceDetails(context, table, from_range, table, to_range, brightness, contrast,
                           saturation);
}

}  // namespace

void PictureScaler::FreeContext::operator()(SwsContext* context) const { sws_freeContext(context); }

bool PictureScaler::Convert(const Picture& from, const Picture& to) {
  if (from.format == to.format && from.bounds() == to.bounds()) {
    CopyPixels(from, to);
    return true;
  }
  return Run({ToFFmpeg(from.format),
              from.width,
              from.height,
              from.matrix,
              {to.format, to.width, to.height}},
             from.planes.data(), from.strides.data(), to);
}

bool PictureScaler::Convert(const AVFrame& from, ColourMatrix matrix, const Picture& to) {
  return Run({from.format, from.width, from.height, matrix, {to.format, to.width, to.height}},
             from.data, from.linesize, to);
}

bool PictureScaler::Prepare(const Job& job) {
  // A Job that failed is remembered as well, so the same one fails again without another try.
  if (job == job_) return context_ != nullptr;
  job_ = job;
  int flags = quality_ == Quality::kFast ? SWS_FAST_BILINEAR : SWS_BILINEAR;
  // RGB is scaled by way of YUV. Without this it comes back up to two steps darker.
  if (job.from_format == AV_PIX_FMT_BGR0) flags |= SWS_FULL_CHR_H_INT;
  context_.reset(sws_getContext(
      job.from_width, job.from_height, static_cast<AVPixelFormat>(job.from_format), job.to.width,
      job.to.height, ToFFmpeg(job.to.format), flags, nullptr, nullptr, nullptr));
  if (context_ && job.from_format != AV_PIX_FMT_BGR0) SetMatrix(context_.get(), job.matrix);
  return context_ != nullptr;
}

bool PictureScaler::Run(const Job& job, const uint8_t* const planes[], const int strides[],
                        const Picture& to) {
  if (!job.to.IsValid() || !Prepare(job)) return false;
  const bool direct = HoldsWholeVectors(to);
  // 37 becomes 64, and 65 becomes 128. kLargestSide is itself a multiple of 64, so a valid width
  // can't be rounded beyond what Allocate() takes.
  const int rounded_width = (to.width + kVectorPixels - 1) / kVectorPixels * kVectorPixels;
  if (!direct && !wider_.Allocate({to.format, rounded_width, to.height})) return false;
  const Picture& target = direct ? to : wider_.picture();
  if (sws_scale(context_.get(), planes, strides, 0, job.from_height, target.planes.data(),
                target.strides.data()) <= 0) {
    return false;
  }
  // Copies no more than the width of `to`, so whatever the vectors wrote past it stays in
  // `wider_`.
  if (!direct) CopyPixels(target, to);
  return true;
}

}  // namespace video
