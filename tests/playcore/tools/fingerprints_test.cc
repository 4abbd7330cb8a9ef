// Both kinds of fingerprints of the built player core. The numbers are those of stored
// fingerprints: they must never change.
#include "playcore/include/fingerprints.h"

#include <gtest/gtest.h>

#include <bit>
#include <functional>
#include <numeric>
#include <set>
#include <span>

#include "common/little_endian.h"
#include "tests/playcore/tools/tool_sounds.h"

namespace {

using namespace test;

class Landmarks : public testing::Test {
 protected:
  using Record = std::pair<int, uint32_t>;  // time and hash

  ~Landmarks() override { PLAYCORE(DestroyAFprinter)(handle_); }

  // room goes in as the bytes of space and comes back as the bytes used. A record is a 4-byte hash
  // and then a 2-byte time; here the time comes first, so that the pairs sort by it.
  std::vector<Record> Compute(std::span<const int16_t> samples, int room = 100'000) {
    std::vector<uint8_t> out(room);
    PLAYCORE(ComputeAFprints)(handle_, samples.data(), samples.size(), out.data(), &room);
    EXPECT_EQ(room % 6, 0);
    std::vector<Record> records;
    for (int at = 0; at < room; at += 6) {
      records.emplace_back(zenmo::ReadLittleEndian<uint16_t>(&out[at + 4]),
                           zenmo::ReadLittleEndian<uint32_t>(&out[at]));
    }
    return records;
  }

