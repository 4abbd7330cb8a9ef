// Songs in which each byte can be found again, and a player to play them on a chosen device.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <tuple>

#include "platform/sound/wav_header.h"
#include "playcore/audio/output/exclusive/testing/test_endpoint.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/include/play_info.h"
#include "playcore/include/player_config.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace test {

// Has no other definition here to keep it in step, so a caller that selects the device has to pass
// this exact text.
inline constexpr wchar_t kSystemDevice[] = L"Default DirectSound Device";
// 44,100 frames of 2 channels at 2 bytes each make 176,400 bytes.
inline constexpr int kSecond = 44100 * 4;  // bytes of a WAVE

// 44,100 Hz, 16 bits, stereo.
inline std::string WriteWave(const std::string& name, const std::string& sound) {
  const auto size = static_cast<uint32_t>(sound.size());
  // RIFF counts what follows its own first 8 bytes, so the 44-byte header adds 36: one second of
  // sound gives 176,436. Both sizes have 32 bits, which bounds the length of the sound.
  const sound::WavHeader header{.riff_size = size + 36,
                                .channels = 2,
                                .sample_rate = 44100,
                                .bytes_per_second = kSecond,
                                .block_align = 4,
                                .bits = 16,
                                .data_size = size};
  return WriteFile(name,
                   std::string(reinterpret_cast<const char*>(&header), sizeof(header)) + sound);
}

// 2,822,400 Hz, stereo.
inline std::string WriteDsdiff(const std::string& name, const std::string& sound) {
  using namespace playcore;
  return WriteFile(name, MakeDsdiff({DsdiffProperties(2, 2'822'400),
                                     DsdiffSound({.bytes = {sound.begin(), sound.end()}})}));
}

// Bits, channels, rate and kind.
using Format = std::tuple<int, int, int, int>;
// Compared with what Host::Open returns, so the order of the values must stay the same in both.
inline constexpr Format kNativeDsd{1, 2, 2'822'400, kDsdSamples};
// One sample stands for 64 bits of each channel: 2,822,400 / 64 = 44,100.
inline constexpr Format kDsdAsPcm{32, 2, 44'100, kFloatSamples};

class Host {
 public:
  // The player gets a plain pointer to the sink, which the host keeps for longer than the player.
  explicit Host(scoped_refptr<ICorePlayer2> (*create)(ICorePlayer2Sink*))
      : player(create(sink.get())) {}

  void Select(const std::wstring& device) {
    EXPECT_TRUE(config->SelectOutputDevice(device.c_str()));
  }

  // The play info is asked for only after the event has come, as opening goes on after OpenStream
  // returns. A failed wait marks the test but still returns a value.
  Format Open(const std::string& path) {
    player->OpenStream(OpenFile(path).get(), nullptr, nullptr);
    EXPECT_TRUE(sink->WaitFor("opened 0"));
    PlayInfo info{};
    player->GetPlayInfo(&info);
    return {info.bits_per_sample, info.channels, info.sample_rate, info.sample_kind};
  }

  // The seconds that it took.
  double PlayToTheEnd() {
    // The clock starts before Play, so the time includes whatever the output needs to get going.
    const base::TimeTicks start = base::TimeTicks::Now();
    player->Play();
    EXPECT_TRUE(sink->WaitFor("ended 0", 30));
    return (base::TimeTicks::Now() - start).InSecondsF();
  }

  // The order of these three matters: each is made from the one before, and they are destroyed in
  // reverse, so the sink is the last to go.
  const scoped_refptr<Sink> sink = zenmo::Make<Sink>();
  const scoped_refptr<ICorePlayer2> player;
  const scoped_refptr<IPlayerConfig2> config = zenmo::Query<IPlayerConfig2>(player);
};

}  // namespace test
