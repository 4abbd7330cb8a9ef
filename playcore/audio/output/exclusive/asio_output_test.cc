/*
 * Plays through a TestDriver, whose Switch stands in for the driver's thread: it asks for one
 * buffer and returns the bytes of each created channel. Nothing moves between two calls of Switch,
 * so the tests can count frames exactly. They cover sample types, thresholds, resets, failed
 * starts and the rule that one output at a time has the driver.
 */
#include "playcore/audio/output/exclusive/asio_output.h"

#include <gmock/gmock.h>

#include <bit>
#include <future>

#include "platform/sound/asio/asio_host.h"
#include "platform/sound/asio/testing/test_driver.h"
#include "playcore/audio/output/exclusive/testing/test_endpoint.h"

namespace playcore {
namespace {

using testing::ElementsAre;

constexpr int kDsd64 = 2'822'400;

class ASIOOutputTest : public testing::Test {
 protected:
  HRESULT Open(int rate, int channels, int bits) {
    // Destroys the output of the previous call first, which frees the driver for this one.
    output.emplace().SetDevice(index);
    return output->Open(rate, channels, bits, false);
  }
  HRESULT Write(const std::string& sound) {
    return output->Write(sound.data(), static_cast<int>(sound.size()));
  }

  const std::shared_ptr<sound::TestDriver> driver = std::make_shared<sound::TestDriver>();
  int index = AddAsioDriver(L"Test driver", driver);
  std::optional<ASIOOutput> output;
};

TEST_F(ASIOOutputTest, ConvertsAndAttenuatesEveryPcmType) {
  // 16,384 is half of full scale, and each wider type scales it up: times 256 for 24 bits, times
  // 65,536 for 32, and 0.5 as a float. At -20 dB a tenth is left, so 1638.4 becomes 1638.
  const struct {
    ASIOSampleType little, big;
    int32_t full, attenuated;  // 16,384 at 0 and at -20 dB
  } cases[] = {
      {ASIOSTInt16LSB, ASIOSTInt16MSB, 16'384, 1'638},
      {ASIOSTInt24LSB, ASIOSTInt24MSB, 4'194'304, 419'430},
      {ASIOSTInt32LSB, ASIOSTInt32MSB, 1 << 30, 107'374'182},
      {ASIOSTFloat32LSB, ASIOSTFloat32MSB, std::bit_cast<int32_t>(0.5f),
       std::bit_cast<int32_t>(0.05f)},
  };
  driver->buffer_size = 1;
  driver->outputs = 1;
  for (const auto& c : cases) {
    for (const ASIOSampleType type : {c.little, c.big}) {
      SCOPED_TRACE(type);
      const auto bytes = [&](int32_t value) {
        std::string sample = Samples({value}, AsioSampleSize(type));
        if (type == c.big) std::ranges::reverse(sample);
        return sample;
      };
      driver->type = type;
      ASSERT_EQ(S_OK, Open(44100, 1, 16));
      // 5000 frames are more than the 4410 that start the driver.
      Write(Samples(std::vector(5000, 16'384), 2));
      EXPECT_THAT(driver->Switch(), ElementsAre(bytes(c.full)));
      output->SetVolume(-2000);
      EXPECT_THAT(driver->Switch(), ElementsAre(bytes(c.attenuated)));
    }
  }
}

TEST_F(ASIOOutputTest, PassesOneBitAudioAtAnyVolumeAndFillsUpWithItsSilence) {
  // The sample 0x1601 lies in memory as 0x01 for the left and 0x16 for the right channel. The LSB1
  // type wants the bits of each byte turned round: 0x01 becomes 0x80, and 0x16 becomes 0x68.
  const struct {
    ASIOSampleType type;
    char left, right;
  } cases[] = {{ASIOSTDSDInt8MSB1, 0x01, 0x16},
               {ASIOSTDSDInt8NER8, 0x01, 0x16},
               {ASIOSTDSDInt8LSB1, '\x80', 0x68}};
  driver->buffer_size = 8 * 1000;
  for (const auto& c : cases) {
    driver->type = c.type;
    ASSERT_EQ(S_OK, Open(kDsd64, 2, 1));
    EXPECT_EQ(kASIODSDFormat, driver->io_format);
    EXPECT_EQ(kDsd64 / 8 * 2, output->GetFreeSpace());
    output->SetVolume(-10000);
    // One more than the threshold of 35,280 frames. A buffer of 8000 samples holds 1000 frames, so
    // 35 switches leave 281, and 719 bytes of silence fill up the next.
    Write(Samples(std::vector(35'281, 0x1601), 2));
    for (int i = 0; i < 35; ++i) driver->Switch();
    const std::string silence(719, '\xAA');
    EXPECT_THAT(driver->Switch(), ElementsAre(std::string(281, c.left) + silence,
                                              std::string(281, c.right) + silence));
  }
}

TEST_F(ASIOOutputTest, OpensOnlyWhenStreamAndSampleTypeAgree) {
  EXPECT_EQ(E_FAIL, Open(kDsd64, 2, 1));
  driver->type = ASIOSTDSDInt8MSB1;
  EXPECT_EQ(E_FAIL, Open(44100, 2, 16));
  driver->type = static_cast<ASIOSampleType>(24);  // 16 bits in 32
  EXPECT_EQ(E_FAIL, Open(44100, 2, 16));
}

TEST_F(ASIOOutputTest, RefusesChannelsThatTheCardLacks) {
  EXPECT_EQ(E_FAIL, Open(44100, 3, 16));
  EXPECT_EQ(S_OK, Open(44100, 2, 16));
  driver->outputs = 1;
  EXPECT_EQ(E_FAIL, Open(44100, 2, 16));
}

TEST_F(ASIOOutputTest, StartsAboveItsThreshold) {
  const struct {
    int rate, bits, buffer_size, threshold;
  } cases[] = {{44100, 16, 512, 4410}, {44100, 16, 1024, 5120}, {kDsd64, 1, 65536, 40960}};
  for (const auto& c : cases) {
    driver->type = c.bits == 1 ? ASIOSTDSDInt8MSB1 : ASIOSTInt16LSB;
    driver->buffer_size = c.buffer_size;
    // Both kinds of stream have frames of two bytes: one channel of 16 bits, or two channels with
    // a byte each. The noise is therefore exactly the threshold, which isn't enough, and "ab" is
    // the one frame more.
    ASSERT_EQ(S_OK, Open(c.rate, c.bits == 1 ? 2 : 1, c.bits));
    Write(Noise(2 * c.threshold));
    EXPECT_FALSE(driver->running);
    Write("ab");
    EXPECT_TRUE(driver->running);
  }
}

TEST_F(ASIOOutputTest, FillsTheOutputsThatHaveAChannelAndTwoForAMonoStream) {
  driver->buffer_size = 2;
  const auto first_buffers = [&](int outputs, int channels) {
    driver->outputs = outputs;
    EXPECT_EQ(S_OK, Open(8000, channels, 16));
    // With three channels this makes 1002 frames, still above the 800 that start a stream of 8000
    // Hz.
    Write("aabbccddeeff" + Noise(6000));
    return driver->Switch();
  };
  // Two frames go into each buffer: "aabb" and "ccdd" come out as "aacc" for the left and "bbdd"
  // for the right.
  EXPECT_THAT(first_buffers(4, 2), ElementsAre("aacc", "bbdd"));
  EXPECT_THAT(first_buffers(3, 3), ElementsAre("aadd", "bbee", "ccff"));
  EXPECT_THAT(first_buffers(3, 1), ElementsAre("aabb", "aabb"));
  EXPECT_THAT(first_buffers(1, 1), ElementsAre("aabb"));
}

TEST_F(ASIOOutputTest, AResetKeepsTheFormatAndTheQueuedSound) {
  driver->type = ASIOSTDSDInt8MSB1;
  driver->buffer_size = 16;
  driver->outputs = 1;
  ASSERT_EQ(S_OK, Open(kDsd64, 1, 1));
  Write("abcdef");
  EXPECT_EQ(1, driver->Send(kAsioResetRequest));
  // Carries out the reset. Seven frames are far below the threshold, yet the driver runs again,
  // and the sound goes on with the first byte queued before the reset.
  EXPECT_EQ(S_OK, Write("g"));
  EXPECT_THAT(driver->Switch(), ElementsAre("ab"));
  driver->ChangeRate(48000);
  EXPECT_EQ(S_OK, Write("h"));
  EXPECT_THAT(driver->Switch(), ElementsAre("cd"));
  // One for the open, one for the request and one for the changed rate.
  EXPECT_EQ(3, driver->set_ups);
  EXPECT_EQ(kASIODSDFormat, driver->io_format);

  driver->Send(kAsioResetRequest);
  driver->present = false;
  // The set-up fails and closes the output, so the write after it finds no driver at all.
  EXPECT_EQ(E_FAIL, Write("i"));
  EXPECT_EQ(E_FAIL, Write("j"));
}

TEST_F(ASIOOutputTest, SetsUpAgainOnceWhenTheStartFails) {
  const std::string sound = Noise(10'000);
  driver->failing_starts = 1;
  driver->outputs = 1;
  ASSERT_EQ(S_OK, Open(44100, 1, 16));
  EXPECT_EQ(S_OK, Write(sound));
  EXPECT_THAT(driver->Switch(), ElementsAre(sound.substr(0, 1024)));
  EXPECT_EQ(2, driver->set_ups);

  // Uses up both attempts that StartDevice makes in one call.
  driver->failing_starts = 2;
  ASSERT_EQ(S_OK, Open(44100, 1, 16));
  EXPECT_EQ(E_FAIL, Write(sound));
}

TEST_F(ASIOOutputTest, ADeadDriverFailsAfterASecond) {
  ASSERT_EQ(S_OK, Open(44100, 1, 16));
  const base::TimeTicks start = base::TimeTicks::Now();
  // 50,000 mono frames don't fit into a ring of 44,100. The write has to wait for room, and as
  // nobody calls Switch, the driver never makes any.
  EXPECT_EQ(E_FAIL, Write(Noise(100'000)));
  EXPECT_GE((base::TimeTicks::Now() - start).InSecondsF(), 0.99);
  EXPECT_FALSE(driver->running);
}

TEST_F(ASIOOutputTest, AnswersTheDriversMessages) {
  ASSERT_EQ(S_OK, Open(44100, 2, 16));
  std::string supported, answers;
  for (int selector = 2; selector <= 11; ++selector) {
    supported += std::to_string(driver->Send(kAsioSelectorSupported, selector));
    answers += std::to_string(driver->Send(selector));
  }
  // The first digit belongs to selector 2. Selectors that are known but answered with 0, such as
  // the one for time code, differ between the two strings.
  EXPECT_EQ("1101111010", supported);
  EXPECT_EQ("2101110000", answers);
}

TEST_F(ASIOOutputTest, OfSeveralThatOpenAtOnceOneWins) {
  for (int round = 0; round < 50; ++round) {
    ASIOOutput outputs[3];
    std::vector<std::future<HRESULT>> opens;
    for (ASIOOutput& one : outputs) {
      one.SetDevice(index);
      opens.push_back(std::async(std::launch::async, [&] { return one.Open(8000, 2, 16, false); }));
    }
    // The outputs live until the round ends, so the winner keeps the driver while the others try.
    ASSERT_EQ(1, std::ranges::count_if(opens, [](auto& open) { return open.get() == S_OK; }));
  }
}

TEST_F(ASIOOutputTest, AnEndpointsDriverTakesTheWidestIntegersAndSilencesFurtherChannels) {
  TestEndpoint card;
  card.device->most_channels = 4;
  card.device->TakeOnly({{0, 4, 32, true}, {0, 4, 24, false}, {0, 0, 16, false}});
  index = static_cast<int>(GetAsioDriverNames().size()) - 1;
  ASSERT_EQ(S_OK, Open(44100, 2, 16));
  Write(Samples({10'000, -1}, 2));
  output->Drain();
  // The 32-bit format on offer is float, so 24-bit integers are the widest: 10,000 times 256 is
  // 2,560,000. The 15 bytes are a frame of four channels, the last two silent, and the first
  // sample after it.
  EXPECT_EQ(Samples({2'560'000, -256, 0, 0, 0}, 3), card.memory->played().substr(0, 15));
  // The card is local and would be gone before the fixture's output.
  output.reset();
}

TEST(AsioDrivers, KeepTheirNamesApartAfterTheCut) {
  const auto add = [](const std::wstring& name) {
    const int index = AddAsioDriver(name, nullptr);
    return GetAsioDriverNames()[index];
  };
  EXPECT_EQ("A name of thirty-one characters", add(L"A name of thirty-one characters"));
  EXPECT_EQ("A card with a very long name...", add(L"A card with a very long name, HDMI 0"));
  // Names end at 31 characters. The number needs four of them, so this one is cut earlier than its
  // twin.
  EXPECT_EQ("A card with a very long ... (2)", add(L"A card with a very long name, HDMI 1"));
}

}  // namespace
}  // namespace playcore
