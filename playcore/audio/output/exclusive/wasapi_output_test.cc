/*
 * Plays through the exclusive output into a device in memory and compares the bytes that arrive
 * there. The endpoint's formats or quirks are set before Open, because opening is where the output
 * adapts to them. The cases cover the choice of format with the volume, the completeness of the
 * sound on awkward clients, the point where playing starts, and the refusal of one-bit audio.
 */
#include "playcore/audio/output/exclusive/wasapi_output.h"

#include <gtest/gtest.h>

#include <bit>

#include "playcore/audio/output/exclusive/testing/test_endpoint.h"

namespace playcore {
namespace {

using sound::PcmFormat;

// Of a stream's format the test reads the width and the kind; the rate and the channel go to Open
// directly.
constexpr PcmFormat k8{0, 0, 8}, k16{0, 0, 16}, k24{0, 0, 24}, k32{0, 0, 32};
constexpr PcmFormat kFloat{0, 0, 32, true};
constexpr int32_t kHalf = std::bit_cast<int32_t>(0.5f);

TEST(WASAPIOutput, FallsBackToTheBestSamplesThatTheEndpointTakes) {
  // 10,000 becomes 655,360,000 in 32 bits (times 65,536) and 2,560,000 in 24 bits (times 256). A
  // volume of -602 is -6.02 dB, a factor of 0.500035, which makes 1,280,088 of the latter. In 8
  // bits 228 is 100 above the middle, so half of it is 128 + 50.
  const struct {
    const char* what;
    PcmFormat stream;
    int32_t sample;
    std::vector<PcmFormat> taken;
    LONG volume;
    int heard_bytes;
    int32_t heard;
  } cases[] = {
      {"its own first", k16, 10'000, {k32, k16}, 0, 2, 10'000},
      {"integers before floats", k16, 10'000, {k24, kFloat, k32}, 0, 4, 655'360'000},
      {"floats before 24 bits", k16, 16'384, {k24, kFloat}, 0, 4, kHalf},
      {"only 24 bits", k16, 10'000, {k24}, 0, 3, 2'560'000},
      {"at volume 50", k16, 10'000, {k24}, -602, 3, 1'280'088},
      {"truncated toward zero", k16, -3, {k16}, -600, 2, -1},
      {"8 bits around 128", k8, 228, {k8}, -602, 1, 178},
      {"floats as integers", kFloat, kHalf, {k16, k24, k32}, 0, 4, 1 << 30},
      {"integers as floats", k32, 1 << 30, {k16, k24, kFloat}, 0, 4, kHalf},
      {"24 bits before 16", kFloat, kHalf, {k16, k24}, 0, 3, 1 << 22},
      {"only 16 bits", kFloat, kHalf, {k16}, 0, 2, 16'384},
  };
  TestEndpoint card;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    card.device->TakeOnly(c.taken);
    card.memory->Forget();
    WASAPIOutput output(card.index);
    ASSERT_EQ(S_OK, output.Open(44100, 1, c.stream.bits, c.stream.is_float));
    // Counted in the stream's bytes, whatever the device takes: one second.
    EXPECT_EQ(44100 * c.stream.bits / 8, output.GetFreeSpace());
    output.SetVolume(c.volume);
    EXPECT_EQ(S_OK, output.Write(&c.sample, c.stream.bits / 8));
    output.Drain();
    // With the one frame written, this makes a buffer of 441 frames. Silence in 8 bits is 0x80.
    const std::string rest(440 * c.heard_bytes, c.heard_bytes == 1 ? '\x80' : '\0');
    EXPECT_EQ(Samples({c.heard}, c.heard_bytes) + rest, card.memory->played());
  }
}

TEST(WASAPIOutput, LosesNoFrameOnAnyKindOfClient) {
  const struct {
    const char* what;
    bool refuses_events;
    int alignment;
    int least_frames;
  } cases[] = {{"by timer", true, 1, 0},
               {"aligned", false, 128, 0},
               {"large buffer", false, 1, 9000},
               {"all three", true, 128, 9000}};
  // The odd number of frames doesn't fill the last buffer, so the end has to be padded.
  const std::string sound = Noise(4 * 60'001);  // more than the ring
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestEndpoint card;
    card.endpoint->quirks.refuses_events = c.refuses_events;
    card.endpoint->quirks.alignment = c.alignment;
    card.endpoint->quirks.least_frames = c.least_frames;
    WASAPIOutput output(card.index);
    ASSERT_EQ(S_OK, output.Open(44100, 2, 16, false));
    EXPECT_EQ(S_OK, output.Write(sound.data(), static_cast<int>(sound.size())));
    output.Drain();
    const std::string played = card.memory->played();
    EXPECT_TRUE(played.starts_with(sound));
    // The noise has no zero bytes: an equal count without zeros means that nothing but silence
    // follows the sound.
    EXPECT_EQ(sound.size(), Without(0, played).size());
    if (!c.refuses_events) {
      // By event the device gets whole buffers. Aligned to 128, the usual 441 frames become 512.
      EXPECT_EQ(0u, played.size() / 4 % std::max(c.least_frames, 512));
    }
  }
}

TEST(WASAPIOutput, StartsAtFiveBuffersOrHalfTheRing) {
  // In bytes, at 4 a frame: 5 * 441 * 4 is 8,820. Five buffers of 9000 frames exceed the ring, so
  // half of its 176,400 bytes counts.
  for (const auto& [buffer, threshold] : {std::pair(441, 8'820), {9000, 88'200}}) {
    TestEndpoint card;
    card.endpoint->quirks.least_frames = buffer;
    WASAPIOutput output(card.index);
    ASSERT_EQ(S_OK, output.Open(44100, 2, 16, false));
    output.Write(Noise(threshold).data(), threshold - 4);
    // Time enough for a start one frame too early to show in the free space.
    std::this_thread::sleep_for(std::chrono::milliseconds(60));
    EXPECT_EQ(4 * 44100 - threshold + 4, output.GetFreeSpace());
    output.Write("last", 4);
    while (card.memory->played().empty()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

TEST(WASAPIOutput, RefusesOneBitAudioAlsoWhereTheCardTakesIt) {
  TestEndpoint card;
  EXPECT_TRUE(FAILED(WASAPIOutput(card.index).Open(352'800, 2, 1, false)));
}

}  // namespace
}  // namespace playcore
