/*
 * Exercises MediaType as a value: comparison, growth of the format block, when a wave format is
 * handed out, and matching against a type with open parts. A helper sets the tag, the claimed
 * extension and the real block length independently, so that a test can make them contradict each
 * other.
 */
#include "platform/graph/media_type.h"

#include <gtest/gtest.h>

namespace {

MediaType Wave(WORD tag, WORD extra, size_t block) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = SubtypeOfTag(tag);
  type.format_type = FORMAT_WaveFormatEx;
  // The block starts as a whole WAVEFORMATEX so that both fields can be written, and only then
  // takes its final length, which may cut it short.
  type.format.resize(sizeof(WAVEFORMATEX));
  type.Format<WAVEFORMATEX>()->wFormatTag = tag;
  type.Format<WAVEFORMATEX>()->cbSize = extra;
  type.format.resize(block);
  return type;
}

TEST(MediaType, IsAValueWhoseFormatGrows) {
  MediaType type = Wave(0xFF, 0, sizeof(WAVEFORMATEX));
  const MediaType copy = type;
  EXPECT_EQ(type, copy);
  auto* extended = type.AllocateFormat<WAVEFORMATEXTENSIBLE>();
  EXPECT_EQ(0xFF, extended->Format.wFormatTag);
  EXPECT_EQ(0u, extended->dwChannelMask);
  EXPECT_FALSE(type == copy);
  // With the format put back the two are equal again, although sample_size differs: equality
  // leaves that field out.
  type.format = copy.format;
  type.sample_size = 99;
  EXPECT_EQ(type, copy);
  type.subtype = MEDIASUBTYPE_PCM;
  EXPECT_FALSE(type == copy);
}

TEST(MediaType, GivesAWaveFormatOnlyWhenItIsWhole) {
  // An extension counts on top of the 18 bytes of WAVEFORMATEX: 18 + 5 needs 23, so 22 is one
  // short.
  const struct {
    const char* what;
    MediaType type;
    bool whole;
  } cases[] = {
      {"no extension", Wave(0xFF, 0, 18), true},
      {"with its extension", Wave(0xFF, 5, 23), true},
      {"extension cut short", Wave(0xFF, 5, 22), false},
      {"plain PCM has none, whatever it says", Wave(WAVE_FORMAT_PCM, 22, 18), true},
      {"block cut short", Wave(WAVE_FORMAT_PCM, 0, 17), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.whole, c.type.WaveFormat() != nullptr);
  }
  MediaType video = Wave(WAVE_FORMAT_PCM, 0, 18);
  video.format_type = FORMAT_VideoInfo;
  EXPECT_EQ(nullptr, video.WaveFormat());
}

TEST(MediaType, MatchesWhatLeavesPartsOpen) {
  const MediaType type = Wave(WAVE_FORMAT_PCM, 0, 18);
  // A default type has all its parts open.
  MediaType wanted;
  EXPECT_TRUE(type.Matches(wanted));
  wanted.major_type = MEDIATYPE_Audio;
  EXPECT_TRUE(type.Matches(wanted));
  wanted.subtype = MEDIASUBTYPE_IEEE_FLOAT;
  EXPECT_FALSE(type.Matches(wanted));
}

}  // namespace
