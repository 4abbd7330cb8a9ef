// Ranges of streams, decoded by the built player core on the caller's thread.
#include "playcore/include/sync_extractor.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "tests/playcore/tools/tool_sounds.h"
#include "tests/playcore/watched_stream.h"

namespace {

using namespace test;

// Runs ranges of encoded streams through an ISyncExtractor and compares the PCM that reaches a
// PcmSink with a reference decode. Open hands over the stream and sets the very format that
// GetInfo reports; a format has to be set before Run succeeds. Extract then runs one range, in
// units of 100 ns, into a fresh sink, with -1 and -1 for the whole stream. The EachFormat tests
// repeat this for each row of kFormats, while the others cover one-bit audio, conversion, the
// order of calls and streams that break.
struct PcmSink : zenmo::Implements<ISyncExtractorSink> {
  bool OnData(const void* data, int bytes, int rate, int bits, int channels,
              bool is_float) override {
    EXPECT_EQ(std::this_thread::get_id(), thread);
    format = {rate, bits, channels, is_float};
    pcm.append(static_cast<const char*>(data), bytes);
    // False asks the extractor to stop. With wanted at 1 the first call raises calls to 1, and 1 <
    // 1 is false, so the refusal comes in the call that reaches wanted, not in the one after it.
    return ++calls < wanted;
  }
  const std::thread::id thread = std::this_thread::get_id();
  int wanted = INT32_MAX;
  int calls = 0;
  std::tuple<int, int, int, bool> format;
  std::string pcm;
};

scoped_refptr<ISyncExtractor> Create() {
  scoped_refptr<ISyncExtractor> extractor;
  PLAYCORE(CreateSyncAudioInformationExtractor)(extractor.Receive());
  return extractor;
}

// Set to the stream's own format.
scoped_refptr<ISyncExtractor> Open(ISourceStream* stream, bool is_float = false) {
  auto extractor = Create();
  EXPECT_TRUE(extractor->Open(stream));
  int rate = 0, bits = 0, channels = 0;
  int64_t duration = 0;
  EXPECT_EQ(extractor->GetInfo(&rate, &bits, &channels, &duration), S_OK);
  EXPECT_GT(duration, 0);
  EXPECT_EQ(extractor->SetOutputFormat(rate, bits, channels, is_float), S_OK);
  return extractor;
}

scoped_refptr<ISyncExtractor> Open(const std::string& path, bool is_float = false) {
  // The id is taken when the lambda is made, so it is the opening thread's. A callback on a
  // decoding thread would fail the test.
  const auto stream = zenmo::Make<WatchedStream>(path, [id = std::this_thread::get_id()](int64_t) {
    EXPECT_EQ(std::this_thread::get_id(), id);
  });
  return Open(stream.get(), is_float);
}

std::string Extract(ISyncExtractor* extractor, int64_t start, int64_t stop) {
  const auto sink = zenmo::Make<PcmSink>();
  // An expectation, not an assertion: after a failed run the caller still gets the bytes that had
  // arrived.
  EXPECT_TRUE(extractor->Run(start, stop, sink.get()));
  return sink->pcm;
}

// Every splitter and every decoder.
const struct Format {
  const char* name;
  const char* options;
  bool lossless = false;
} kFormats[] = {
    {"song.wav", "", true},
    {"song.flac", "", true},
    {"alac.m4a", "-c:a alac", true},
    {"flac.mka", "-c:a flac", true},
    {"song.mp3", ""},
    {"song.m4a", ""},
    {"song.ogg", "-c:a libvorbis"},
    {"song.wma", ""},
    {"vorbis.mka", "-c:a libvorbis"},
    {"aac.mka", "-c:a aac"},
    {"mp3.mka", "-c:a mp3"},
    {"video.mp4", "-f lavfi -i color=s=32x32:r=1:d=6 -c:v libx264"},
};

void PrintTo(const Format& format, std::ostream* out) { *out << format.name; }

class EachFormat : public testing::TestWithParam<Format> {
 protected:
  // Six seconds of noise, of which no piece comes twice.
  const std::string path_ = StereoFile(GetParam().name, Noise(2 * 6 * kRate), GetParam().options);
};

// Both runs use one extractor, so the second shows that Run begins anew instead of going on from
// the end. Lossless files are held against ffmpeg's decode, lossy ones against Decode, since two
// lossy decoders needn't agree to the bit.
TEST_P(EachFormat, GivesAllTheSoundAgainAndAgain) {
  const std::string expected =
      GetParam().lossless ? DecodeByFfmpeg(path_, "s16le") : Decode(path_)->pcm;
  const auto extractor = Open(path_);
  for (int run = 0; run < 2; ++run) {
    const std::string pcm = Extract(extractor.get(), -1, -1);
    EXPECT_EQ(pcm.size(), expected.size());
    // Noise that a lossy decoder makes up may differ the second time.
    if (run == 0 || GetParam().lossless) {
      // Comparing inside EXPECT_TRUE keeps about a megabyte of PCM out of the message when it
      // fails: 6 s of 176,400 bytes each.
      EXPECT_TRUE(pcm == expected);
    }
  }
}

// A file as a pipe or an unpacker gives it: in pieces of 1 to 5,000 bytes.
struct Pieces : DescriptorStream {
  explicit Pieces(const std::string& path)
      : DescriptorStream(base::ScopedFD(open(path.c_str(), O_RDONLY))) {}
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    // The remainder is 0 to 4,999, so adding 1 avoids a piece of no bytes, which could pass for
    // the end of the file. The caller's length still caps it.
    return DescriptorStream::Read(buffer, std::min<uint32_t>(length, 1 + random() % 5000), read);
  }
  // A fixed seed gives the same series of pieces in each run, so a failure can be repeated.
  std::minstd_rand random{1};
};