  AFprinter* const handle_ = PLAYCORE(CreateAFprinter)();
  const std::vector<int16_t> noise_ = Noise(80'000);
  const std::vector<Record> first_three_ = {{0, 362370}, {0, 363862}, {0, 364487}};
};

TEST_F(Landmarks, AreTheKnownOnesHoweverTheNoiseIsCut) {
  const std::vector<Record> whole = Compute(noise_);
  ASSERT_EQ(whole.size(), 2049u);
  EXPECT_EQ(std::vector(whole.begin(), whole.begin() + 3), first_three_);
  EXPECT_EQ(whole.back().first, 123);

  for (size_t chunk : {500, 4000}) {
    PLAYCORE(InitAFprinter)(handle_);
    std::set<Record> records;
    // Chunks may give a record again or out of order, so the set sorts them and drops repeats.
    // Both sizes divide 80,000, so subspan doesn't reach past the end.
    for (size_t at = 0; at < noise_.size(); at += chunk) {
      for (const Record& record : Compute(std::span(noise_).subspan(at, chunk))) {
        records.insert(record);
      }
    }
    EXPECT_EQ(std::vector(records.begin(), records.end()), whole) << chunk;
  }
}

TEST_F(Landmarks, DropShortChunksAndWhatHasNoRoom) {
  // 400 samples are too few for a record, and must leave no trace: the next call, without an init
  // between them, begins like a fresh one. Its 20 bytes hold three records of 6.
  EXPECT_TRUE(Compute(std::span(noise_).last(400), 60).empty());
  EXPECT_EQ(Compute(noise_, 20), first_three_);
}

TEST_F(Landmarks, AreNotFoundInSilence) {
  EXPECT_TRUE(Compute(std::vector<int16_t>(80'000)).empty());
}

class BandEnergies : public testing::Test {
 protected:
  using Hashes = std::vector<uint32_t>;

  ~BandEnergies() override { PLAYCORE(DestroyPhpAFprinter)(handle_); }

  // The samples can't be const, since several channels are mixed down in place. A null out asks
  // for the room; otherwise count goes in as the room and comes back as the number of hashes.
  bool Call(std::span<int16_t> pcm, int channels, int rate, uint32_t* out, uint32_t* count) {
    return PLAYCORE(CalPhpAFprints)(handle_, pcm.data(), pcm.size(), channels, rate, out, count);
  }

  // With the room that the size query asks for.
  Hashes GoOn(std::span<int16_t> pcm, int channels, int rate) {
    // Continues the sound of the last call, unlike Of(), which starts anew. The query may ask for
    // more room than is needed, so the result is cut to the final count.
    uint32_t count = 0;
    EXPECT_TRUE(Call(pcm, channels, rate, nullptr, &count));
    Hashes hashes(count);
    EXPECT_TRUE(Call(pcm, channels, rate, hashes.data(), &count));
    hashes.resize(count);
    return hashes;
  }

  Hashes Of(std::vector<int16_t> pcm, int channels, int rate) {
    PLAYCORE(InitPhpAFprinter)(handle_);
    return GoOn(pcm, channels, rate);
  }

  PhpAFprinter* const handle_ = PLAYCORE(CreatePhpAFprinter)();
};

TEST_F(BandEnergies, AreTheKnownOnesHoweverTheNoiseIsCut) {
  std::vector<int16_t> noise = Noise(55'120);
  // The handle is fresh, so no init is needed yet. The second piece must carry on in the middle of
  // the sound as if there were no cut.
  Hashes pieces = GoOn(std::span(noise).first(20'001), 1, 5512);
  for (uint32_t hash : GoOn(std::span(noise).subspan(20'001), 1, 5512)) pieces.push_back(hash);

  const Hashes whole = Of(noise, 1, 5512);
  ASSERT_EQ(whole.size(), 830u);
  EXPECT_EQ(Hashes(whole.begin(), whole.begin() + 3), (Hashes{0xCC3000C2, 0xCC3040C2, 0x66D0C330}));
  // A change of any single hash changes this value.
  EXPECT_EQ(std::reduce(whole.begin(), whole.end(), 0u, std::bit_xor()), 0x63EB779Du);
  EXPECT_EQ(pieces, whole);
}

TEST_F(BandEnergies, SurviveLossyCodingAndTellSoundsApart) {
  const auto hashes_of = [&](const std::string& path) {
    return Of(SamplesOf(DecodeByFfmpeg(path, "s16le")), 2, kRate);
  };
  const std::string pink = "-f lavfi -i anoisesrc=c=pink:d=10:r=44100:a=0.5:seed=";
  const std::string wave = MakeMedia("pink.wav", pink + "1 -ac 2");
  const Hashes original = hashes_of(wave);
  ASSERT_EQ(original.size(), 830u);
  const auto bit_errors = [&](const std::string& path) {
    const Hashes other = hashes_of(path);
    int bits = 0;
    // 830 hashes of 32 bits are 26,560 bits. Coding may change fewer than 2656 of them, while
    // unrelated noise differs in about half. at() throws if the other file gives fewer hashes.
    for (int i = 0; i < 830; ++i) bits += std::popcount(original[i] ^ other.at(i));
    return bits / (830 * 32.0);
  };
  EXPECT_LT(bit_errors(MakeMedia("pink.mp3", "-i " + wave + " -b:a 128k")), 0.1);
  EXPECT_NEAR(bit_errors(MakeMedia("other.wav", pink + "2 -ac 2")), 0.5, 0.05);
}

TEST_F(BandEnergies, TakeAnyRateAndMixDownInPlace) {
  for (int rate : {5513, 8000, 384'000}) {
    EXPECT_EQ(Of(std::vector<int16_t>(3 * rate), 1, rate), Hashes(227, 0)) << rate;
  }
  const std::vector<int16_t> noise = Noise(3 * 3 * 5512);
  std::vector<int16_t> pcm = noise;
  GoOn(pcm, 3, 5512);
  for (int i = 0; i < 3 * 5512; ++i) {
    // The sum is an int and can't overflow, and the division cuts toward zero: -20 / 3 gives -6.
    // The size query in GoOn() must leave pcm alone, or it would be mixed twice.
    ASSERT_EQ(pcm[i], (noise[3 * i] + noise[3 * i + 1] + noise[3 * i + 2]) / 3) << i;
  }
}

TEST_F(BandEnergies, CheckInputAndRoom) {
  // Ten seconds at 8000 Hz ask for 1033, though 1032 are enough. 23,999 samples are one short of
  // three seconds, 80,001 can't be shared by two channels, and 4 * 2^30 is 0 in 32 bits.
  const struct {
    size_t count;
    int channels, rate;
    uint32_t room;
    uint32_t asked;  // by the size query; 0 when it fails
    bool works;
  } cases[] = {
      {80'000, 1, 8000, 1032, 1033, true}, {80'000, 1, 8000, 1031, 1033, false},
      {25'600, 1, 8000, 447, 447, true},   {23'999, 1, 8000, 2000, 0, false},
      {80'001, 2, 8000, 2000, 0, false},   {80'000, 0, 8000, 2000, 0, false},
      {80'000, 1, 5511, 2000, 0, false},   {80'000, 4, 1 << 30, 2000, 0, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    std::vector<int16_t> pcm = Noise(c.count);
    uint32_t count = 0;
    EXPECT_EQ(Call(pcm, c.channels, c.rate, nullptr, &count), c.asked > 0);
    EXPECT_EQ(count, c.asked);
    EXPECT_EQ(pcm, Noise(c.count));
    Hashes out(count = c.room);
    EXPECT_EQ(Call(pcm, c.channels, c.rate, out.data(), &count), c.works);
    // A success leaves at least one place free; a failure doesn't report less than the room.
    EXPECT_EQ(count < c.room, c.works);
  }
}

}  // namespace
