/*
 * Checks the filter tables by their frequency response and the stage by the sound it gives back.
 * The fixture supplies the memory that the stage works in, and Play runs whole blocks through it,
 * so that state carries over from one call to the next. The stage tests rely on signals whose dry
 * path is known, such as a silent right channel or a single click, to tell the effect from the
 * input.
 */
#include "dsp/engine/bundle/virtualiser_stage.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/pcm16.h"
#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

// What the filter does to a tone, in dB.
double Level(const VirtualiserFilter& f, double frequency, int rate) {
  // This is z^-1 on the unit circle. The denominator adds a1 and a2 because Filter subtracts them,
  // and 1 << shift stands for the coefficient of y itself.
  auto back = std::polar(1.0, -2 * std::numbers::pi * frequency / rate);
  double one = 1 << f.shift;
  auto level = (double(f.b0) + double(f.b1) * back + double(f.b2) * back * back) /
               (one + double(f.a1) * back + double(f.a2) * back * back);
  return Decibels(std::abs(level));
}

TEST(VirtualiserTables, SoundAlikeAtEveryRate) {
  const struct {
    const char* what;
    const VirtualiserFilter* rows;
    double tolerance;
  } cases[] = {{"middle", kMiddleFilters, 0.15},
               {"side", kSideFilters, 0.5},
               {"echo", kEchoFilters, 0.6},
               {"first tone", kToneFilters[0], 0.6},
               {"second tone", kToneFilters[1], 0.6}};
  for (const auto& c : cases) {
    for (size_t i = 0; i < kBundleRates.size(); ++i) {
      SCOPED_TRACE(testing::Message() << c.what << " at " << kBundleRates[i]);
      for (double frequency : {60, 200, 600, 1500, 2500}) {
        EXPECT_NEAR(Level(c.rows[i], frequency, kBundleRates[i]),
                    Level(c.rows[7], frequency, 44100), c.tolerance)
            << frequency;
      }
    }
  }
}

class VirtualiserStageTest : public testing::Test {
 protected:
  static constexpr int kBlock = 1024;
  static constexpr int k44100 = 7;

  VirtualiserStageTest() {
    // A first stage takes its memory from sizes_ just to count the bytes. The real one is then
    // made over a buffer of that size, which must not be resized afterwards, since the stage keeps
    // pointers into it.
    VirtualiserStage measured(sizes_);
    memory_.resize(sizes_.persistent.size() + sizes_.coefficients.size());
    BundleMemoryTable table;
    table.regions[1].base = memory_.data();
    table.regions[2].base = memory_.data() + sizes_.persistent.size();
    BundleMemory memory(table);
    stage_.emplace(memory);
  }

  // Left and right in turn.
  std::vector<int16_t> Play(std::vector<int16_t> samples) {
    // The length must be a multiple of 2 * kBlock samples, as each call handles a full block.
    std::vector<int16_t> scratch(2 * kBlock);
    for (size_t i = 0; i < samples.size(); i += 2 * kBlock) {
      stage_->Process(&samples[i], kBlock, scratch.data());
    }
    return samples;
  }

  BundleMemory sizes_;
  std::vector<std::byte> memory_;
  std::optional<VirtualiserStage> stage_;
};

TEST_F(VirtualiserStageTest, WithoutEffectTheSoundStays) {
  for (int variant : {0, 1}) {
    SCOPED_TRACE(variant);
    stage_->Configure({.on = true, .variant = variant, .rate_index = k44100, .echo_level = 100});
    std::vector<int16_t> tone(2 * kBlock * 8);
    for (size_t i = 0; i < tone.size(); ++i) {
      tone[i] = static_cast<int16_t>(10000 * std::sin(i / 2 * 0.1));
    }
    auto result = Play(tone);
    // The dry path has a gain of about 32760 / 32768, which takes 2 from a sample of 10000. An
    // error of one in the mixture also grows to 4 or 8 in the shift up.
    for (size_t i = 0; i < tone.size(); ++i) ASSERT_NEAR(result[i], tone[i], 12) << i;
  }
}

TEST_F(VirtualiserStageTest, StaysDryForTwoBlocksThenFadesIn) {
  stage_->Configure({.on = true, .rate_index = k44100, .effect_level = 32767});
  std::vector<int16_t> left_only(2 * kBlock * 10);
  for (size_t i = 0; i < left_only.size(); i += 2) {
    left_only[i] = static_cast<int16_t>(8000 * std::sin(i / 2 * 0.1));
  }
  auto result = Play(left_only);
  // The right input is silent, so whatever is heard there comes from the wet signal. Exactly 0
  // shows that none of it is mixed in yet.
  EXPECT_EQ(Rms(result, 1, 0, 2 * kBlock), 0);
  double halfway = Rms(result, 1, 4 * kBlock, 5 * kBlock);
  double wide = Rms(result, 1, 8 * kBlock, 10 * kBlock);
  EXPECT_GT(halfway, 100);
  EXPECT_GT(wide, 1.3 * halfway);

  stage_->Configure({.on = false, .rate_index = k44100, .effect_level = 32767});
  // Switching off starts a fade, and the stage has to go on running until the wet gain rests at 0.
  EXPECT_TRUE(stage_->active());
  Play(left_only);
  EXPECT_FALSE(stage_->active());
}

TEST_F(VirtualiserStageTest, EchoHasOppositeSignsOnBothSides) {
  VirtualiserStage::Params params{
      .on = true, .rate_index = k44100, .effect_level = 32767, .echo_level = 100};
  stage_->Configure(params);
  // Silence lets the wait and the fade pass, so that the click meets the full effect.
  Play(std::vector<int16_t>(2 * kBlock * 8));
  std::vector<int16_t> click(2 * kBlock);
  click[0] = click[1] = 30000;
  auto result = Play(click);
  // The echo lies 512 frames back at this rate. The click is the same on both sides, so the echo's
  // signs alone set them apart; the tolerance leaves room for what still rings of the direct
  // sound, which has equal signs.
  EXPECT_GT(result[2 * 512], 300);
  EXPECT_NEAR(result[2 * 512], -result[2 * 512 + 1], 100);
}

}  // namespace
}  // namespace dsp
