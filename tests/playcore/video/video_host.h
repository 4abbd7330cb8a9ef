// A host with a window, which notes the pictures that it is shown.
#pragma once

#include <gtest/gtest.h>

#include <mutex>

#include "platform/shared/testing/test_window.h"
#include "platform/video/video_renderers.h"
#include "playcore/include/player_config.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace test {

// ffmpeg's input of 25 pictures a second that show their number: a white stripe, the tens
// and the units. It can be read when it is darkened, too.
std::string NumberedPictures(double seconds, int rate = 25);
// Of a picture that fills the window; -1 for none.
int NumberOf(const Picture& picture);
// Those pictures with so many seconds of sound, or none.
std::string MakeNumberedClip(const std::string& name, double seconds, double sound_seconds,
                             const std::string& options = "");
std::string MakeWhiteClip(const std::string& size, const std::string& options = "",
                          const std::string& name = "white.mp4");
// Written anew by mkvmerge.
std::string Remux(const std::string& path);

// Around all that isn't black.
RECT LitArea(const Picture& picture);
int Grey(const Picture& picture, int x, int y);

// What a host may prefer, and what it gets then.
struct Output {
  const char* name;
  CLSID renderer;
  int kind;
  bool windowed;
};
inline constexpr Output kPresenter{"Presenter", CLSID_EnhancedVideoRenderer, 0, false};
inline constexpr Output kVmr7{"Vmr7Windowed", CLSID_VideoMixingRenderer, 0, true};
inline constexpr Output kAllocator{"Vmr9Renderless", CLSID_VideoMixingRenderer9, 2, false};
inline constexpr Output kVideoRenderer{"VideoRenderer", CLSID_VideoRenderer, 2, true};
inline constexpr Output kOutputs[] = {
    kPresenter,
    kVmr7,
    {"Vmr7Windowless", CLSID_VideoMixingRenderer, 1, false},
    {"Vmr7Renderless", CLSID_VideoMixingRenderer, 2, false},
    {"Vmr9Windowed", CLSID_VideoMixingRenderer9, 0, true},
    {"Vmr9Windowless", CLSID_VideoMixingRenderer9, 1, false},
    kAllocator,
    kVideoRenderer,
};
inline void PrintTo(const Output& output, std::ostream* out) { *out << output.name; }

class VideoHost : public testing::Test {
 protected:
  struct Shown {
    int number;
    double clock;  // the player's position then, in seconds; -1 before it has told one
  };

  VideoHost();
  ~VideoHost() override;

  scoped_refptr<IPlayerConfig2> config() { return zenmo::Query<IPlayerConfig2>(player_); }
  void Prefer(const Output& output) { config()->SetOutputOptions(&output.renderer, output.kind); }
  void Resize(int width, int height) { MoveWindow(window(), 0, 0, width, height); }
  HWND window() const { return window_.handle(); }

  // All waits serve the window's messages, and are false when the time has run out.
  bool Open(const std::string& path);
  // Each event serves one wait.
  bool WaitFor(const std::string& event);
  bool WaitForPicture(const std::function<bool(const Picture&)>& wanted);
  bool WaitForNumber(int at_least);
  bool PlayToEnd();
  // Pauses, and waits until the player has carried out all commands.
  void Settle();
  int Count(const std::string& event) const;

  // Notes from now on each picture that differs from the one before.
  void WatchNumbers();
  std::vector<Shown> shown() const;
  std::vector<int> numbers() const;
  // Whether that renderer, set up in that way, is in the graph.
  testing::AssertionResult Uses(const Output& output) const;

  struct Provider : zenmo::Implements<IVideoWindowProvider> {
    HWND GetVideoWindow() override { return window; }
    std::atomic<HWND> window{nullptr};
  };
  struct ClockSink : Sink {
    void OnPosition(intptr_t cookie, int64_t position) override;
    std::atomic<double> zero{-1};  // when the position was 0, by the last one told
  };

  TestWindow window_{160, 120};
  Provider provider_;
  ClockSink sink_;
  scoped_refptr<ICorePlayer2> player_;

 private:
  mutable std::mutex mutex_;
  std::vector<Shown> shown_;
};

// first, first + 1 ... last
std::vector<int> Sequence(int first, int last);
double Now();

}  // namespace test
