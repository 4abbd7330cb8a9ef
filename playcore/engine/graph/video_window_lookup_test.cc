/*
 * Checks which window the lookup finds as players come and go, and that a player can be destroyed
 * while its engine waits for the host. The test's own thread serves the host's messages, so a
 * question from an engine stays in the queue until the test lets it be handled.
 */
#include "playcore/engine/graph/video_window_lookup.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <future>

#include "common/unknown.h"
#include "platform/shared/testing/test_window.h"
#include "playcore/engine/control/async_playback_control.h"
#include "playcore/include/older_player.h"
#include "playcore/video/screen/video_screen_control_registry.h"

namespace playcore {
namespace {

struct Provider : zenmo::Implements<IVideoWindowProvider> {
  // Its own address serves as the handle, so an answer shows which provider gave it.
  HWND GetVideoWindow() override { return this; }
};

// An engine that asks for the window when it opens, as it does for a video.
struct AskingEngine : PlaybackEvents {
  // Opens only in the body, when the promise and the future exist for the event to use. The engine
  // is the last member and thus is destroyed before them.
  AskingEngine() { engine->Open({}); }

  void OnPlaybackState(intptr_t, PlaybackState state) override {
    if (state == PlaybackState::kOpening) answer.set_value(GetVideoWindowHandle());
  }
  void OnPlaybackNotification(intptr_t, PlaybackNotification, int64_t) override {}
  void OnVolumeLevel(int) override {}

  std::promise<HWND> answer;
  std::future<HWND> found = answer.get_future();
  std::unique_ptr<AsyncPlaybackControl> engine = std::make_unique<AsyncPlaybackControl>(this);
};

class VideoWindowLookup : public testing::Test {
 protected:
  VideoWindowLookup() {
    // Plays the host: the question carries in wParam the address where the answer goes.
    host_.set_handler([this](const MSG& message) {
      if (message.message == 0x2418) *reinterpret_cast<HWND*>(message.wParam) = video_.handle();
      return 0;
    });
    // Clears away what creating the windows has queued, so that a later poll wakes for a question
    // only.
    DispatchWaitingMessages();
  }

  test::TestWindow host_;
  test::TestWindow video_;
  scoped_refptr<ICorePlayer> older_;
};

TEST_F(VideoWindowLookup, PrefersTheNewestProviderAndForgetsItWithTheLastPlayer) {
  Provider provider;
  scoped_refptr<ICorePlayer2> player;
  CreatePlayer2(player.Receive(), nullptr, &provider);
  EXPECT_FALSE(g_forward_nc_destroy);
  CreateCorePlayer(older_.Receive(), host_.handle());
  player = nullptr;
  // The provider's player is gone, but older_ still counts as a player, so nothing has been
  // forgotten.
  EXPECT_EQ(GetVideoWindowHandle(), &provider);
  older_ = nullptr;
  EXPECT_EQ(GetVideoWindowHandle(), nullptr);

  CreateCorePlayer(older_.Receive(), host_.handle());
  EXPECT_EQ(GetVideoWindowHandle(), video_.handle());
  // The second round registers a null provider, which must uncover the older player's window
  // again.
  for (Provider* newest : {&provider, static_cast<Provider*>(nullptr)}) {
    player = nullptr;
    CreatePlayer2(player.Receive(), nullptr, newest);
    EXPECT_EQ(GetVideoWindowHandle(), newest ? newest : video_.handle());
  }
}

TEST_F(VideoWindowLookup, WithdrawsOnlyTheQuestionOfThePlayerThatGoes) {
  CreateCorePlayer(older_.Receive(), host_.handle());
  AskingEngine going;
  pollfd queue{GetQueueDescriptor(), POLLIN, 0};
  // Waits up to 30 s for the first engine's question to arrive, without handling it.
  ASSERT_EQ(poll(&queue, 1, 30'000), 1);
  AskingEngine staying;
  // Must return although the host hasn't answered; the engine gets a null window instead.
  going.engine = nullptr;
  EXPECT_EQ(going.found.get(), nullptr);

  ASSERT_TRUE(test::ServeMessagesUntil([&] { return !host_.Messages(0x2418).empty(); }));
  EXPECT_EQ(staying.found.get(), video_.handle());
  // The withdrawn question never reached the handler, only that of the engine that stays.
  EXPECT_EQ(host_.Messages(0x2418).size(), 1u);
}

}  // namespace
}  // namespace playcore
