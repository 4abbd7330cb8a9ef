/*
 * Feeds blocks straight into OnPCM and compares what a recording sink gets. The connection to the
 * source matters only because the collector reads its input format from the pin. The tests cover
 * conversion, the flush, and how a failure lasts until the next SetSink.
 */
#include "playcore/audio/collectors/resample_pcm_collector.h"

#include <gtest/gtest.h>

#include "platform/graph/testing/test_source.h"
#include "playcore/audio/testing/test_tones.h"

namespace playcore {
namespace {

struct Sink : zenmo::Implements<ISyncExtractorSink> {
  bool OnData(const void* pcm, int bytes, int rate, int bits, int channels,
              bool is_float) override {
    // Blocks are joined, so a gap or a repeat at a block's edge would show in the whole.
    data.append(static_cast<const char*>(pcm), bytes);
    format = {rate, bits, channels, is_float};
    return accepts;
  }
  std::string data;
  std::tuple<int, int, int, bool> format;
  bool accepts = true;
};

// The test is the streaming thread; the source only gives the format: 16-bit stereo
// at 44,100 Hz.
class ResamplePCMCollectorTest : public testing::Test {
 protected:
  ResamplePCMCollectorTest() {
    // Without a connection GetInputFormat fails, and with it each OnPCM.
    EXPECT_EQ(source_->GetPin(0)->Connect(collector_->GetPin(0), nullptr), S_OK);
    collector_->SetSink(sink_);
  }
  ~ResamplePCMCollectorTest() override {
    collector_->GetPin(0)->Disconnect();
    source_->GetPin(0)->Disconnect();
  }

  HRESULT Send(const std::vector<int16_t>& block) {
    return collector_->OnPCM(block.data(), block.size() * 2);
  }

  scoped_refptr<TestSource> source_ = zenmo::Make<TestSource>(0);
  scoped_refptr<ResamplePCMCollector> collector_ = zenmo::Make<ResamplePCMCollector>();
  scoped_refptr<Sink> sink_ = zenmo::Make<Sink>();
};

TEST_F(ResamplePCMCollectorTest, ChangesChannelsRateAndWidthWithoutAGap) {
  // Four bytes a sample, one channel, float: the sink must hear of 32 bits.
  collector_->SetOutputFormat({48000, 4, 1, true});
  const std::vector<int16_t> tone = StereoTone(440, 44100, 441'000, 0.5);
  // Steps of 1152 stereo frames; 441,000 isn't a multiple of that, so the last block is shorter.
  for (size_t at = 0; at < tone.size(); at += 2 * 1152) {
    ASSERT_EQ(Send({tone.begin() + at, tone.begin() + std::min(at + 2 * 1152, tone.size())}), S_OK);
  }
  EXPECT_EQ(sink_->format, std::tuple(48000, 32, 1, true));
  std::vector<float> got(sink_->data.size() / 4);
  std::memcpy(got.data(), sink_->data.data(), sink_->data.size());
  // Ten seconds make 480,000 frames at the new rate, less about 50 that the converter still holds.
  EXPECT_NEAR(got.size(), 480'000 - 50, 10);
  for (size_t i = 100; i < got.size(); ++i) {
    // Sample i must lie at i / 48000 seconds, so a delay would fail as well as a wrong level. The
    // first 100 are left out as the converter's start.
    ASSERT_NEAR(got[i], 0.5 * std::sin(2 * std::numbers::pi * 440 * i / 48000), 1e-3) << i;
  }

  // Nothing of it is left behind a flush.
  collector_->OnEndFlush();
  sink_->data.clear();
  // Silence in must give pure silence out; a held rest of the tone would sound at its beginning.
  Send(std::vector<int16_t>(2000));
  EXPECT_EQ(sink_->data, std::string(sink_->data.size(), 0));
}

TEST_F(ResamplePCMCollectorTest, KeepsTheSamplesAtTheSameRate) {
  collector_->SetOutputFormat({44100, 3, 1, false});
  EXPECT_EQ(Send({0x4241, 1, 0x4443, 2}), S_OK);
  // The left channel alone is kept. 0x4241 lies in memory as "AB", and 24 bits put a zero byte
  // below it. The length is given because of the zeros within.
  EXPECT_EQ(sink_->data, std::string("\0AB\0CD", 6));
}

TEST_F(ResamplePCMCollectorTest, FailsForAFormatOutOfReachAndForASinkThatRefuses) {
  const std::vector<int16_t> block(2000);
  const PcmFormat formats[] = {{}, {44100, 5, 2}, {48000, 2, 2, true}, {100, 2, 2}};
  for (const PcmFormat& format : formats) {
    // Clears the failure of the format before; otherwise that one would make this Send fail.
    collector_->SetSink(sink_);
    collector_->SetOutputFormat(format);
    EXPECT_EQ(Send(block), E_FAIL) << format.sample_rate;
  }
  EXPECT_EQ(sink_->data, "");

  collector_->SetOutputFormat({44100, 2, 2});
  collector_->SetSink(sink_);
  sink_->accepts = false;
  EXPECT_EQ(Send(block), E_FAIL);
  sink_->accepts = true;
  EXPECT_EQ(Send(block), E_FAIL);  // it isn't asked again
  // A new range, even one without a sink, lifts the failure.
  collector_->SetSink(nullptr);
  EXPECT_EQ(Send(block), S_OK);
}

}  // namespace
}  // namespace playcore
