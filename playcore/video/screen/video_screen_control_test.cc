/*
 * Checks how renderers are bound to a window, how pictures are dimmed and darkened, and how late
 * or crossing window messages are treated. RichRenderer answers the mixer and deinterlacing calls
 * and records what it was given; SlowVmr builds on it and lets a test act in the middle of a
 * positioning call. The window tests go through CreateVideoScreenControl and
 * ReleaseVideoScreenControl, so they cover the registry as well.
 */
#include "playcore/video/screen/video_screen_control.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <functional>
#include <thread>

#include "platform/graph/base_renderer.h"
#include "platform/shared/testing/test_window.h"
#include "platform/video/renderers/vmr_interfaces.h"
#include "platform/video/video_renderers.h"
#include "playcore/video/deinterlacing.h"
#include "playcore/video/renderer_setups.h"
#include "playcore/video/screen/dimming_overlay.h"
#include "playcore/video/screen/video_screen_control_registry.h"

namespace playcore {
namespace {

using base_classes_port::BaseRenderer;

// A VMR-7 with a mixer bitmap and four modes of deinterlacing, of which it accepts none.
class RichRenderer
    : public zenmo::ImplementsOn<BaseRenderer, IVMRDeinterlaceControl, IVMRMixerBitmap> {
 public:
  RichRenderer() : ImplementsOn(GUID_NULL, "rich", nullptr, nullptr) {}

  // With has_vmr9_bitmap set, a query for the VMR-9's identifier is answered with the VMR-7
  // interface. Otherwise the identifier goes through unchanged and finds nothing, so one class can
  // play both renderers.
  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    const bool as_vmr9 = has_vmr9_bitmap && iid == IVMRMixerBitmap::kIid9;
    return ImplementsOn::NonDelegatingQueryInterface(as_vmr9 ? IVMRMixerBitmap::kIid : iid, out);
  }
  HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
  HRESULT DoRenderSample(IMediaSample*) override { return S_OK; }

  HRESULT GetNumberOfDeinterlaceModes(const VMRVideoDesc* video, DWORD* count,
                                      GUID* modes) override {
    described = *video;
    *count = 4;
    // A null modes asks for the count alone.
    for (uint32_t i = 0; modes && i < 4; ++i) modes[i] = SubtypeOfTag(i);
    return S_OK;
  }
  HRESULT GetDeinterlaceModeCaps(const GUID* mode, const VMRVideoDesc*,
                                 VMRDeinterlaceCaps* caps) override {
    // Mode 2 reports technology 3 and the others 2, so a choice by technology can be told from one
    // by position. Mode 1 fails here and should drop out.
    caps->DeinterlaceTechnology = mode->Data1 == 2 ? 3 : 2;
    return mode->Data1 == 1 ? E_FAIL : S_OK;
  }
  HRESULT SetDeinterlaceMode(DWORD, const GUID* mode) override {
    // Refusing each mode after noting it makes the caller go through all its candidates, and tried
    // then shows their order.
    tried.push_back(mode->Data1);
    return E_FAIL;
  }

  // Installing and updating end in the same field, where a test can read the last parameters
  // whichever way they came.
  HRESULT SetAlphaBitmap(const VMRAlphaBitmap* set) override {
    return UpdateAlphaBitmapParameters(set);
  }
  HRESULT GetAlphaBitmapParameters(VMRAlphaBitmap* out) override {
    *out = bitmap;
    return S_OK;
  }
  HRESULT UpdateAlphaBitmapParameters(const VMRAlphaBitmap* set) override {
    bitmap = *set;
    return S_OK;
  }

