/*
 * Runs PlayerConfig on a working engine whose sound devices write WAV files, and reads those files
 * to learn what was heard. The song is made so that a single stereo frame tells both its place in
 * time and its volume, which lets the tests compare the sound before and after a change of device.
 * The chosen device, the default device and the settings belong to the process, so tests that move
 * the sound put the default back at their end.
 */
#include "playcore/engine/players/player_config.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/testing/test_device.h"
#include "platform/sound/wav_file_device.h"
#include "playcore/common/player_settings.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

constexpr wchar_t kDefaultDevice[] = L"Default DirectSound Device";
constexpr wchar_t kSpeaker[] = L"Speaker";

class Speaker : public sound::PcmDevice {
 public:
  static std::string path() { return test::PathForMedia("speaker.wav"); }

  std::wstring name() const override { return kSpeaker; }
  std::unique_ptr<sound::PcmOutput> Open(const sound::PcmFormat& format, HRESULT* result) override {
    // Made at the first Open and then kept, so later opens go to the same file device.
    if (!file_) file_.emplace(base::FilePath(base::UTF8ToWide(path())));
    return file_->Open(format, result);
  }

 private:
  std::optional<sound::WavFileDevice> file_;
};

// The list of devices is made once in a process, by whichever test is the first.
const std::shared_ptr<void> speaker_added = sound::AddPcmDevice(std::make_shared<Speaker>());

// Copies the names, since the pointer to the selected one is good only during the call.
class NameSink : public zenmo::Implements<IDeviceNameSink> {
 public:
  void OnDevice(const wchar_t* name) override { devices.push_back(name); }
  void OnSelectedDevice(const wchar_t* name) override { selected = name; }
  std::vector<std::wstring> devices;
  std::wstring selected;
};

class Silent : public PlaybackEvents {
 public:
  void OnPlaybackState(intptr_t, PlaybackState) override {}
  void OnPlaybackNotification(intptr_t, PlaybackNotification, int64_t) override {}
  void OnVolumeLevel(int) override {}
};

class PlayerConfigTest : public testing::Test {
 protected:
  std::wstring SelectedDevice() {
    auto names = zenmo::Make<NameSink>();
    config_->GetOutputDeviceName(names.get());
    return names->selected;
  }

  // The order matters: the engine keeps the address of events_, and config_ that of the engine, so
  // they are destroyed in reverse.
  Silent events_;
  AsyncPlaybackControl engine_{&events_};
  const scoped_refptr<PlayerConfig> config_ = zenmo::Make<PlayerConfig>(nullptr, &engine_);
};

// The left channel tells the position, the right one is constant.
OpenRequest RequestForSong() {
  OpenRequest request;
  request.path = base::UTF8ToWide(test::MakeMedia(
      "song.wav", "-f lavfi -i 'aevalsrc=0.3*t/10|0.3:s=44100:d=20' -c:a pcm_s16le"));
  return request;
}
// Laid out like a 16-bit stereo frame in the file, 4 bytes, so that samples can be copied in as
// they are. Don't add fields.
struct Heard {
  int16_t left;
  int16_t right;
  // Left is 0.3 * t / 10 and right 0.3, both scaled by the same volume, which cancels out. At 7 s
  // and half volume that is 0.105 / 0.15 * 10 = 7.
  double position() const { return 10.0 * left / right; }  // seconds
  // Full volume is 0.3 * 32768 = 9830.4, so a sample of 4915 reads as 0.5.
  double volume() const { return right / (0.3 * 32768); }
};

// What is played into a file from now on.
class Ear {
 public:
  // Notes how many frames the file has already, so make it before the sound that is to be heard.
  // ReadAll needs path_, which is therefore declared ahead of before_.
  explicit Ear(std::string path) : path_(std::move(path)), before_(ReadAll().size()) {}

