// How close together a flash is seen and a beep heard that belong together.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/graph/media_time.h"
#include "platform/sound/silent_device.h"
#include "tests/playcore/video/video_host.h"

namespace {

using namespace test;

#ifdef ZENMO_SANITIZED
constexpr double kMost = 0.1;  // a sanitizer shows pictures late
#else
// Less than the 16.7 ms of one picture at 60 a second, so being a whole picture off fails at each
// rate tested here.
constexpr double kMost = 0.015;
#endif

// Tells when its listener hears the first loud sample.
class ListeningDevice : public sound::PcmDevice {
 public:
  // The device may play faster than it says.
  explicit ListeningDevice(double speed = 1) : speed_(speed) {}
  std::wstring name() const override { return L"Listening"; }
  std::unique_ptr<sound::PcmOutput> Open(const sound::PcmFormat& format, HRESULT* result) override {
    sound::PcmFormat real = format;
    // Only the card gets the changed rate, the caller isn't told: at a speed of 1.2, sound opened
    // at 48000 runs at 57600.
    real.sample_rate = static_cast<int>(format.sample_rate * speed_);
    *result = S_OK;
    return std::make_unique<Card>(real, &beep);
  }
  // When the beep is heard, on the clock of Now(); 0 until then. The cards write through a pointer
  // to it, so the device has to outlive them.
  std::atomic<double> beep{0};

