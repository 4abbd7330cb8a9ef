// The exclusive entries and the session's volume through the built library, with a file as
// the device.
#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <map>

#include "platform/shared/include/session_volume.h"
#include "tests/playcore/exclusive/songs.h"

namespace test {
namespace {

using playcore::Noise;
using playcore::Samples;
using playcore::Without;

// Plays songs through the built player core on its exclusive entries and on the system's device,
// and reads what was heard from a file. A test selects an entry, opens a song, plays it to the end
// and takes the new part of that file, so it sees the bytes and the format they came in. The last
// tests change the session's level and mute before a player is made and look at the loudest
// sample.
class ExclusiveEntries : public testing::Test {
 protected:
  // What the device has got since the last call, and the header of its file.
  std::string Heard() {
    // Static because each test gets a new fixture while the file may go on growing. The exchange
    // gives the size at the last call: after 1000 and then 1500 bytes, the second call returns the
    // last 500. The first call starts behind the header instead.
    static std::map<std::string, size_t> seen;
    const std::string file = ReadFile(HeardFile());
    std::memcpy(&header, file.data(), sizeof(header));
    return file.substr(std::max(std::exchange(seen[HeardFile()], file.size()), sizeof(header)));
  }

  sound::WavHeader header;
  Host host{&CreatePlayer};
};

TEST_F(ExclusiveEntries, FollowTheSystemsDevices) {
  struct Names : zenmo::Implements<IDeviceNameSink> {
    void OnDevice(const wchar_t* name) override { all.push_back(name); }
    void OnSelectedDevice(const wchar_t*) override {}
    std::vector<std::wstring> all;
  };
  const auto names = zenmo::Make<Names>();
  host.config->EnumOutputDevices(names.get());
  // The ASIO entry has a full-width colon and the WASAPI entry a plain one; typed with the other
  // colon, it is a different name.
  EXPECT_THAT(names->all, testing::ElementsAre(kSystemDevice, L"ASIO：File", L"WASAPI:File"));
}

TEST_F(ExclusiveEntries, WasapiPlaysAWaveWholeInItsRealTime) {
  host.Select(L"WASAPI:File");
  for (const int bytes : {3 * kSecond / 2 + 28, 3 * kSecond / 100}) {
    const std::string sound = Noise(bytes);
    host.Open(WriteWave("song.wav", sound));
    const double seconds = host.PlayToTheEnd();
    EXPECT_GE(seconds, 1.0 * bytes / kSecond);
    EXPECT_LT(seconds, 1.0 * bytes / kSecond + 3);
    const std::string heard = Heard();
    EXPECT_TRUE(Without(0, heard) == sound);
    EXPECT_LT(heard.size(), sound.size() + 3 * kSecond);
    EXPECT_EQ(16, header.bits);
  }
}

TEST_F(ExclusiveEntries, AsioPlaysAWaveAs32Bits) {
  host.Select(L"ASIO：File");
  for (const size_t samples : {kSecond / 4, 3 * kSecond / 200}) {
    host.Open(WriteWave("song.wav", Samples(std::vector(samples, 10'000), 2)));
    host.PlayToTheEnd();
    const std::string heard = Heard();
    std::map<int32_t, size_t> counts;
    for (size_t at = 0; at < heard.size(); at += 4) {
      ++counts[*reinterpret_cast<const int32_t*>(&heard[at])];
    }
    counts.erase(0);
    // A 16-bit 10,000 moved to the top of 32 bits is 10,000 x 65,536 = 655,360,000. One value with
    // the exact count means no fade, no scaling and no lost sample.
    EXPECT_THAT(counts, testing::ElementsAre(std::pair(655'360'000, samples)));
    EXPECT_EQ(32, header.bits);
  }
}

TEST_F(ExclusiveEntries, AsioPlaysDsdAsItIs) {
  const std::string sound = Noise(1'411'200);
  host.Select(L"ASIO：File");
  // One-bit sound can't be scaled like PCM, so the volume must leave the bytes alone.
  host.player->SetVolume(30);
  EXPECT_EQ(kNativeDsd, host.Open(WriteDsdiff("song.dff", sound)));
  EXPECT_GE(host.PlayToTheEnd(), 2.0);
  const std::string heard = Heard();
  // 0xAA has as many ones as zeros, which is silence in DSD.
  EXPECT_TRUE(Without('\xAA', heard) == sound);
  EXPECT_TRUE(heard.ends_with("\xAA\xAA"));
  EXPECT_EQ(8, header.bits);
  EXPECT_EQ(352'800u, header.sample_rate);
}

TEST_F(ExclusiveEntries, WasapiPlaysDsdAsPcm) {
  host.Select(L"WASAPI:File");
  EXPECT_EQ(kDsdAsPcm, host.Open(WriteDsdiff("song.dff", Noise(141'120))));
  host.PlayToTheEnd();
  EXPECT_GE(Heard().size(), 8u * 8'700);
  EXPECT_EQ(3, header.format_tag);
}

// The loudest sample of a song of 10,000, on the system's device.
int PlayOnANewPlayer() {
  Host host(&CreatePlayer);
  host.Select(kSystemDevice);
  const Ear ear;
  // Longer than the fade-in.
  host.Open(WriteWave("level.wav", Samples(std::vector(kSecond, 10'000), 2)));
  host.PlayToTheEnd();
  // Both channels are equal and positive, so the largest word holds the largest sample in either
  // half.
  return std::ranges::max(ear.Heard()) & 0xFFFF;
}

TEST(SessionVolume, ANewPlayerIsHeardAtFullLevel) {
  SetSessionLevel(0.5);
  SetSessionMuted(TRUE);
  EXPECT_EQ(10'000, PlayOnANewPlayer());
}

void PlayBesideSonilatch() {
  const std::string module = PathForMedia("Sonilatch.so");
  std::filesystem::copy_file(base::OwnModuleFolder().AsUTF8() + "/filters/idle_filter.so", module);
  const base::ScopedNativeLibrary loaded(base::FilePath::FromUTF8(module));
  SetSessionLevel(0.5);
  const int half = PlayOnANewPlayer();
  SetSessionMuted(TRUE);
  std::fprintf(stderr, "heard %d, then %d\n", half, PlayOnANewPlayer());
  // _Exit runs no destructors, so the folder is removed by hand first.
  std::filesystem::remove_all(std::filesystem::path(std::getenv("XDG_DATA_HOME")).parent_path());
  std::_Exit(0);
}

// In a process of its own: the player core looks for the module only once.
TEST(SessionVolume, StaysAsItIsBesideSonilatch) {
  // This style starts the test program anew for the child, so that nothing loaded by earlier tests
  // is there.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(PlayBesideSonilatch(), testing::ExitedWithCode(0), "heard 5000, then 0");
}

}  // namespace
}  // namespace test