TEST_P(EachFormat, SoundsTheSameOutOfPieces) {
  const auto whole = Open(path_);
  const auto in_pieces = Open(zenmo::Make<Pieces>(path_).get());
  EXPECT_TRUE(Extract(in_pieces.get(), -1, -1) == Extract(whole.get(), -1, -1));
}

TEST_P(EachFormat, CoversARange) {
  // Two channels of 16 bits make 4 bytes for each of the 44,100 sample frames.
  constexpr double kBytesPerSecond = 4 * kRate;
  const auto extractor = Open(path_);
  const std::string all = Extract(extractor.get(), -1, -1);
  const std::string range = Extract(extractor.get(), 2 * kSecond, 4 * kSecond);
  if (GetParam().lossless) {
    // No piece of the noise comes twice, so the place where the range is found tells its true
    // start in the stream.
    const size_t at = all.find(range);
    ASSERT_NE(at, std::string::npos);
    // At most 0.15 s more at each end; Matroska rounds its times to milliseconds.
    EXPECT_NEAR(at / kBytesPerSecond, 1.925, 0.076);
    // The end may lie between 3.999 and 4.151 s, so the range may run over but not fall short by
    // more than a millisecond.
    EXPECT_NEAR((at + range.size()) / kBytesPerSecond, 4.075, 0.076);
  } else {
    // Lossy output can't be searched for byte by byte, so only its length is checked: 1.95 to 2.15
    // s for the 2 s asked for.
    EXPECT_NEAR(range.size() / kBytesPerSecond, 2.05, 0.1);
  }
  // Empty and reversed ranges are refused. The null sink also shows that this happens before any
  // sound is delivered.
  EXPECT_FALSE(extractor->Run(kSecond, kSecond, nullptr));
  EXPECT_FALSE(extractor->Run(2 * kSecond, kSecond, nullptr));
  // However the splitter answers for what lies behind the end.
  const auto sink = zenmo::Make<PcmSink>();
  extractor->Run(INT64_MAX, -1, sink.get());
  EXPECT_LT(sink->pcm.size() / kBytesPerSecond, 1);
  // The extremes act like -1: a start before the beginning and a stop behind the end give the
  // whole stream.
  EXPECT_EQ(Extract(extractor.get(), INT64_MIN, INT64_MAX).size(), all.size());
}

TEST_P(EachFormat, LeavesASinkAloneThatHasRefused) {
  const auto extractor = Open(path_);
  const auto willing = zenmo::Make<PcmSink>();
  ASSERT_TRUE(extractor->Run(-1, -1, willing.get()));
  // The second value refuses only the very last piece. Run must return false even then, though all
  // the sound has been delivered, and the count shows that no call follows a refusal.
  for (int wanted : {1, willing->calls}) {
    const auto sink = zenmo::Make<PcmSink>();
    sink->wanted = wanted;
    EXPECT_FALSE(extractor->Run(-1, -1, sink.get()));
    EXPECT_EQ(sink->calls, wanted);
  }
  EXPECT_EQ(Extract(extractor.get(), -1, -1).size(), willing->pcm.size());
}

INSTANTIATE_TEST_SUITE_P(SyncExtractor, EachFormat, testing::ValuesIn(kFormats));

TEST(SyncExtractor, DecodesOneBitAudio) {
  const std::string path = DsfFile(2);
  const std::string expected = Decode(path)->pcm;
  const auto extractor = Open(path, true);
  EXPECT_TRUE(Extract(extractor.get(), -1, -1) == expected);
  EXPECT_TRUE(Extract(Open(zenmo::Make<Pieces>(path).get(), true).get(), -1, -1) == expected);
  // Half a second out of two is a quarter of the bytes; 0.2 to 0.3 is accepted.
  EXPECT_NEAR(1.0 * Extract(extractor.get(), kSecond / 2, kSecond).size() / expected.size(), 0.25,
              0.05);
}

