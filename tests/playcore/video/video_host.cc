/*
 * Makes the clips for the video tests, plays them in a window and reads back what was shown there.
 * NumberedPictures writes a number as stripes of grey and NumberOf reads it from the window, so
 * the two have to agree on the stripes and their steps. The waits serve the window's messages
 * while they ask for an event of the sink or look at the window's pixels. A test that wants the
 * whole run calls WatchNumbers before it plays; the list is then filled by the window's callback,
 * under a mutex, with the time reckoned from the sink's last position.
 */
#include "tests/playcore/video/video_host.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/video/direct3d/graphics_card.h"
#include "platform/video/renderers/video_window.h"
#include "platform/video/renderers/vmr9_allocator.h"
#include "platform/video/renderers/vmr_interfaces.h"
#include "playcore/video/screen/video_screen_control_registry.h"

namespace test {

std::string NumberedPictures(double seconds, int rate) {
  // White, then 36 + 20 * digit for the tens and the units: number 47 has the luma 235, 116 and
  // 176. Zero is 36 and so differs from black. Scaling by the nearest pixel keeps the stripes'
  // edges sharp, and setsar=1 makes the result a plain 4:3.
  return "-f lavfi -i \"color=s=48x16:r=" + std::to_string(rate) + ":d=" + std::to_string(seconds) +
         ",geq=lum='if(lt(X,16),235,36+20*if(lt(X,32),mod(floor(N/10),10),mod(N,10)))'"
         ":cb=128:cr=128,scale=192:144:flags=neighbor,setsar=1\" ";
}

// The green byte, which stands for all three in a picture without colour.
int Grey(const Picture& picture, int x, int y) { return picture.At(x, y) >> 8 & 0xFF; }

int NumberOf(const Picture& picture) {
  const auto stripe = [&](int i) {
    // The middle of each third: 26, 80 and 133 in a window 160 wide.
    return Grey(picture, picture.width * (2 * i + 1) / 6, picture.height / 2);
  };
  if (picture.pixels.empty() || stripe(0) < 50) return -1;
  const auto digit = [&](int i) {
    // Dividing by the white stripe cancels the darkening. Digit 4 shows as 116 beside a white of
    // 255: 117 * 219 / 255 / 20 is 5.02, rounded 5, less one is 4. Darkened to 44 beside 96 it
    // gives 5.13, and so 4 again.
    return std::lround((stripe(i) + 1) * 219.0 / stripe(0) / 20) - 1;
  };
  return static_cast<int>(10 * digit(1) + digit(2));
}

std::string MakeNumberedClip(const std::string& name, double seconds, double sound_seconds,
                             const std::string& options) {
  const std::string sound =
      sound_seconds > 0 ? "-f lavfi -i sine=440:d=" + std::to_string(sound_seconds) + " -ac 2 "
                        : "";
  // A key picture every 30 and none at scene changes, so tests know where a seek has to start
  // decoding. Two digits count to 99, so numbers repeat after four seconds.
  return MakeMedia(name, NumberedPictures(seconds) + sound +
                             "-pix_fmt yuv420p -c:v libx264 -crf 10 -g 30 -sc_threshold 0 " +
                             options);
}

std::string MakeWhiteClip(const std::string& size, const std::string& options,
                          const std::string& name) {
  return MakeMedia(name, "-f lavfi -i color=white:r=10:d=60:s=" + size +
                             " -pix_fmt yuv420p -c:v libx264 -preset ultrafast " + options);
}

std::string Remux(const std::string& path) {
  // One fixed name, so a second call replaces the first result. The shell gets both paths in
  // single quotes, so they may not contain one.
  const std::string remuxed = PathForMedia("remuxed.mkv");
  EXPECT_EQ(system(("mkvmerge -q -o '" + remuxed + "' '" + path + "'").c_str()), 0);
  return remuxed;
}

RECT LitArea(const Picture& picture) {
  // Starts inside out, so the first lit pixel sets all four sides. An all-black picture keeps this
  // value, which equals no real place. Right and bottom lie one past the last lit pixel.
  RECT area{picture.width, picture.height, 0, 0};
  const uint32_t* pixel = picture.pixels.data();
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      if (*pixel++ == 0) continue;
      area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x + 1), y + 1};
    }
  }
  return area;
}

std::vector<int> Sequence(int first, int last) {
  std::vector<int> numbers(last - first + 1);
  std::iota(numbers.begin(), numbers.end(), first);
  return numbers;
}

double Now() { return (base::TimeTicks::Now() - base::TimeTicks()).InSecondsF(); }