  bool has_vmr9_bitmap = false;
  VMRAlphaBitmap bitmap{};
  VMRVideoDesc described{};
  std::vector<uint32_t> tried;
};

// Only the other end of a connection.
struct Upstream : base_classes_port::BasePin {
  // Shares the filter's lock and has no media types of its own; the test hands the type to
  // ReceiveConnection directly.
  explicit Upstream(RichRenderer* filter)
      : BasePin("", filter, filter->filter_lock(), nullptr, L"", PinDirection::kOutput) {}
  HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
  HRESULT BeginFlush() override { return S_OK; }
  HRESULT EndFlush() override { return S_OK; }
};

// Before the connection there is no format to describe, hence the error. Afterwards mode 2 comes
// first for its technology, 1 is left out because its capabilities failed, and 0 and 3 follow in
// their order. The result is S_OK although the renderer refused all three.
TEST(Deinterlacing, TriesLineReplicationFirst) {
  const auto renderer = zenmo::Make<RichRenderer>();
  IBaseFilter* filter = renderer.get();
  EXPECT_EQ(SelectDeinterlaceMode(filter), VFW_E_NOT_CONNECTED);
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  type.format_type = FORMAT_VideoInfo2;
  // In units of 100 ns: 10,000,000 / 400,000 gives the 25 frames a second expected below, as the
  // fraction 25/1.
  type.AllocateFormat<VIDEOINFOHEADER2>()->AvgTimePerFrame = 400'000;
  type.Format<VIDEOINFOHEADER2>()->bmiHeader.biWidth = 720;
  Upstream upstream(renderer.get());
  ASSERT_EQ(renderer->GetPin(0)->ReceiveConnection(&upstream, &type), S_OK);
  EXPECT_EQ(SelectDeinterlaceMode(filter), S_OK);
  // upstream is destroyed before renderer, so the pin has to let go of it first.
  renderer->GetPin(0)->Disconnect();
  EXPECT_EQ(renderer->tried, (std::vector<uint32_t>{2, 0, 3}));
  EXPECT_EQ(renderer->described.dwSampleWidth, 720u);
  EXPECT_EQ(renderer->described.OutputFrameFreq.dwNumerator, 25u);
  EXPECT_EQ(renderer->described.OutputFrameFreq.dwDenominator, 1u);
}

// Installing asks for the VMR-9's interface and fails without it, while updating also accepts the
// VMR-7's. The flag is therefore turned on for the installation and off again for the update.
TEST(DimmingOverlay, IsInstalledInAVmr9AndUpdatedInEitherVmr) {
  const auto renderer = zenmo::Make<RichRenderer>();
  IBaseFilter* filter = renderer.get();
  EXPECT_EQ(InstallDimmingOverlay(filter), E_NOINTERFACE);
  renderer->has_vmr9_bitmap = true;
  ASSERT_EQ(InstallDimmingOverlay(filter), S_OK);
  // Black at 0.625 leaves 0.375 of the picture, the same brightness that PrepareStillImage gives a
  // still image.
  EXPECT_EQ(renderer->bitmap.fAlpha, 0.625f);
  renderer->has_vmr9_bitmap = false;
  ASSERT_EQ(UpdateDimmingOverlay(filter, false), S_OK);
  EXPECT_EQ(renderer->bitmap.fAlpha, 0);
  EXPECT_EQ(renderer->bitmap.rDest, (NormalizedRect{0, 0, 1, 1}));
}

// By c - c / 8 - c / 2, 0xFF becomes 0x61, 8 becomes 8 - 1 - 4 = 3, and 1 stays 1. The first case
// has three different bytes in one pixel, the second swaps its outer rows around the middle one,
// and the third, with its negative height, keeps its order.
TEST(StillImage, IsDarkenedInEveryRowAndTurnedTopDown) {
  const struct {
    LONG height;
    std::vector<uint32_t> rows, prepared;
  } cases[] = {{1, {0xFF0801}, {0x610301}},
               {3, {0xFF, 0x08, 0x01}, {0x01, 0x03, 0x61}},
               {-2, {0xFF, 0x08}, {0x61, 0x03}}};
  for (const auto& c : cases) {
    // A BITMAPINFOHEADER as ten 32-bit words: 40 bytes, width 1, the height, then one plane in the
    // low half and 32 bits a pixel in the high half. The pixels therefore start at index 10.
    std::vector<uint32_t> bitmap = {
        40, 1, static_cast<uint32_t>(c.height), 32 << 16 | 1, 0, 0, 0, 0, 0, 0};
    for (uint32_t row : c.rows) bitmap.push_back(row);
    PrepareStillImage(reinterpret_cast<BYTE*>(bitmap.data()));
    EXPECT_EQ(bitmap[2], c.rows.size());
    EXPECT_EQ(std::vector(bitmap.begin() + 10, bitmap.end()), c.prepared);
  }
}

// No sanitizer sees what libswscale reads: a forbidden page follows the bitmap.
TEST(StillImage, IsDrawnWithoutReadingBeyondIt) {
  // 30 by 20 is 3:2 like the aspect passed below, so the picture fills the window without bars.
  test::TestWindow window(30, 20);
  const size_t page = getpagesize();
  auto* pages = static_cast<BYTE*>(
      mmap(nullptr, 2 * page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  // Any access to the second page now ends the process, which turns a read beyond the bitmap into
  // a failure.
  ASSERT_EQ(mprotect(pages + page, page, PROT_NONE), 0);
  std::memset(pages, 0x60, page);
  // To shrink an odd width, libswscale takes its pixels in pairs.
  const BITMAPINFOHEADER header{sizeof(header), 65, 10, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
  // Puts the last pixel right before the forbidden page. Header and pixels take 40 + 4 * 65 * 10 =
  // 2640 bytes, which fit into one page of 4096.
  BYTE* bitmap = pages + page - 4 * 65 * 10 - sizeof(header);
  std::memcpy(bitmap, &header, sizeof(header));
  DrawStillImage(window.handle(), {3, 2}, bitmap);
  // Scaling a uniform picture should keep its value; the tolerance of 2 leaves room for rounding.
  EXPECT_NEAR(test::ReadPicture(window.handle()).At(15, 10) & 0xFF, 0x60, 2);
  munmap(pages, 2 * page);
}

// When the class can't be created the pointer stays null, and CreateVideoScreenControl then
// returns null too.
scoped_refptr<IBaseFilter> Create(REFCLSID clsid) {
  scoped_refptr<IBaseFilter> filter;
  CoCreateInstance(clsid, nullptr, IBaseFilter::kIid, filter.ReceiveVoid());
  return filter;
}

TEST(VideoScreenControl, LeavesTheWindowAloneForARendererThatCannotBeDriven) {
  test::TestWindow window;
  const WNDPROC own = GetWindowProc(window.handle());
  // The EVR has no presenter.
  for (const CLSID& clsid : {CLSID_AVIDec, CLSID_EnhancedVideoRenderer}) {
    EXPECT_FALSE(CreateVideoScreenControl(window.handle(), Create(clsid).get()));
    // A control that is refused in Attach has already put VideoWindowProc in place, so this also
    // checks that the release restores the window's own.
    EXPECT_EQ(GetWindowProc(window.handle()), own);
  }
}

TEST(VideoScreenControl, PassesTheWindowsEndOnOnlyWhenAskedTo) {
  // The flag is global to the process. Ending with true leaves it at its initial value for the
  // tests that follow.
  for (const bool forward : {false, true}) {
    g_forward_nc_destroy = forward;
    test::TestWindow window;
    const auto control =
        CreateVideoScreenControl(window.handle(), Create(CLSID_VideoRenderer).get());
    ASSERT_TRUE(control);
    EXPECT_FALSE(control->CaptureCurrentImage());
    DestroyWindow(window.handle());
    EXPECT_EQ(window.Messages(WM_NCDESTROY).size(), forward ? 1u : 0u);
    // The window is gone by now, but its entry isn't: the release takes the control out of the
    // map.
    ReleaseVideoScreenControl(control.get());
  }
}

TEST(VideoScreenControl, AMessageOnItsWayReachesTheHostAfterTheRelease) {
  test::TestWindow window;
  const auto control = CreateVideoScreenControl(window.handle(), Create(CLSID_VideoRenderer).get());
  const WNDPROC ours = GetWindowProc(window.handle());
  ReleaseVideoScreenControl(control.get());
  // Calls the saved procedure as a thread would that had fetched it just before the release. Find
  // has no entry any more and falls back to the window's current procedure, the host's.
  ours(window.handle(), 0x500, 0, 0);
  EXPECT_EQ(window.Messages(0x500).size(), 1u);
}

// A windowless VMR that is slow to take a position: the host gets in between.
struct SlowVmr : zenmo::ImplementsOn<RichRenderer, IVMRFilterConfig, IVMRWindowlessControl> {
  HRESULT SetVideoPosition(const RECT*, const RECT* destination) override {
    // The exchange clears the action before running it, so a nested call caused by the resize
    // doesn't start it again. The outer call stores its destination last, and thus an outdated
    // one.
    if (const auto act = std::exchange(meanwhile, nullptr)) act();
    place = *destination;
    return S_OK;
  }
  HRESULT SetRenderingMode(VMRMode) override { return S_OK; }
  // Writes no size, so the control falls back to 3:2.
  HRESULT GetNativeVideoSize(LONG*, LONG*, LONG*, LONG*) override { return S_OK; }
  HRESULT SetAspectRatioMode(DWORD) override { return S_OK; }
  HRESULT SetVideoClippingWindow(HWND) override { return S_OK; }
  HRESULT RepaintVideo(HWND) override { return S_OK; }
  HRESULT GetCurrentImage(BYTE**) override { return E_FAIL; }

  std::function<void()> meanwhile;
  RECT place{};
};

// The first fitting starts with a width of 400, the window grows to 700 during the call, and 400
// is stored last. FitToWindow then sees that the bounds differ and goes round again, which gives
// 700.
TEST(VideoScreenControl, FollowsAResizeThatComesWhileTheVideoIsFitted) {
  test::TestWindow window(400, 500);
  const auto vmr = zenmo::Make<SlowVmr>();
  vmr->meanwhile = [&] { MoveWindow(window.handle(), 0, 0, 700, 500); };
  const auto control = CreateVideoScreenControl(window.handle(), vmr.get());
  ASSERT_TRUE(control);
  EXPECT_EQ(vmr->place.right, 700);
  vmr->meanwhile = [&] { MoveWindow(window.handle(), 0, 0, 1000, 500); };
  // Bringing the video back fits it again, so the same crossing is repeated here with 1000.
  control->SetStillImage(nullptr);
  EXPECT_EQ(vmr->place.right, 1000);
  ReleaseVideoScreenControl(control.get());
}

// One thread sets and clears the still image while this one serves the paint messages. Once the
// image is cleared, the window is filled white; a still image drawn after that would show as
// another colour in the middle. The window is 3:2, so no black bars are drawn, and SlowVmr's
// repainting leaves the white alone.
TEST(VideoScreenControl, AHeldPictureIsNeverDrawnOverTheVideoThatIsBack) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  test::TestWindow window(300, 200);
  const auto control = CreateVideoScreenControl(window.handle(), zenmo::Make<SlowVmr>().get());
  ASSERT_TRUE(control);
  video::PictureBuffer held;
  ASSERT_TRUE(held.Allocate({video::PixelFormat::kRgb32, 300, 200}));

  std::atomic<int> rounds_left = 40;
  int covered = 0;
  std::jthread playback([&] {
    for (; rounds_left > 0; --rounds_left) {
      control->SetStillImage(MakePackedBitmap(held.picture(), video::RowOrder::kBottomUp));
      // From 1600 down to 40 microseconds, so that the clearing meets the painting at different
      // moments.
      std::this_thread::sleep_for(std::chrono::microseconds(rounds_left * 40));
      control->SetStillImage(nullptr);
      test::FillWindow(window.handle(), kWhite);
      while (GetUpdateRect(window.handle(), nullptr)) std::this_thread::yield();
      // Read once nothing is invalid any more, so a pending paint has had its chance to cover the
      // white.
      covered += test::ReadPicture(window.handle()).At(150, 100) != kWhite;
    }
  });
  while (rounds_left > 0) test::ServeMessagesUntil([&] { return rounds_left == 0; });
  // covered isn't atomic; after the join it can be read here without a race.
  playback.join();
  EXPECT_EQ(covered, 0);
  ReleaseVideoScreenControl(control.get());
}

TEST(RendererChoices, PutThePreferredOnesFirst) {
  using enum RendererSetup;
  const auto choices = RendererChoices(CLSID_VideoMixingRenderer9, 2);
  ASSERT_EQ(choices.size(), 12u);
  // The preferred renderer comes with its three setups, kRenderless first, before the next
  // renderer begins, again with kRenderless.
  EXPECT_EQ(std::vector(choices.begin(), choices.begin() + 4),
            (std::vector<RendererChoice>{{CLSID_VideoMixingRenderer9, kRenderless},
                                         {CLSID_VideoMixingRenderer9, kDefault},
                                         {CLSID_VideoMixingRenderer9, kWindowless},
                                         {CLSID_EnhancedVideoRenderer, kRenderless}}));
}

}  // namespace
}  // namespace playcore
