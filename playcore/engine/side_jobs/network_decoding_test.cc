// The decoder object on songs that are longer than a cache file.
#include <gtest/gtest.h>

#include "platform/base/encodings.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/decoder.h"
#include "playcore/sources/network/testing/short_limits.h"
#include "tests/support/media.h"
#include "tests/support/nameless_files.h"
#include "tests/support/servers/nginx.h"

namespace playcore {
namespace {

// Also notes the most cache files that there were.
std::string Decode(const std::string& path, int* most_files) {
  scoped_refptr<IDecoderEx> decoder;
  CreateDecoderEx(decoder.Receive());
  EXPECT_TRUE(decoder->Open(base::UTF8ToWide(path).c_str()));
  std::string pcm;
  char block[40'000];
  int count;
  while ((count = decoder->Read(block, sizeof(block))) > 0) {
    pcm.append(block, count);
    *most_files = std::max(*most_files, test::CountNamelessFiles());
  }
  // The loop also ends on a negative count, which is a failure. Zero alone means the end of the
  // song.
  EXPECT_EQ(count, 0);
  return pcm;
}

TEST(NetworkDecoding, GoesThroughThreeCacheFilesWithTwoAtATime) {
  test::Nginx nginx;
  for (const std::string name : {"long.wav", "long.mp3", "long.flac"}) {
    SCOPED_TRACE(name);
    // FFmpeg's MP3 encoder takes planar samples, hence the other format for that name.
    const std::string path =
        test::MakeMedia(name, "-f lavfi -i anoisesrc=r=22050:d=60 -ac 2 -sample_fmt " +
                                  std::string(name == "long.mp3" ? "s16p" : "s16"));
    const std::string song = test::ReadFile(path);
    nginx.Put(name, song);
    // A limit of two fifths cuts a song of 1000 bytes into 400, 400 and 200, which makes three
    // files.
    const test::ShortLimits limits(std::ssize(song) * 2 / 5);
    const int before = test::CountNamelessFiles();
    int most_files = 0;
    // Compared inside EXPECT_TRUE, since EXPECT_EQ would print megabytes of samples on a mismatch.
    EXPECT_TRUE(Decode(nginx.Url("/" + name), &most_files) == Decode(path, &most_files));
    // Shows that cache files were in use at all. Without it the upper bound would also hold for
    // none.
    EXPECT_GT(most_files, before);
    EXPECT_LE(most_files, before + 2);
    EXPECT_EQ(test::CountNamelessFiles(), before);
  }
}

TEST(NetworkDecoding, FailsWhereASeekLeadsBackToADroppedFile) {
  test::Nginx nginx;
  for (const std::string name : {"back.wav", "back.mp3", "back.flac", "back.ogg"}) {
    SCOPED_TRACE(name);
    const std::string path = test::MakeMedia(name, "-f lavfi -i anoisesrc=r=22050:d=60 -ac 2");
    const std::string song = test::ReadFile(path);
    nginx.Put(name, song);
    const test::ShortLimits limits(std::ssize(song) / 4);
    scoped_refptr<IDecoderEx> decoder;
    CreateDecoderEx(decoder.Receive());
    ASSERT_TRUE(decoder->Open(base::UTF8ToWide(nginx.Url("/" + name)).c_str()));
    char block[40'000];
    // For the WAV this takes 100 × 40,000 = 4,000,000 of 60 × 22,050 × 2 × 2 = 5,292,000 bytes.
    // That is past three quarters, so reading has reached the last of the pieces and the first is
    // long dropped.
    for (int i = 0; i < 100; ++i) ASSERT_EQ(decoder->Read(block, sizeof(block)), sizeof(block));
    decoder->Seek(0);
    // The failure must show as -1, because 0 would pass for the end of the song.
    EXPECT_EQ(decoder->Read(block, sizeof(block)), -1);
  }
}

}  // namespace
}  // namespace playcore
