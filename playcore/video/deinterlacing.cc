/*
 * Picks a deinterlacing mode for a renderer that is already connected. SelectDeinterlaceMode looks
 * at the type on the input pin, then uses the EVR's video processor or the VMR's deinterlace
 * control. Both ways list the modes, rank them, sort them stably so that equal ranks keep the
 * renderer's order, and stop at the first mode that is accepted.
 */
#include "playcore/video/deinterlacing.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "common/unknown.h"
#include "platform/graph/pin_lookup.h"
#include "platform/video/evr/evr_interfaces.h"
#include "platform/win32/task_memory.h"

namespace playcore {
namespace {

constexpr DWORD kAllStreams = 0xFFFFFFFF;

// The lowest rank is tried first.
struct RankedMode {
  uint32_t rank;
  GUID mode;
};

HRESULT SelectProcessorMode(IBaseFilter* evr) {
  scoped_refptr<IMFVideoProcessor> processor;
  UINT count = 0;
  GUID* listed = nullptr;
  HRESULT result = MFGetService(evr, MR_VIDEO_MIXER_SERVICE, &processor);
  if (SUCCEEDED(result)) result = processor->GetAvailableVideoProcessorModes(&count, nullptr);
  if (SUCCEEDED(result)) result = processor->GetAvailableVideoProcessorModes(&count, &listed);
  if (FAILED(result)) return result;
  // The list was allocated on the caller's behalf, so it needs an owner before the returns below.
  const TaskMemory<GUID> owned(listed);

  std::vector<RankedMode> modes;
  for (const GUID& mode : std::span(listed, count)) {
    DXVA2_VideoProcessorCaps caps{};
    if (FAILED(processor->GetVideoProcessorCaps(&mode, &caps))) return S_FALSE;
    // The device bits serve as the rank: DXVA2 gives a hardware device a lower bit than a software
    // one, so hardware sorts first.
    modes.push_back({caps.DeviceCaps, mode});
  }
  std::ranges::stable_sort(modes, {}, &RankedMode::rank);
  // Stays S_FALSE if the list is empty; if each mode is refused, the last refusal is returned.
  result = S_FALSE;
  for (const RankedMode& candidate : modes) {
    result = processor->SetVideoProcessorMode(&candidate.mode);
    if (SUCCEEDED(result)) break;
  }
  return result;
}

template <class Header>
void Describe(const Header* header, VMRVideoDesc* video) {
  if (!header) return;
  video->dwSampleWidth = header->bmiHeader.biWidth;
  video->dwSampleHeight = header->bmiHeader.biHeight;
  video->dwFourCC = header->bmiHeader.biCompression;
  const auto frame_time = static_cast<DWORD>(header->AvgTimePerFrame);
  // Without this, a frame time of 0 would be described as a rate of 1/0.
  if (frame_time == 0) return;
  constexpr auto kSecond = static_cast<DWORD>(kUnitsPerSecond);
  // Reduces the fraction: a frame time of 400000 units, at 10000000 a second, becomes 25/1.
  const DWORD divisor = std::gcd(kSecond, frame_time);
  video->InputSampleFreq = video->OutputFrameFreq = {kSecond / divisor, frame_time / divisor};
}

HRESULT SelectVmrMode(IVMRDeinterlaceControl* control, const MediaType& type) {
  VMRVideoDesc video{};
  video.dwSize = sizeof(video);
  if (type.format_type == FORMAT_VideoInfo) Describe(type.Format<VIDEOINFOHEADER>(), &video);
  if (type.format_type == FORMAT_VideoInfo2) Describe(type.Format<VIDEOINFOHEADER2>(), &video);

  DWORD count = 0;
  HRESULT result = control->GetNumberOfDeinterlaceModes(&video, &count, nullptr);
  if (FAILED(result)) return result;
  std::vector<GUID> listed(count);
  result = control->GetNumberOfDeinterlaceModes(&video, &count, listed.data());
  if (FAILED(result)) return result;

  std::vector<RankedMode> modes;
  for (const GUID& mode : listed) {
    VMRDeinterlaceCaps caps{};
    caps.dwSize = sizeof(caps);
    // A mode whose caps can't be read is left out, and the others are still tried.
    if (FAILED(control->GetDeinterlaceModeCaps(&mode, &video, &caps))) continue;
    modes.push_back(
        {caps.DeinterlaceTechnology & DeinterlaceTech_BOBLineReplicate ? 0u : 1u, mode});
  }
  std::ranges::stable_sort(modes, {}, &RankedMode::rank);
  for (const RankedMode& candidate : modes) {
    if (SUCCEEDED(control->SetDeinterlaceMode(kAllStreams, &candidate.mode))) break;
  }
  // Means that the modes could be listed, whether or not one was accepted.
  return S_OK;
}

// Only the first input pin counts; if it isn't connected, its failure is the answer.
HRESULT GetInputType(IBaseFilter* renderer, MediaType* type) {
  for (const auto& pin : PinsOf(renderer)) {
    PinDirection direction;
    if (SUCCEEDED(pin->QueryDirection(&direction)) && direction == PinDirection::kInput) {
      return pin->ConnectionMediaType(type);
    }
  }
  return VFW_E_NOT_FOUND;
}

}  // namespace

HRESULT SelectDeinterlaceMode(IBaseFilter* renderer) {
  if (!renderer) return E_POINTER;
  MediaType type;
  const HRESULT result = GetInputType(renderer, &type);
  if (result != S_OK) return result;
  if (type.major_type != MEDIATYPE_Video) return S_FALSE;
  // Offering IMFGetService is what marks the renderer as an EVR here, so this test comes before
  // the VMR's.
  if (zenmo::Query<IMFGetService>(renderer)) return SelectProcessorMode(renderer);
  const auto control = QueryVmr<IVMRDeinterlaceControl>(renderer);
  return control ? SelectVmrMode(control.get(), type) : S_FALSE;
}

}  // namespace playcore