void VideoHost::ClockSink::OnPosition(intptr_t cookie, int64_t position) {
  // A position of 2.5 s told at 100 s puts the zero at 97.5 s; a picture seen at 100.54 s then has
  // the clock 3.04 s.
  zero = Now() - static_cast<double>(position) / 1e7;
  Sink::OnPosition(cookie, position);
}

VideoHost::VideoHost() {
#ifdef ZENMO_SANITIZED
  // A sanitizer takes seconds for the copies of a whole screen.
  video::GraphicsCard::Get().largest_monitor_side = 320;
#endif
  // The provider needs its window before the player is made, since the player gets the provider
  // there.
  provider_.window = window();
  CreatePlayer2(player_.Receive(), &sink_, &provider_);
  config()->SetExtraOption(1);
  config()->SetOutputOptions(&GUID_NULL, 0);
}

VideoHost::~VideoHost() {
  // The player goes first, while its window, sink and provider still exist. Then the watch ends,
  // because its callback uses the mutex and the list, which are destroyed before the window.
  player_ = nullptr;
  window_.WatchPicture(nullptr);
}

bool VideoHost::Open(const std::string& path) {
  player_->OpenStream(OpenFile(path).get(), nullptr, nullptr);
  return WaitFor("opened");
}

bool VideoHost::WaitFor(const std::string& event) {
  bool came = false;
  // The sink gives each event to one wait, so `came` keeps the success in case the condition is
  // asked again.
  return ServeMessagesUntil([&] { return came = came || sink_.WaitFor(event + " 0", 0); });
}

bool VideoHost::WaitForPicture(const std::function<bool(const Picture&)>& wanted) {
  return ServeMessagesUntil([&] { return wanted(ReadPicture(window())); });
}

bool VideoHost::WaitForNumber(int at_least) {
  // Not an exact number, since pictures can pass between two reads of the window.
  return WaitForPicture([&](const Picture& picture) { return NumberOf(picture) >= at_least; });
}

bool VideoHost::PlayToEnd() {
  player_->Play();
  return WaitFor("ended");
}

void VideoHost::Settle() {
  // Counted before the command, so that an earlier pause isn't taken for this one.
  const int before = Count("paused");
  player_->Pause();
  EXPECT_TRUE(ServeMessagesUntil([&] { return Count("paused") > before; }));
}

int VideoHost::Count(const std::string& event) const {
  return static_cast<int>(std::ranges::count(sink_.EventNames(), event + " 0"));
}

void VideoHost::WatchNumbers() {
  // The old watch ends before the list is cleared, so it can't add to the new one.
  window_.WatchPicture(nullptr);
  shown_.clear();
  window_.WatchPicture([this](const Picture& picture) {
    const int number = NumberOf(picture);
    std::lock_guard hold(mutex_);
    // Drops only what can't be read or repeats the last entry. A number that returns later is
    // noted again, so a step back shows up in the list.
    if (number < 0 || (!shown_.empty() && shown_.back().number == number)) return;
    // Read once, as the sink may change it between the test and the subtraction.
    const double zero = sink_.zero;
    shown_.push_back({number, zero < 0 ? -1 : Now() - zero});
  });
}

std::vector<VideoHost::Shown> VideoHost::shown() const {
  // A copy made under the lock, since the watch may still be adding to the list.
  std::lock_guard hold(mutex_);
  return shown_;
}

std::vector<int> VideoHost::numbers() const {
  std::vector<int> numbers;
  for (const Shown& picture : shown()) numbers.push_back(picture.number);
  return numbers;
}

testing::AssertionResult VideoHost::Uses(const Output& output) const {
  // Finds a renderer only once a clip has been opened in this window.
  const auto control = playcore::VideoScreenControlRegistry::GetInstance()->Lookup(window());
  if (!control) return testing::AssertionFailure() << "no renderer";
  IUnknown* renderer = control->GetRenderer();
  CLSID clsid{};
  zenmo::Query<IPersist>(renderer)->GetClassID(&clsid);
  const bool renderless = zenmo::Query<IVMRSurfaceAllocatorNotify>(renderer) ||
                          zenmo::Query<IVMRSurfaceAllocatorNotify9>(renderer);
  if (clsid != output.renderer)
    return testing::AssertionFailure() << "class " << std::hex << clsid.Data1;
  // A windowed renderer is known by its IVideoWindow, a renderless one by its allocator interface.
  // Kind 2 means renderless only without a window: kVideoRenderer has kind 2 too, but must have a
  // window and no such interface.
  if (output.windowed != (zenmo::Query<IVideoWindow>(renderer) != nullptr) ||
      renderless != (output.kind == 2 && !output.windowed)) {
    return testing::AssertionFailure() << "another set-up";
  }
  return testing::AssertionSuccess();
}

}  // namespace test
