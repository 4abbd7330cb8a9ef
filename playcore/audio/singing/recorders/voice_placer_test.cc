/*
 * Plays stretches of voice and song against each other and adds up what VoicePlacer corrects. Sing
 * moves the song and the end of the take block by block, and applies each correction to the take
 * before the next block, so that later errors are measured on the corrected take.
 */
#include "playcore/audio/singing/recorders/voice_placer.h"

#include <gtest/gtest.h>

#include <vector>

namespace playcore {
namespace {

constexpr int64_t kMillisecond = kUnitsPerSecond / 1000;
constexpr int kBlock = 10;

// So much voice is read, block by block, while the song goes on by so much. All are milliseconds.
struct Stretch {
  int voice;
  int song;
  int jump = 0;  // of song and take, before it
};

// What is done to a take.
struct Corrections {
  int silence;
  int left_out;

  friend bool operator==(const Corrections&, const Corrections&) = default;
  friend void PrintTo(const Corrections& corrections, std::ostream* out) {
    *out << corrections.silence << " ms of silence, " << corrections.left_out << " ms left out";
  }
};

Corrections Sing(const std::vector<Stretch>& stretches) {
  VoicePlacer placer;
  SongTime song{.place = 100'000 * kMillisecond, .runs = true, .run = 1};
  int64_t end = song.place;
  Corrections all{};
  for (const Stretch& stretch : stretches) {
    // A new run makes the placer settle again, so it may correct at once. Song and take jump by
    // the same distance, which adds no error of its own.
    if (stretch.jump != 0) ++song.run;
    end += stretch.jump * kMillisecond;
    song.place += stretch.jump * kMillisecond;
    const int blocks = stretch.voice / kBlock;
    // Without voice the song moves alone; the loop below divides by the count of blocks.
    if (blocks == 0) song.place += stretch.song * kMillisecond;
    for (int i = 0; i < blocks; ++i) {
      song.place += stretch.song * kMillisecond / blocks;
      end += kBlock * kMillisecond;
      const int64_t correction = placer.Correct(end, kBlock * kMillisecond, song, false);
      end += correction;
      (correction > 0 ? all.silence : all.left_out) += std::abs(correction) / kMillisecond;
    }
  }
  return all;
}

TEST(VoicePlacer, CorrectsOnlyWhatStaysWrong) {
  // In the case of 900 ms standing still, the voice ends up 900 ms ahead. Once that has stayed the
  // same for 200 ms of song, blocks of 10 ms are dropped whole until the error is within 20 ms: 88
  // blocks, or 880 ms.
  const struct {
    const char* what;
    std::vector<Stretch> stretches;
    Corrections corrections;
  } cases[] = {
      {"in step", {{5000, 5000}}, {0, 0}},
      {"read late, but whole", {{1000, 1000}, {0, 450}, {500, 50}, {3000, 3000}}, {0, 0}},
      {"read late again before all was read",
       {{1000, 1000}, {0, 300}, {50, 10}, {0, 300}, {560, 0}, {3000, 3000}},
       {0, 0}},
      {"lost", {{1000, 1000}, {0, 450}, {250, 250}}, {450, 0}},
      {"read late, and half of it lost", {{1000, 1000}, {0, 950}, {500, 50}, {250, 250}}, {500, 0}},
      {"the song's clock is late", {{1000, 1000}, {900, 0}, {0, 900}, {3000, 3000}}, {0, 0}},
      {"the song has stood still, and 20 ms don't matter",
       {{1000, 1000}, {900, 0}, {1200, 1200}},
       {0, 880}},
      {"the same before a seek back", {{1000, 1000}, {500, 0}, {3000, 3000, -90'000}}, {0, 480}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Sing(c.stretches), c.corrections);
  }
}

}  // namespace
}  // namespace playcore
