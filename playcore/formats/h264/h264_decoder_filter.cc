/*
 * Turns H.264 samples into uncompressed pictures for a renderer. The input's type comes first:
 * SetMediaType derives from it the list of output types and the frame duration, and
 * CompleteConnect then opens the decoder and, for the output, fixes the layout to write. After
 * that each Receive sends one packet and delivers whatever pictures are ready, which may be none
 * or several. Pictures with negative times lie before the segment and wait in earlier_ until a
 * later picture or the end of the stream decides on them. decoder_lock_ is taken anew for each use
 * of the decoder, so delivery runs without it.
 */
#include "playcore/formats/h264/h264_decoder_filter.h"

#include <algorithm>

#include "playcore/formats/h264/video_format.h"
#include "playcore/formats/h264/video_media_type_record.h"

namespace playcore {
namespace {

using base_classes_port::TransformInputPin;
using base_classes_port::TransformOutputPin;

// In the order in which they are offered, and the defaults that the record starts from.
constexpr GUID kOutputSubtypes[] = {MEDIASUBTYPE_NV12, MEDIASUBTYPE_YV12, MEDIASUBTYPE_YUY2};
constexpr DWORD kInterlacedBobOrWeave = 0x81;
constexpr REFERENCE_TIME kLongestFrame = 3600 * kUnitsPerSecond;

// I420 and IYUV are not offered, but a renderer that asks for them gets them; the record has no
// say in these two.
bool IsOutputSubtypeAllowed(const GUID& subtype) {
  return subtype == MEDIASUBTYPE_I420 || subtype == MEDIASUBTYPE_IYUV ||
         VideoMediaTypeRecord::Get()->IsAllowed(subtype);
}

// Nothing for a format or a size that can't be written.
std::optional<video::PictureLayout> LayoutOf(const GUID& subtype, int32_t width, int32_t height) {
  // A negative height is allowed and counts by its size. The lower bound is tested before
  // std::abs, which would overflow for INT32_MIN.
  const std::optional<video::PixelFormat> format = video::PixelFormatOf(subtype);
  if (!format || height < -video::kLargestSide) return std::nullopt;
  const video::PictureLayout layout{*format, width, std::abs(height)};
  return layout.IsValid() ? std::optional(layout) : std::nullopt;
}

std::optional<video::PictureLayout> LayoutOf(const MediaType& type) {
  const std::optional<BITMAPINFOHEADER> header = GetBitmapInfoHeader(type);
  return header ? LayoutOf(type.subtype, header->biWidth, header->biHeight) : std::nullopt;
}

// Both values fit 31 bits afterwards; the ratio stays, as nearly as it can.
void Shorten(int64_t* x, int64_t* y) {
  // Halving both keeps the ratio: 3,000,000,000 : 2 becomes 1,500,000,000 : 1. Odd values lose
  // their last bit.
  while (std::max(std::abs(*x), std::abs(*y)) > INT32_MAX) {
    *x /= 2;
    *y /= 2;
  }
}

// What the two kinds of header share. All video formats begin like VIDEOINFOHEADER.
template <class Header>
MediaType MakeOutputType(const MediaType& input, const VideoFormatInfo& picture,
                         const GUID& subtype, const GUID& format_type) {
  // SetMediaType has refused sizes without a valid layout before it calls this, so the layout is
  // used unchecked.
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  type.subtype = subtype;
  type.format_type = format_type;
  type.sample_size = static_cast<ULONG>(LayoutOf(subtype, picture.width, picture.height)->Bytes());

  // Only fields that stand at the same place in both headers are read through this reference. The
  // bitmap header does not, so it comes from GetBitmapInfoHeader further down.
  const VIDEOINFOHEADER& from = *input.Format<VIDEOINFOHEADER>();
  Header& to = *type.AllocateFormat<Header>();
  // A source rectangle without a right or bottom edge counts as not set. The target follows the
  // source's test, so the two come from the input together or not at all.
  const bool has_rectangles = from.rcSource.right != 0 && from.rcSource.bottom != 0;
  const RECT whole{0, 0, picture.width, picture.height};
  to.rcSource = has_rectangles ? RECT(from.rcSource) : whole;
  to.rcTarget = has_rectangles ? RECT(from.rcTarget) : whole;
  to.dwBitRate = from.dwBitRate;
  to.dwBitErrorRate = from.dwBitErrorRate;
  to.AvgTimePerFrame = from.AvgTimePerFrame;

  // The reverse of what GetVideoFormatInfo computes, so the aspect survives in a header without
  // fields for it. For 720 x 576 at 16:9 this gives 6480 and 9216, and 9216 * 720 : 6480 * 576 is
  // 16:9 again.
  int64_t x_pels = picture.width * picture.aspect_y, y_pels = picture.height * picture.aspect_x;
  Shorten(&x_pels, &y_pels);
  const bool packed = subtype == MEDIASUBTYPE_YUY2;
  BITMAPINFOHEADER header = *GetBitmapInfoHeader(input);
  header.biWidth = picture.width;
  header.biHeight = picture.height;
  header.biXPelsPerMeter = static_cast<LONG>(x_pels);
  header.biYPelsPerMeter = static_cast<LONG>(y_pels);
  header.biPlanes = packed ? 1 : 3;
  header.biBitCount = packed ? 16 : 12;
  // The first field of these subtypes is their four-character code, which is what biCompression
  // wants.
  header.biCompression = subtype.Data1;
  header.biSizeImage = type.sample_size;
  to.bmiHeader = header;
  return type;
}

}  // namespace

zenmo::Unknown* H264DecoderFilter::CreateInstance(IUnknown* outer, HRESULT*) {
  return new H264DecoderFilter(outer);
}

H264DecoderFilter::H264DecoderFilter(IUnknown* outer)
    : TransformFilter("H264DecodeFilter", outer, GUID_NULL) {
  // CheckTransform asks the record, which allows none of the three before it is loaded.
  VideoMediaTypeRecord::Get()->Load(kOutputSubtypes);
}

// ---- Connections

std::unique_ptr<TransformInputPin> H264DecoderFilter::MakeInputPin() {
  return std::make_unique<TransformInputPin>("H264DecoderInputPin", this, nullptr, L"");
}

std::unique_ptr<TransformOutputPin> H264DecoderFilter::MakeOutputPin() {
  return std::make_unique<TransformOutputPin>("H264DecoderOutputPin", this, nullptr, L"");
}

HRESULT H264DecoderFilter::CheckInputType(const MediaType* type) {
  if (!type) return E_POINTER;
  const bool taken = type->major_type == MEDIATYPE_Video && H264CodecTag(type->subtype);
  return taken ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

// The output's size and format block are not looked at here; CompleteConnect refuses a type that
// gives no layout.
HRESULT H264DecoderFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  const HRESULT result = CheckInputType(in);
  if (FAILED(result)) return result;
  if (!out) return E_POINTER;
  const bool taken = out->major_type == MEDIATYPE_Video && IsOutputSubtypeAllowed(out->subtype);
  return taken ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

// The list is empty until the input has a type. It also holds subtypes that the record rules out;
// CheckTransform refuses those.
HRESULT H264DecoderFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (!out) return E_POINTER;
  if (position >= std::ssize(output_types_)) return VFW_S_NO_MORE_ITEMS;
  *out = output_types_[position];
  return S_OK;
}

HRESULT H264DecoderFilter::SetMediaType(PinDirection direction, const MediaType* type) {
  // The output's type is read from its pin when it is connected.
  if (direction == PinDirection::kOutput) return S_OK;
  if (!type) return E_POINTER;
  if (type->format.empty()) return E_UNEXPECTED;
  std::optional<VideoFormatInfo> picture = GetVideoFormatInfo(*type);
  if (!picture || !LayoutOf(MEDIASUBTYPE_NV12, picture->width, picture->height)) {
    return VFW_E_TYPE_NOT_ACCEPTED;
  }
  // Must come before the types are made: it lets the ratio fit the DWORD fields below, and keeps
  // the products in MakeOutputType far from overflowing.
  Shorten(&picture->aspect_x, &picture->aspect_y);
  // A second input type replaces the list of the first.
  output_types_.clear();
  for (const GUID& subtype : kOutputSubtypes) {
    output_types_.push_back(
        MakeOutputType<VIDEOINFOHEADER>(*type, *picture, subtype, FORMAT_VideoInfo));
    output_types_.push_back(
        MakeOutputType<VIDEOINFOHEADER2>(*type, *picture, subtype, FORMAT_VideoInfo2));
    auto* second = output_types_.back().Format<VIDEOINFOHEADER2>();
    second->dwInterlaceFlags = kInterlacedBobOrWeave;
    second->dwPictAspectRatioX = static_cast<DWORD>(picture->aspect_x);
    second->dwPictAspectRatioY = static_cast<DWORD>(picture->aspect_y);
  }
  // Without any duration the picture at 0 would be over before it is shown.
  const REFERENCE_TIME told = type->Format<VIDEOINFOHEADER>()->AvgTimePerFrame;
  // A told duration of 400,000 stays as it is; 0 or a negative one becomes 1.
  frame_duration_ = std::clamp<REFERENCE_TIME>(told, 1, kLongestFrame);
  return S_OK;
}

HRESULT H264DecoderFilter::DecideBufferSize(IMemAllocator* allocator,
                                            AllocatorProperties* requested) {
  const std::optional<video::PictureLayout> layout = LayoutOf(output()->current_type());
  if (!layout) return E_FAIL;
  if (!allocator || !requested) return E_POINTER;
  const auto size = static_cast<LONG>(layout->Bytes() + video::kPicturePadding);
  AllocatorProperties granted;
  HRESULT result = RequestBuffers(allocator, requested, 1, size);
  // An allocator may grant something else than it was asked for, so its answer is checked below.
  if (SUCCEEDED(result)) result = allocator->GetProperties(&granted);
  if (FAILED(result)) return result;
  return granted.count >= requested->count && granted.size >= size ? S_OK : E_FAIL;
}

HRESULT H264DecoderFilter::CompleteConnect(PinDirection direction, IPin*) {
  if (direction == PinDirection::kInput) {
    base::AutoLock hold(decoder_lock_);
    decoder_ = H264Decoder::Open(input()->current_type());
    return decoder_ ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
  }
  // Set just before the record is told, so that in BreakConnect a layout means a connection that
  // the record knows of.
  output_layout_ = LayoutOf(output()->current_type());
  if (!output_layout_) return VFW_E_TYPE_NOT_ACCEPTED;
  VideoMediaTypeRecord::Get()->OnOutputConnected(output()->current_type().subtype);
  return S_OK;
}

HRESULT H264DecoderFilter::BreakConnect(PinDirection direction) {
  if (direction == PinDirection::kInput) {
    base::AutoLock hold(decoder_lock_);
    decoder_ = nullptr;
  } else if (std::exchange(output_layout_, std::nullopt)) {
    // Not for a type that was only tried: another player may be counting its pictures.
    VideoMediaTypeRecord::Get()->OnOutputDisconnected();
  }
  return S_OK;
}

// ---- The stream

HRESULT H264DecoderFilter::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  // Its time counts from the old segment's start and means nothing in the new one.
  earlier_ = nullptr;
  if (base::AutoLock hold(decoder_lock_); decoder_) decoder_->Reset();
  return TransformFilter::NewSegment(start, stop, rate);
}

