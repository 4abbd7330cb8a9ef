// The graphs that the builder makes of real videos.
#include <gtest/gtest.h>

#include "platform/base/encodings.h"
#include "platform/shared/testing/test_window.h"
#include "platform/video/video_renderers.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/engine/graph/create_media_source.h"
#include "playcore/engine/graph/playback_graph_builder.h"
#include "playcore/engine/graph/video_window_lookup.h"
#include "playcore/include/core_player.h"
#include "playcore/video/video_renderer_message_thread.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

// Builds graphs from small generated videos, with renderers that each test picks. The fixture is
// itself the window provider, and source_ registers it for the lookup. The order of the members
// matters: the builder goes first, then the registration, then the window.
class VideoGraph : public testing::Test, public zenmo::Implements<IVideoWindowProvider> {
 protected:
  HWND GetVideoWindow() override { return window_.handle(); }

  // With these renderers, as they come.
  HRESULT Build(const std::string& name, const std::string& sound, std::vector<CLSID> renderers) {
    FilterCandidateLists lists;
    lists.video_renderers = [renderers](VideoRendererMessageThread* thread, HWND) {
      FilterCandidates candidates;
      for (const CLSID& clsid : renderers) {
        // Runs when the builder tries this candidate, after the loop has ended, hence the copies.
        // The result of CreateRenderer is ignored; the pointer stays null if nothing was put into
        // it.
        candidates.push_back([=] {
          scoped_refptr<IBaseFilter> renderer;
          thread->CreateRenderer(clsid, renderer.Receive());
          return renderer;
        });
      }
      return candidates;
    };
    // Destroys the graph of an earlier call first, so one test can build several.
    builder_.emplace(lists);
    // Makes 0.2 s of picture and tone. The sound options come last, and with ffmpeg the later of
    // two equal options wins: "-c:a flac" replaces the aac before it.
    const std::string path = test::MakeMedia(
        name,
        "-f lavfi -i testsrc2=s=64x48:d=0.2 -f lavfi -i sine=d=0.2 -c:v libx264 -c:a aac " + sound);
    return builder_->Build(CreateMediaSourceFromPath(base::UTF8ToWide(path)).get(),
                           GetASPManager());
  }
  bool Has(const wchar_t* name) { return builder_->Find<IBaseFilter>(name) != nullptr; }

  test::TestWindow window_;
  VideoWindowSource source_{this};
  std::optional<PlaybackGraphBuilder> builder_;
};

TEST_F(VideoGraph, HasAConverterOnlyForTheRendererThatNeedsIt) {
  // Without a presenter the EVR connects neither directly nor through the converter.
  ASSERT_EQ(
      Build("a.mp4", "-ac 2", {GUID_NULL, CLSID_EnhancedVideoRenderer, CLSID_VideoMixingRenderer9}),
      S_OK);
  EXPECT_TRUE(builder_->HasVideoRenderer());
  EXPECT_FALSE(Has(kColourConverter));
  EXPECT_TRUE(Has(kChannelSelector));

  ASSERT_EQ(Build("a.mkv", "-ac 1 -c:a flac", {CLSID_VideoRenderer}), S_OK);
  EXPECT_TRUE(Has(kColourConverter));
  EXPECT_FALSE(Has(kChannelSelector));
}

TEST_F(VideoGraph, OnlyTheCodecPacksPicturesAreOptional) {
  // The same useless renderer fails the mp4, while the mkv below is built with its sound alone.
  EXPECT_EQ(Build("a.mp4", "-ac 2", {CLSID_EnhancedVideoRenderer}), E_FAIL);
  ASSERT_EQ(Build("a.mkv", "-ac 2", {CLSID_EnhancedVideoRenderer}), S_OK);
  EXPECT_FALSE(builder_->HasVideoRenderer());
  EXPECT_FALSE(Has(L"Decoder 0001"));
  EXPECT_FALSE(Has(kChannelSelector));
}

TEST_F(VideoGraph, ThreeSoundTracksFailAndGiveTheWindowBack) {
  // Noted before the build, to show that a failure after the window was taken puts its own
  // procedure back.
  const WNDPROC own = GetWindowProc(window_.handle());
  // One picture track and three times the same sound track.
  EXPECT_EQ(Build("a.mp4", "-map 0 -map 1 -map 1 -map 1", {CLSID_VideoRenderer}),
            VFW_E_UNSUPPORTED_AUDIO);
  EXPECT_EQ(GetWindowProc(window_.handle()), own);
}

}  // namespace
}  // namespace playcore