TEST(SyncExtractor, ConvertsAndLeavesNothingOfOneRangeForTheNext) {
  const auto extractor = Open(ToneFile("tone.flac"));
  ASSERT_EQ(extractor->SetOutputFormat(48000, 32, 1, true), S_OK);
  const auto sink = zenmo::Make<PcmSink>();
  ASSERT_TRUE(extractor->Run(-1, -1, sink.get()));
  EXPECT_EQ(sink->format, std::tuple(48000, 32, 1, true));
  const std::vector<float> samples = SamplesOf<float>(sink->pcm);
  // Ten seconds at 48,000 Hz are 480,000 samples. The bounds are 479,500 and 480,000, so the
  // conversion may lose a few but add none.
  EXPECT_NEAR(samples.size(), 479'750, 250);
  // Both channels carry the same tone, so mixing them to one keeps the amplitude of 16,000, about
  // 0.488 as a float. The first 1,000 samples aren't looked at.
  EXPECT_NEAR(*std::max_element(samples.begin() + 1000, samples.end()), 16000 / 32768.0, 0.001);
  const std::string second = Extract(extractor.get(), -1, kSecond);
  EXPECT_GT(second.size(), 47'500 * sizeof(float));
  // Sound left in the converter by the first run would come out ahead of the second and break this
  // match.
  EXPECT_TRUE(sink->pcm.starts_with(second));
}

TEST(SyncExtractor, RefusesCallsOutOfOrder) {
  const std::string path = ToneFile("tone.wav");
  const auto extractor = Create();
  const auto sink = zenmo::Make<PcmSink>();
  int number = -1;
  int64_t duration = -1;
  // Holds before the first Open, after Close and after a failed Open alike. The outputs must stay
  // untouched, which the check of number at the end relies on.
  const auto expect_nothing_open = [&] {
    EXPECT_EQ(extractor->GetInfo(&number, &number, &number, &duration), E_POINTER);
    EXPECT_EQ(extractor->SetOutputFormat(kRate, 16, 2, false), E_FAIL);
    EXPECT_FALSE(extractor->Run(-1, -1, sink.get()));
  };
  expect_nothing_open();

  ASSERT_TRUE(extractor->Open(OpenFile(path).get()));
  EXPECT_EQ(extractor->GetInfo(&number, &number, nullptr, &duration), E_POINTER);
  // Floating point with 16 bits is no valid format.
  EXPECT_EQ(extractor->SetOutputFormat(kRate, 16, 2, true), E_INVALIDARG);
  EXPECT_FALSE(extractor->Run(-1, -1, sink.get()));  // there is no format
  // The same format would be valid on a newly opened stream, but after the failed calls above it
  // is refused.
  EXPECT_EQ(extractor->SetOutputFormat(kRate, 16, 2, false), E_FAIL);
  extractor->Close();
  expect_nothing_open();

  ASSERT_TRUE(extractor->Open(OpenFile(path).get()));
  // A failed Open also gives up the stream that was open before it.
  EXPECT_FALSE(extractor->Open(OpenFile(WriteFile("text.mp3", "No sound here.")).get()));
  expect_nothing_open();
  EXPECT_FALSE(extractor->Open(nullptr));
  EXPECT_EQ(sink->calls, 0);
  EXPECT_EQ(number, -1);
}

TEST(SyncExtractor, OpensAStreamThatAPlayerHasStopped) {
  const auto stream = OpenFile(ToneFile("tone.wav"));
  Sink sink;
  const auto player = CreatePlayer(&sink);
  // The number 1 is no real pointer; it comes back in the events as "opened 1" and "stopped 1".
  player->OpenStream(stream.get(), reinterpret_cast<void*>(1), nullptr);
  ASSERT_TRUE(sink.WaitFor("opened 1"));
  player->Stop();
  ASSERT_TRUE(sink.WaitFor("stopped 1"));
  EXPECT_TRUE(Create()->Open(stream.get()));
}

TEST(SyncExtractor, FailsWhenTheStreamCannotBeReadToItsEnd) {
  struct Breaking : DescriptorStream {
    using DescriptorStream::DescriptorStream;
    // Reads succeed until the sink has had its first piece, then all fail. So the stream opens
    // normally and breaks in the middle of a run.
    HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
      if (sink->calls == 0) return DescriptorStream::Read(buffer, length, read);
      *read = 0;
      return E_FAIL;
    }
    const scoped_refptr<PcmSink> sink = zenmo::Make<PcmSink>();
  };
  for (const char* name : {"long.wav", "long.flac"}) {
    // Twenty seconds are about 3.5 MB of PCM, which leaves plenty to read after the first piece.
    const std::string path = StereoFile(name, Noise(2 * 20 * kRate));
    const auto stream = zenmo::Make<Breaking>(base::ScopedFD(open(path.c_str(), O_RDONLY)));
    const auto extractor = Create();
    ASSERT_TRUE(extractor->Open(stream.get()));
    extractor->SetOutputFormat(kRate, 16, 2, false);
    // A failed read must not pass for the end of the stream, which would make Run return true with
    // part of the sound missing.
    EXPECT_FALSE(extractor->Run(-1, -1, stream->sink.get())) << name;
    EXPECT_GT(stream->sink->calls, 0) << name;
  }
}

}  // namespace