HRESULT H264DecoderFilter::Receive(IMediaSample* sample) {
  if (sample->GetStreamId() != AM_STREAM_MEDIA) return output()->Deliver(sample);
  // Decoding needs both ends connected: the input brings the decoder, the output the layout.
  if (!decoder_ || !output_layout_) return E_UNEXPECTED;
  BYTE* data = nullptr;
  REFERENCE_TIME start, stop;
  HRESULT result = sample->GetPointer(&data);
  // A sample without a time fails here and is not decoded.
  if (SUCCEEDED(result)) result = sample->GetTime(&start, &stop);
  if (FAILED(result)) return result;
  {
    // The block ends the lock before DeliverPictures, since TakePicture takes the same lock.
    base::AutoLock hold(decoder_lock_);
    decoder_->Send({data, static_cast<size_t>(sample->GetActualDataLength())},
                   std::clamp(start, -kLargestTime, kLargestTime));
  }
  return DeliverPictures();
}

HRESULT H264DecoderFilter::EndOfStream() {
  if (decoder_ && output_layout_) {
    // Tested again because the first look was without the lock.
    if (base::AutoLock hold(decoder_lock_); decoder_) decoder_->SendEnd();
    DeliverPictures();
    // No later picture came to show when this one ends, so it is taken to last into the segment.
    // It has to go out before the end of the stream does.
    if (const ffmpeg::Frame last = std::exchange(earlier_, nullptr)) DeliverPicture(*last);
  }
  return TransformFilter::EndOfStream();
}

