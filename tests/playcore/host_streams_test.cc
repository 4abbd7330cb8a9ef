// Songs out of a host's streams that are less obliging than a file.
#include <fcntl.h>
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>

#include "host/descriptor_stream.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;
using testing::Contains;

// With noise at a steady rate, a place in the file stands roughly for a time: half the bytes of 60
// seconds end near second 30.
std::string MakeSong(const std::string& name, int seconds) {
  return MakeMedia(name, "-f lavfi -i anoisesrc=r=44100:a=0.3:d=" + std::to_string(seconds) +
                             " -ac 2 -b:a 192k");
}

base::ScopedFD Open(const std::string& path) {
  return base::ScopedFD(open(path.c_str(), O_RDONLY));
}

// Can't be read from a place on.
struct Breaking : DescriptorStream {
  using DescriptorStream::DescriptorStream;
  // A read that would cross the limit is shortened first and only the next one fails. With the
  // limit at 40,000 and the position at 39,000, a read of 4,096 gets 1,000 bytes and the following
  // one E_FAIL.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    int64_t position = 0;
    GetPosition(&position);
    const int64_t left = fails_from - position;
    if (left <= 0) return E_FAIL;
    return DescriptorStream::Read(buffer, std::min<int64_t>(length, left), read);
  }
  // Atomic because a test lowers it while the player may be reading on another thread. The initial
  // value lets everything through.
  std::atomic<int64_t> fails_from{INT64_MAX};
};

class HostStreams : public testing::TestWithParam<const char*> {
 protected:
  // Play follows at once, without waiting for the stream to be opened.
  void Play(const scoped_refptr<ISourceStream>& stream) {
    player_->OpenStream(stream.get(), nullptr, nullptr);
    player_->Play();
  }

  // The player holds a plain pointer to the sink, so the sink is declared first and destroyed
  // last.
  Sink sink_;
  const scoped_refptr<ICorePlayer2> player_ = CreatePlayer(&sink_);
};

TEST_P(HostStreams, PlayWithoutASize) {
  struct WithoutSize : DescriptorStream {
    using DescriptorStream::DescriptorStream;
    // Only the size is withheld; reading and seeking work as for a file.
    HRESULT GetSize(int64_t*) override { return E_NOTIMPL; }
  };
  Play(zenmo::Make<WithoutSize>(Open(MakeSong(std::string("short.") + GetParam(), 1))));
  EXPECT_TRUE(sink_.WaitFor("ended 0"));
  EXPECT_THAT(sink_.EventNames(), Contains("playing 0").Times(2));  // the sound has moved
}

TEST_P(HostStreams, TellOfAReadErrorInMidSong) {
  const std::string song = MakeSong(std::string("long.") + GetParam(), 60);
  const auto stream = zenmo::Make<Breaking>(Open(song));
  player_->OpenStream(stream.get(), nullptr, nullptr);
  ASSERT_TRUE(sink_.WaitFor("opened 0"));
  // The limit is set after the song has opened, so opening can't run into it. Half of the bytes is
  // about second 30.
  stream->fails_from = std::ssize(ReadFile(song)) / 2;
  // Starting at second 28 leaves about two seconds to play before the error, instead of thirty.
  player_->Seek(28 * kUnitsPerSecond);
  player_->Play();
  EXPECT_TRUE(sink_.WaitFor("error 0"));
  EXPECT_TRUE(sink_.WaitFor("ended 0"));
  // The player has to play what it could still read: the last position must lie between seconds 28
  // and 32.
  EXPECT_NEAR(sink_.positions().back(), 30 * kUnitsPerSecond, 2 * kUnitsPerSecond);
}

TEST_P(HostStreams, EndWithoutAnErrorAfterASeekBehindTheEnd) {
  Play(OpenFile(MakeSong(std::string("long.") + GetParam(), 60)));
  ASSERT_TRUE(sink_.WaitFor("playing 0"));
  // The song has 60 seconds, so there is nothing at 100. That counts as the end, not as a failed
  // read.
  player_->Seek(100 * kUnitsPerSecond);
  ASSERT_TRUE(sink_.WaitFor("ended 0"));
  EXPECT_THAT(sink_.EventNames(), testing::Not(Contains("error 0")));
}