 private:
  struct Card : sound::SilentOutput {
    Card(const sound::PcmFormat& format, std::atomic<double>* beep)
        : SilentOutput(format), beep(beep) {}
    HRESULT Play(const void* data, int frames) override {
      // Stops at the first loud frame of all blocks, since beep is no longer 0 after it.
      for (int frame = 0; *beep == 0 && frame < frames; ++frame) {
        if (!IsLoud(static_cast<const char*>(data) + frame * format_.frame_bytes())) continue;
        *beep = Now() + latency().InSecondsF() - 1.0 * (frames - frame) / format_.sample_rate;
      }
      return SilentOutput::Play(data, frames);
    }
    // Looks at the first channel only. Both copies are made whatever the format, so a frame needs
    // at least four bytes, as 16-bit stereo has. The beep swings to 0.5, so it passes 0.2 in a
    // fraction of a millisecond.
    bool IsLoud(const char* sample) const {
      float wide;
      int16_t narrow;
      std::memcpy(&wide, sample, sizeof(wide));
      std::memcpy(&narrow, sample, sizeof(narrow));
      return std::abs(format_.is_float ? wide : narrow / 32768.f) > 0.2f;
    }
    std::atomic<double>* const beep;
  };
  const double speed_;
};

class SoundAndPicture : public VideoHost {
 protected:
  // In seconds; a picture that is late has a positive one. The best of some attempts, since a
  // busy machine shows pictures late.
  double Distance(const std::string& clip, int64_t start, double most, double speed = 1) {
    double best = 1e9;
    // Ends with the first attempt that is close enough; otherwise the closest of five is returned,
    // with its sign.
    for (int attempt = 0; attempt < 5 && std::abs(best) > most; ++attempt) {
      const auto device = std::make_shared<ListeningDevice>(speed);
      // Set before the clip is opened, so that the player finds it. A new device for each attempt
      // has a beep of 0 again.
      sound::SetDefaultPcmDevice(device);
      EXPECT_TRUE(Open(clip));
      if (start > 0) player_->Seek(start);
      // Black, so that the bright end of the last attempt isn't taken for the flash.
      FillWindow(window(), 0);
      std::atomic<double> flash{0};
      window_.WatchPicture([&](const Picture& picture) {
        if (flash == 0 && Grey(picture, 80, 60) > 128) flash = Now();
      });
      player_->Play();
      EXPECT_TRUE(ServeMessagesUntil([&] { return flash > 0 && device->beep > 0; }));
      // The callback refers to flash, which ends with this round of the loop, so the watch has to
      // end first.
      window_.WatchPicture(nullptr);
      const double distance = flash - device->beep;
      if (std::abs(distance) < std::abs(best)) best = distance;
    }
    printf("%.0f ms apart\n", best * 1e3);
    return best;
  }
};

// The flash is at two seconds.
std::string MakeFlash(const std::string& name, int rate, const std::string& options) {
  const std::string length = ":d=4";
  // Picture and sound both switch at two seconds: from black to white, and from silence to a tone.
  // That time is the start of a picture at each whole rate, even at one a second.
  return MakeMedia(name, "-f lavfi -i \"color=s=64x48:r=" + std::to_string(rate) + length +
                             ",geq=lum='if(gte(T,2),235,16)':cb=128:cr=128\" -f lavfi -i "
                             "\"aevalsrc='gte(t,2)*sin(6000*t)/2':s=48000" +
                             length + "\" -ac 2 -pix_fmt yuv420p -c:v libx264 " + options);
}

// The ending of the file's name chooses the container, sound holds the options for the audio
// encoder, and layout adds options for the copy into that container.
struct Film {
  const char* name;
  const char* file;
  const char* sound;
  const char* layout = "";
};
void PrintTo(const Film& film, std::ostream* out) { *out << film.name; }

class EachFilm : public SoundAndPicture,
                 public testing::WithParamInterface<std::tuple<Film, int>> {};

TEST_P(EachFilm, FlashesAndBeepsTogether) {
  const auto& [film, rate] = GetParam();
  const std::string source = MakeFlash("source.mp4", rate, film.sound);
  const std::string copy = std::string(" -c copy ") + film.layout;
  const std::string whole = MakeMedia(film.file, "-i " + source + copy);
  EXPECT_LE(std::abs(Distance(whole, 0, kMost)), kMost);
  // About 1.23 s, which is no picture's start at any of the rates and still lies before the flash.
  EXPECT_LE(std::abs(Distance(whole, 12'345'678, kMost)), kMost) << "after a seek";
  // Copied pictures can start only at a key picture, so sound and picture may begin apart and have
  // to be matched by their timestamps. The cut gets the same file name as the whole film, which is
  // therefore measured first.
  const std::string cut = MakeMedia(film.file, "-ss 1.3 -i " + source + copy);
  EXPECT_LE(std::abs(Distance(cut, 0, kMost)), kMost) << "cut without encoding";
}

INSTANTIATE_TEST_SUITE_P(
    Video, EachFilm,
    testing::Combine(testing::Values(Film{"Mp4Aac", "flash.mp4", "-c:a aac"},
                                     Film{"Mp4Fragments", "flash.mp4", "-c:a aac",
                                          "-movflags frag_keyframe+empty_moov"},
                                     Film{"Mp4Mp3", "flash.mp4", "-c:a libmp3lame"},
                                     Film{"Mp4Opus", "flash.mp4", "-c:a libopus"},
                                     Film{"MatroskaAac", "flash.mkv", "-c:a aac"},
                                     Film{"MatroskaOpus", "flash.mkv", "-c:a libopus"}),
                     testing::Values(1, 25, 60)),
    [](const auto& info) {
      // The film and its rate, such as Mp4Aac25, make each name unique.
      return std::get<0>(info.param).name + std::to_string(std::get<1>(info.param));
    });

// The first clip's sound is a second shorter than its picture.
TEST_F(SoundAndPicture, StayTogetherBehindAGap) {
  for (const std::string options : {"-c:a aac", "-c:a flac -sample_fmt s16 -strict -2"}) {
    SCOPED_TRACE(options);
    const std::string first =
        MakeMedia("first.mp4",
                  "-f lavfi -i color=black:s=64x48:r=25:d=2 -f lavfi -i anullsrc=r=48000:d=1 "
                  "-pix_fmt yuv420p -c:v libx264 " +
                      options);
    const std::string second = MakeFlash("second.mp4", 25, options);
    const std::string list = WriteFile("list.txt", "file '" + first + "'\nfile '" + second + "'\n");
    const std::string joined =
        MakeMedia("joined.mp4", "-f concat -safe 0 -i " + list + " -c copy -strict -2");
    // From the start, from 1.5 s, where the first clip has pictures but no more sound, and from 3
    // s, inside the second clip. The flash comes at 4 s, two seconds into that clip.
    for (const int64_t start : {0, 15'000'000, 30'000'000}) {
      EXPECT_LE(std::abs(Distance(joined, start, kMost)), kMost) << "from " << start;
    }
  }
}

// 20 % over two seconds are twice what 1 % adds up to in 20 s.
TEST_F(SoundAndPicture, FollowASoundDeviceThatRunsFast) {
  const std::string clip = MakeFlash("flash.mkv", 10, "-c:a flac -sample_fmt s16");
  // Unless the player follows the device, the beep comes after 2 / 1.2 = 1.67 s, a third of a
  // second before a picture shown at two seconds by the system's clock.
  EXPECT_LT(std::abs(Distance(clip, 0, 0.1, 1.2)), 0.1);
}

}  // namespace