ffmpeg::Frame H264DecoderFilter::TakePicture() {
  base::AutoLock hold(decoder_lock_);
  return decoder_->TakePicture();
}

HRESULT H264DecoderFilter::DeliverPictures() {
  // With times of -700,000, -300,000 and 100,000 the second replaces the first in earlier_, and
  // the third sends the second out before itself. Were the third at 0, the second would be over
  // when the segment begins, and is dropped.
  while (ffmpeg::Frame picture = TakePicture()) {
    const ffmpeg::Frame earlier = std::exchange(earlier_, nullptr);
    if (picture->pts < 0) {
      earlier_ = std::move(picture);
      continue;
    }
    HRESULT result = earlier && picture->pts > 0 ? DeliverPicture(*earlier) : S_OK;
    if (result == S_OK) result = DeliverPicture(*picture);
    // S_FALSE stops the loop too: it is how a renderer says that it wants no more.
    if (result != S_OK) return result;
  }
  return S_OK;
}

HRESULT H264DecoderFilter::DeliverPicture(const AVFrame& picture) {
  scoped_refptr<IMediaSample> sample;
  BYTE* buffer = nullptr;
  HRESULT result = output()->GetDeliveryBuffer(sample.Receive());
  if (SUCCEEDED(result)) result = sample->GetPointer(&buffer);
  if (FAILED(result)) return result;
  // A renderer may ask for another size with its buffer.
  if (MediaType type; sample->GetMediaType(&type) == S_OK) {
    // The new layout stays for the pictures that follow. A type that gives none leaves the old one
    // in force.
    output_layout_ = LayoutOf(type).value_or(*output_layout_);
  }
  // Tested after the layout may have changed, and before anything is written to the buffer.
  if (sample->GetSize() < output_layout_->Bytes() ||
      !converter_.Convert(picture, video::ColourMatrix::kBt709, output_layout_->In(buffer))) {
    return E_FAIL;
  }
  const REFERENCE_TIME start = picture.pts, stop = start + frame_duration_;
  sample->SetTime(&start, &stop);
  // Each sample is a whole picture that needs no other.
  sample->SetSyncPoint(TRUE);
  sample->SetActualDataLength(static_cast<LONG>(output_layout_->Bytes()));
  result = output()->Deliver(sample.get());
  // Only pictures that were fully accepted count towards confirming the subtype.
  if (result == S_OK) VideoMediaTypeRecord::Get()->OnFrameDelivered();
  return result;
}

}  // namespace playcore