// Formats that are tried before the right one read further.
TEST(HostStream, PlaysUpToAReadErrorNearItsStart) {
  // The faststart flag puts the index in front of the sound, so the file can be opened from its
  // beginning alone.
  const auto stream = zenmo::Make<Breaking>(Open(MakeMedia(
      "faststart.m4a", "-f lavfi -i anoisesrc=r=44100:d=8 -ac 2 -b:a 128k -movflags faststart")));
  // At 128 kbit/s a second takes 16,000 bytes, so less than 2.5 of the 8 seconds can be read.
  stream->fails_from = 40'000;
  Sink sink;
  const auto player = CreatePlayer(&sink);
  player->OpenStream(stream.get(), nullptr, nullptr);
  player->Play();
  EXPECT_TRUE(sink.WaitFor("ended 0"));
  // Other events may come as well, and their order isn't checked.
  EXPECT_THAT(sink.EventNames(), testing::IsSupersetOf({"opened 0", "error 0"}));
}

// The host may still be fetching the song. MP3, Ogg and some others are read as a whole.
TEST(HostStream, OpensWithoutTheEndOfTheSong) {
  struct Noting : DescriptorStream {
    using DescriptorStream::DescriptorStream;
    HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
      const HRESULT result = DescriptorStream::Read(buffer, length, read);
      int64_t position = 0;
      GetPosition(&position);
      // Only reads that give bytes count. A seek to the end, for instance to learn the size,
      // doesn't move the mark.
      if (*read > 0) furthest = std::max(furthest.load(), position);
      return result;
    }
    std::atomic<int64_t> furthest{0};
  };
  const std::string noise = "-f lavfi -i anoisesrc=r=44100:a=0.3:d=60 -ac 2 ";
  // Two channels of 2,822,400 bits make 705,600 bytes a second, so the sound has 42,336,000 bytes.
  const playcore::DsdSound dsd{2, 2822400, std::vector<uint8_t>(60 * 705'600, 0xAA)};
  // Padded to 128 bytes, the length of an ID3v1 tag. DSF keeps its metadata behind the sound,
  // which tempts a reader to go there before it reports the song as opened.
  const std::string tag = "TAG" + std::string(125, ' ');
  const std::string paths[] = {
      MakeMedia("early.wav", noise),
      MakeMedia("early.flac", noise),
      MakeMedia("early.aiff", noise),
      MakeMedia("early.au", noise),
      MakeMedia("early.wma", noise),
      MakeMedia("early.flv", noise),
      MakeMedia("early.mka", noise),
      MakeMedia("early.webm", noise),
      MakeMedia("early.m4a", noise + "-movflags faststart"),
      WriteFile("early.dsf", playcore::MakeDsf(dsd, {.tag = tag})),
  };
  for (const std::string& path : paths) {
    SCOPED_TRACE(path);
    const auto stream = zenmo::Make<Noting>(Open(path));
    Sink sink;
    const auto player = CreatePlayer(&sink);
    player->OpenStream(stream.get(), nullptr, nullptr);
    ASSERT_TRUE(sink.WaitFor("opened 0"));
    // Some reading ahead is allowed, but not the last quarter: the WAVE file has about 10.6 MB, so
    // reads must stay below about 7.9 MB.
    EXPECT_LT(stream->furthest, std::ssize(ReadFile(path)) * 3 / 4);
  }
}

// Each value serves as the file's extension and as the end of the test's name.
INSTANTIATE_TEST_SUITE_P(Formats, HostStreams,
                         testing::Values("wav", "mp3", "flac", "ogg", "m4a", "wma", "mka"),
                         [](const auto& info) { return info.param; });

}  // namespace
