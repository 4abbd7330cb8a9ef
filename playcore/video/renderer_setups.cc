/*
 * Lists which renderers to try in which set-up, and puts a renderer into one of them.
 * RendererChoices pairs the classes that suit the Windows version with the three set-ups.
 * SetUpRenderer then takes one such pair: the default may give the EVR the player's presenter,
 * windowless points a VMR at the window, and renderless connects a VMR to an allocator-presenter.
 * The steps of a set-up build on each other, so the first failure ends it and is returned.
 */
#include "playcore/video/renderer_setups.h"

#include <algorithm>

#include "platform/base/windows_version.h"
#include "platform/video/pixels/drawing.h"
#include "platform/video/video_renderers.h"
#include "playcore/include/player_settings.h"
#include "playcore/video/evr/presenter.h"
#include "playcore/video/vmr9/vmr_allocator.h"

namespace playcore {
namespace {

// An identifier that the VMR hands back in its calls to the allocator. Each VMR here gets just one
// allocator, so one value is enough.
constexpr uintptr_t kAllocatorUser = 0xACDCACDC;

std::vector<CLSID> RendererClasses(REFCLSID preferred) {
  std::vector<CLSID> classes;
  const base::win::Version version = base::win::GetVersion();
  if (version >= base::win::VERSION_VISTA) classes.push_back(CLSID_EnhancedVideoRenderer);
  if (version >= base::win::VERSION_XP) classes.push_back(CLSID_VideoMixingRenderer);
  classes.push_back(CLSID_VideoMixingRenderer9);
  classes.push_back(CLSID_VideoRenderer);
  if (preferred != GUID_NULL) {
    // Erasing first keeps the preferred class from being listed twice. On Vista, preferring the
    // VMR9 gives VMR9, EVR, VMR7 and the old renderer. A class that isn't in the list is put in
    // front as well.
    std::erase(classes, preferred);
    classes.insert(classes.begin(), preferred);
  }
  return classes;
}

bool IsCustomPresenterAllowed() {
  const base::win::Version version = base::win::GetVersion();
  return (version == base::win::VERSION_WIN8 || version == base::win::VERSION_WIN8_1) &&
         PlayerSettings::GetInstance()->GetCustomPresenter();
}

HRESULT SetUpDefault(IBaseFilter* renderer) {
  const auto enhanced = zenmo::Query<IMFVideoRenderer>(renderer);
  // A renderer that isn't an EVR, or may not have the presenter, is left as it is, which counts as
  // success.
  if (!zenmo::Query<IMFGetService>(renderer) || !IsCustomPresenterAllowed() || !enhanced) {
    return S_OK;
  }
  const auto presenter = zenmo::Make<Presenter>();
  // Without a device the EVR simply keeps its own presenter. Once InitializeRenderer is called,
  // though, a failure is passed on.
  if (FAILED(presenter->InitializeDevice())) return S_OK;
  return enhanced->InitializeRenderer(nullptr, presenter.get());
}

HRESULT FillWindow(IVMRWindowlessControl* control, HWND window) {
  // The bounds are read once, so nothing here follows a later resize. The null source means the
  // whole picture.
  const RECT bounds = video::WindowBounds(window);
  return control->SetVideoPosition(nullptr, &bounds);
}

// `drawer` is a renderer or an allocator-presenter.
HRESULT DrawIntoWindow(IUnknown* drawer, HWND window) {
  const auto control = QueryVmr<IVMRWindowlessControl>(drawer);
  if (!control) return E_NOINTERFACE;
  HRESULT result = control->SetVideoClippingWindow(window);
  if (SUCCEEDED(result)) result = control->SetAspectRatioMode(VMR_ARMODE_LETTER_BOX);
  return FAILED(result) ? result : FillWindow(control.get(), window);
}

HRESULT UseOwnAllocator(IBaseFilter* vmr9, HWND window) {
  const auto notify = zenmo::Query<IVMRSurfaceAllocatorNotify9>(vmr9);
  if (!notify) return E_NOINTERFACE;
  HRESULT result = S_OK;
  // The constructor can only report failure through `result`, so that has to be checked before the
  // allocator is used.
  const auto allocator = scoped_refptr<VMRAllocator>::Adopt(new VMRAllocator(&result, window));
  if (SUCCEEDED(result)) result = allocator->AdviseNotify(notify.get());
  if (SUCCEEDED(result)) result = notify->AdviseSurfaceAllocator(kAllocatorUser, allocator.get());
  return FAILED(result) ? result : FillWindow(allocator.get(), window);
}

HRESULT UseSystemAllocator(IBaseFilter* vmr7, HWND window) {
  const auto aspect = zenmo::Query<IVMRAspectRatioControl>(vmr7);
  const auto notify = zenmo::Query<IVMRSurfaceAllocatorNotify>(vmr7);
  // Both are checked before anything is created or changed.
  if (!aspect || !notify) return E_NOINTERFACE;
  scoped_refptr<IVMRSurfaceAllocator> allocator;
  HRESULT result = CoCreateInstance(CLSID_AllocPresenter, nullptr, IVMRSurfaceAllocator::kIid,
                                    allocator.ReceiveVoid());
  if (SUCCEEDED(result)) result = aspect->SetAspectRatioMode(VMR_ARMODE_LETTER_BOX);
  // The allocator gets its window before it and the VMR are introduced to each other, so it has
  // one by the time the VMR calls it.
  if (SUCCEEDED(result)) result = DrawIntoWindow(allocator.get(), window);
  if (SUCCEEDED(result)) result = allocator->AdviseNotify(notify.get());
  return FAILED(result) ? result : notify->AdviseSurfaceAllocator(kAllocatorUser, allocator.get());
}

}  // namespace

std::vector<RendererChoice> RendererChoices(REFCLSID preferred_renderer, int preferred_setup) {
  RendererSetup setups[] = {RendererSetup::kDefault, RendererSetup::kWindowless,
                            RendererSetup::kRenderless};
  // Moves the preferred set-up to the front and keeps the order of the others: 2 gives renderless,
  // default, windowless. A number that matches none changes nothing.
  std::ranges::stable_partition(
      setups, [&](RendererSetup setup) { return static_cast<int>(setup) == preferred_setup; });
  std::vector<RendererChoice> choices;
  // All set-ups of one class come before the next class, so the renderer weighs more than the
  // set-up. Four classes make twelve choices.
  for (const CLSID& renderer : RendererClasses(preferred_renderer)) {
    for (RendererSetup setup : setups) choices.push_back({renderer, setup});
  }
  return choices;
}

HRESULT SetUpRenderer(IBaseFilter* renderer, RendererSetup setup, HWND window) {
  if (setup == RendererSetup::kDefault) return SetUpDefault(renderer);
  const auto config = QueryVmr<IVMRFilterConfig>(renderer);
  // RendererChoices also pairs classes that aren't VMRs with these set-ups; such pairs end here.
  if (!config) return E_NOINTERFACE;
  const bool windowless = setup == RendererSetup::kWindowless;
  // The mode comes first, because a VMR offers its windowless control or its allocator's notify
  // interface only in the matching mode.
  const HRESULT result =
      config->SetRenderingMode(windowless ? VMRMode_Windowless : VMRMode_Renderless);
  if (FAILED(result)) return result;
  if (windowless) return DrawIntoWindow(renderer, window);
  return QueryVmr<IVMRFilterConfig>(renderer, VmrVersion::k9)
             ? UseOwnAllocator(renderer, window)
             : UseSystemAllocator(renderer, window);
}

}  // namespace playcore
