#include "dsp/include/pcm_buffer_plugin.h"

#include <algorithm>
#include <numeric>
#include <thread>

#include "tests/dsp/effect_host.h"

namespace {

// A tap behind the player, which hears stereo blocks of 32-bit samples: the
// left channel is the block's number / 256, the right one its negative.
class PCMBuffer : public testing::Test {
 protected:
  PCMBuffer() {
    manager_.AddPlugin(tap_.get(), 0);
    tap_->Enable(true);
  }

  void Hear(int block, int frames = 1024, int rate = 2048) {
    std::vector<int32_t> samples(2 * frames);
    for (int i = 0; i < 2 * frames; ++i) samples[i] = (i % 2 == 0 ? 1 : -1) * (block << 23);
    const std::vector<int32_t> before = samples;
    ASSERT_EQ(Play(manager_.InitDspManager(), std::move(samples), 2, rate), before);
  }

  // The number of the block that the host finds at an index.
  float BlockAt(int index) const {
    int channels = 0, frames = 0;
    const float* samples = tap_->GetBuffer(index, &channels, &frames);
    EXPECT_EQ(channels, 2);
    return samples[0] * 256;
  }

  DSPManager manager_;
  const scoped_refptr<PCMBufferPlugin> tap_{new PCMBufferPlugin};
};

TEST_F(PCMBuffer, KeepsTheLastBlocks) {
  for (int block = 1; block <= 5; ++block) Hear(block);
  EXPECT_EQ(tap_->GetBufferAmount(), 3);
  EXPECT_EQ(tap_->GetBufferedSize(), 3);
  EXPECT_EQ(BlockAt(0), 3);
  EXPECT_EQ(BlockAt(2), 5);
  EXPECT_EQ(BlockAt(4), 4);
  EXPECT_EQ(tap_->GetBufferedSamples(), 3072);
  EXPECT_EQ(tap_->GetBufferTime(), 1.5f);
  EXPECT_EQ(tap_->GetAmountPerSecond(), 2);
  EXPECT_EQ(tap_->GetReceivedSamples(), 5120);
  EXPECT_EQ(tap_->GetPassedTimeAfterFlush(), 2.5f);

  tap_->ResetReceivedSamples();
  tap_->EnableMaxMinValues(false);
  Hear(6);
  EXPECT_EQ(tap_->GetPassedTimeAfterFlush(), 0.5f);
  EXPECT_EQ(BlockAt(0), 4);
  EXPECT_EQ(BlockAt(2), 6);
}

TEST_F(PCMBuffer, IsAPluginWithoutSettingsOrWindow) {
  DSPPlugin& plugin = *tap_;
  EXPECT_TRUE(plugin.Load());
  EXPECT_STREQ(plugin.GetName(), L"PCM Buffer");
  EXPECT_STREQ(plugin.GetDllPath(), L"");
  EXPECT_EQ(tap_->GetTimeScale(), 1);

  SIZE size{};
  EXPECT_FALSE(plugin.Config(nullptr));
  EXPECT_FALSE(plugin.GetSize(&size));
  plugin.Idle();
  EXPECT_TRUE(plugin.DestroyConfigWindow());

  int number = 0;
  std::vector<std::wstring> names;
  EXPECT_FALSE(plugin.GetPersistenceData(nullptr, &number));
  EXPECT_FALSE(plugin.SetPersistenceData(&number, sizeof(number)));
  EXPECT_FALSE(plugin.AddProgram(L"mine", {}));
  EXPECT_FALSE(plugin.GetAllPrograms(&names));
  EXPECT_FALSE(plugin.GetProgram(&number));
  EXPECT_FALSE(plugin.SetProgram(0));
}

TEST_F(PCMBuffer, ReadsEachChannelFromAnywhere) {
  for (int block = 1; block <= 3; ++block) Hear(block);
  const struct {
    const char* what;
    int channel, offset, count, answer;
    float first, last;  // block numbers
  } cases[] = {
      {"all of the left", 0, 0, 3072, 3072, 1, 3},
      {"all of the right", 1, 0, 3072, 3072, -1, -3},
      {"the left again", 0, 0, 3072, 3072, 1, 3},
      {"from the middle of a block", 1, 1500, 1000, 1000, -2, -3},
      {"runs out of blocks", 0, 2048, 2000, 1023, 3, 3},
      {"more than there is", 0, 0, 3073, 0, 0, 0},
      {"behind the end", 0, 5000, 10, 0, 0, 0},
      {"a channel too high", 2, 0, 10, 0, 0, 0},
      {"a channel too low", -1, 0, 10, 0, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<float> samples(4000);
    EXPECT_EQ(tap_->GetSampleDatas(samples.data(), c.channel, c.offset, c.count), c.answer);
    EXPECT_EQ(samples[0] * 256, c.first);
    EXPECT_EQ(samples[std::max(c.answer - 1, 0)] * 256, c.last);
  }
}

TEST_F(PCMBuffer, SizesItselfByTheFirstBlockAfterAFlush) {
  const struct {
    int frames, rate, blocks;
  } cases[] = {{1024, 8000, 8}, {512, 48000, 40}, {4096, 44100, 11}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rate);
    Hear(1, c.frames, c.rate);
    EXPECT_EQ(tap_->GetBufferAmount(), c.blocks);
    EXPECT_EQ(tap_->GetSampleRate(), c.rate);
    EXPECT_EQ(tap_->GetBufferedSize(), 1);
    EXPECT_FLOAT_EQ(tap_->GetAmountPerSecond(), std::min(c.rate / float(c.frames), 50.0f));
    manager_.InitDspManager()->Flush();
    EXPECT_EQ(tap_->GetBufferedSamples(), 0);
    EXPECT_EQ(tap_->GetReceivedSamples(), 0);
    EXPECT_EQ(tap_->GetAmountPerSecond(), 0);
    EXPECT_EQ(tap_->GetPassedTimeAfterFlush(), 0);
  }
}

TEST_F(PCMBuffer, ChangesItsSizeForTheHost) {
  EXPECT_EQ(tap_->GetBuffer(3, nullptr, nullptr), nullptr);
  for (int block = 1; block <= 4; ++block) Hear(block);
  tap_->ResizeBuffer(2);
  EXPECT_EQ(tap_->GetBufferedSamples(), 2048);
  EXPECT_EQ(BlockAt(0), 3);
  tap_->ResizeBuffer(-1);
  tap_->SetBufferAmount(4);
  for (int block = 5; block <= 7; ++block) Hear(block);
  EXPECT_EQ(tap_->GetBufferedSize(), 4);
  EXPECT_EQ(BlockAt(0), 4);
  EXPECT_EQ(BlockAt(3), 7);

  tap_->EmptyBufferedData();
  EXPECT_EQ(tap_->GetAmountPerSecond(), 0);
  tap_->SetBufferAmount(2);
  for (int block = 8; block <= 10; ++block) Hear(block);
  EXPECT_EQ(tap_->GetBufferedSamples(), 2048);
  EXPECT_EQ(BlockAt(0), 9);
  EXPECT_EQ(BlockAt(1), 10);

  tap_->UnLoad();
  EXPECT_EQ(tap_->GetBuffer(0, nullptr, nullptr), nullptr);
}

TEST_F(PCMBuffer, ArraysStayReadableUntilUnload) {
  Hear(1);
  const float* array = tap_->GetBuffer(0, nullptr, nullptr);
  for (int frames : {2000, 5000, 100}) {
    for (int i = 0; i < 4; ++i) Hear(2, frames);
    tap_->ResizeBuffer(1);
    tap_->ResizeBuffer(5);
  }
  // Freed memory ends the test under the address sanitiser.
  EXPECT_GT(std::accumulate(array, array + 2048, 0.0f, std::plus<>()), -1000);
}

TEST_F(PCMBuffer, TellsTheHostOfFlushes) {
  struct Delegate : PCMBufferPlugin::CallbackDelegate {
    void OnFlush() override {
      ++flushes;
      tap->SetCallbackDelegate(nullptr);
    }
    PCMBufferPlugin* tap;
    int flushes = 0;
  } delegate;
  delegate.tap = tap_.get();
  tap_->SetCallbackDelegate(&delegate);
  for (int block = 1; block <= 3; ++block) {  // switching it is no flush
    tap_->Enable(block != 2);
    Hear(block);
  }
  EXPECT_EQ(tap_->GetBufferedSize(), 2);
  EXPECT_EQ(delegate.flushes, 0);
  manager_.InitDspManager()->Flush();
  manager_.InitDspManager()->Flush();
  EXPECT_EQ(delegate.flushes, 1);
}

TEST_F(PCMBuffer, LosesNoFrameCountToReaders) {
  std::atomic<bool> done = false;
  Hear(1, 100);
  std::thread reader([&] {
    std::vector<float> samples(100);
    while (!done) tap_->GetSampleDatas(samples.data(), 0, 0, 100);
  });
  tap_->SetBufferAmount(5000);
  for (int i = 0; i < 3000; ++i) Hear(1, 100);
  done = true;
  reader.join();
  Hear(1, 100);  // brings the last gap
  EXPECT_EQ(tap_->GetReceivedSamples(), 300200);
  EXPECT_EQ(tap_->GetBufferedSamples(), 300200);
}

}  // namespace