  std::vector<Heard> Listen() const {
    const std::vector<Heard> all = ReadAll();
    return {all.begin() + static_cast<ptrdiff_t>(before_), all.end()};
  }
  std::vector<Heard> ListenFor(double seconds) const {
    for (;;) {
      std::vector<Heard> frames = Listen();
      // For 0.2 seconds it waits until there are more than 8820 new frames. It has no time limit.
      if (frames.size() > seconds * 44100) return frames;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  }

 private:
  std::vector<Heard> ReadAll() const {
    if (!std::filesystem::exists(path_)) return {};
    const std::string file = test::ReadFile(path_);
    // The header takes 44 bytes. Without this test a shorter file would make the unsigned
    // subtraction wrap around.
    if (file.size() <= 44) return {};
    // The division drops a frame that is only half written: 54 bytes make 2 frames.
    std::vector<Heard> frames((file.size() - 44) / sizeof(Heard));
    memcpy(frames.data(), file.data() + 44, frames.size() * sizeof(Heard));
    return frames;
  }

  const std::string path_;
  const size_t before_;
};

TEST_F(PlayerConfigTest, MovesTheSoundToAnotherDevice) {
  const std::string path = test::PathForMedia("first.wav");
  std::filesystem::remove(path);  // of a test run before
  sound::SetDefaultPcmDevice(
      std::make_shared<sound::WavFileDevice>(base::FilePath(base::UTF8ToWide(path))));
  const Ear first(path), second(Speaker::path());
  engine_.SetVolume(50);
  engine_.Open(RequestForSong());
  engine_.Play();
  first.ListenFor(0.7);

  // Names are compared exactly, so the lower case one is refused and the default stays.
  EXPECT_FALSE(config_->SelectOutputDevice(L"speaker"));
  EXPECT_EQ(SelectedDevice(), kDefaultDevice);
  EXPECT_TRUE(config_->SelectOutputDevice(kSpeaker));
  EXPECT_EQ(SelectedDevice(), kSpeaker);
  const std::vector<Heard> after = second.ListenFor(0.2);
  // Read after the speaker has been heard, so the last frame here is close to the moment of the
  // change.
  const std::vector<Heard> before = first.Listen();
  EXPECT_NEAR(before.back().volume(), 0.5, 0.01);
  EXPECT_NEAR(after.front().volume(), 0.5, 0.01);
  // The song has to go on where it was, give or take 0.2 seconds, and not start again.
  EXPECT_NEAR(after.front().position(), before.back().position(), 0.2);

  engine_.Pause();
  engine_.Play();
  const std::vector<Heard> all = second.ListenFor(1);
  // Pausing and playing fade the sound: some frames must fall below 0.45, but none may rise above
  // the volume that was set.
  EXPECT_NEAR(std::ranges::max(all, {}, &Heard::volume).volume(), 0.5, 0.01);
  EXPECT_LT(std::ranges::min(all, {}, &Heard::volume).volume(), 0.45);
  EXPECT_TRUE(config_->SelectOutputDevice(kDefaultDevice));
  sound::SetDefaultPcmDevice(nullptr);
}

// Only the playback failure is of interest; the test waits for its signal.
class FailureListener : public zenmo::Implements<IMediaErrorEventSink> {
 public:
  void OnOpenFailure(intptr_t, HRESULT) override {}
  void OnPlaybackFailure(intptr_t, LONG, intptr_t, intptr_t) override { failed.Signal(); }
  void OnRecoveryStarted(intptr_t) override {}
  void OnRecoverySlow(intptr_t) override {}
  base::WaitableEvent failed{false, false};
};

TEST_F(PlayerConfigTest, LeavesALostDeviceBehind) {
  auto lost = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  sound::SetDefaultPcmDevice(lost);
  auto listener = zenmo::Make<FailureListener>();
  engine_.SetErrorListener(listener);
  engine_.Open(RequestForSong());
  engine_.Play();
  // Set after Play, so the device is lost to a medium that was told to play and not to the open.
  lost->error = sound::kDeviceLost;
  listener->failed.Wait();
  // Made after the failure and before the choice, so it hears the speaker from its first new
  // frame.
  const Ear speaker(Speaker::path());
  EXPECT_TRUE(config_->SelectOutputDevice(kSpeaker));
  // The left channel rises with time, so a song that began again would show up as a drop.
  EXPECT_TRUE(std::ranges::is_sorted(speaker.ListenFor(0.5), {}, &Heard::left)) << "it began anew";
  EXPECT_TRUE(config_->SelectOutputDevice(kDefaultDevice));
  sound::SetDefaultPcmDevice(nullptr);
}

TEST_F(PlayerConfigTest, NamesTheDevices) {
  auto names = zenmo::Make<NameSink>();
  config_->EnumOutputDevices(names.get());
  // Order and number count too: the plain devices come first, then the same outputs under their
  // ASIO and WASAPI names.
  EXPECT_THAT(names->devices,
              testing::ElementsAre(kDefaultDevice, kSpeaker, L"ASIO：Silence", L"ASIO：Speaker",
                                   L"WASAPI:Silence", L"WASAPI:Speaker"));
}

TEST_F(PlayerConfigTest, KeepsWhatTheHostChooses) {
  const GUID renderer = GUID::Parse("51B4ABF3-748F-4E3B-A276-C828330E926A");
  config_->SetOutputOptions(&renderer, 2);
  // Kind 3 is out of range, so the renderer given with it must be ignored as well.
  config_->SetOutputOptions(&GUID_NULL, 3);  // there is none
  GUID stored{};
  int kind = 0;
  config_->GetOutputOptions(&stored, &kind);
  EXPECT_EQ(stored, renderer);
  EXPECT_EQ(kind, 2);

  EXPECT_FALSE(config_->SetDataFolder(L"/elsewhere"));
  EXPECT_EQ(PlayerSettings::GetInstance()->GetDataFolder(), L"/elsewhere");
  // Also puts the default back for tests that run later in this process.
  EXPECT_TRUE(config_->SetDataFolder(GetDefaultDataFolder().c_str()));

  config_->SetProxy(L"proxy:80", 1, 5);
  const ProxySettings proxy = PlayerSettings::GetInstance()->GetProxy();
  EXPECT_EQ(proxy.address, L"proxy:80");
  EXPECT_EQ(proxy.type, 1);
  EXPECT_TRUE(proxy.enabled);
}

}  // namespace
}  // namespace playcore
