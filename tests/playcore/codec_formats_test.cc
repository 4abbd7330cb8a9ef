// The formats that come with the codec library beside the player core.
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "platform/graph/media_time.h"
#include "playcore/formats/testing/wave_files.h"
#include "playcore/include/instant_media_info.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace test;

// The middle of the one-second noise, and so the place the seeks below go to: half of the sound
// must be gone, and the other half must still come.
constexpr int64_t kHalf = kUnitsPerSecond / 2;

// One second of it.
constexpr char kNoise[] = "-f lavfi -i anoisesrc=r=44100:a=0.3:seed=7:d=1 ";

// A row describes a file to make and what the player must say of it. The last fields are
// expectations only and don't influence how the file is made.
struct Format {
  const char* file;
  const char* arguments;  // ffmpeg's, behind the noise
  const char* pcm;        // as ffmpeg names what it decodes to
  int bits;
  // False where only the amount of sound after a seek is compared, not its bytes.
  bool exact_seeks;
  const char* codec;  // as GetInstantMediaInfo names it
  const char* format_name;
};

// The first row also serves the tests of quick seeks and of playlists. They count 4 bytes to a
// frame and 44100 frames to a second, so it has to stay 16-bit stereo at that rate with exact
// seeks. Its picture is a second input, which the two -map options put into the file beside the
// noise.
const Format kFormats[] = {
    {"16.flac",
     "-f lavfi -i color=s=500x500:d=0.04 -map 0 -map 1 -c:v png -disposition:v attached_pic "
     "-sample_fmt s16",
     "s16le", 16, true, "flac", "FLAC"},
    {"24.flac", "-sample_fmt s32", "s24le", 24, true, "flac", "FLAC"},
    {"vorbis.ogg", "-c:a libvorbis", "s16le", 16, true, "vorbis", "VORBIS"},
    {"opus.ogg", "-c:a libopus", "s16le", 16, true, "", "OPUS"},
    {"16.wv", "-sample_fmt s16p", "s16le", 16, true, "", "WAVPACK"},
    {"float.wv", "-sample_fmt fltp", "f32le", 32, true, "", "WAVPACK"},
    {"wma.wma", "", "s16le", 16, false, "wma", "WMA"},
    {"alac.m4a", "-c:a alac -sample_fmt s16p", "s16le", 16, true, "", "ALAC"},
    {"adts.aac", "", "s16le", 16, false, "aac", "AAC"},
    {"24.aiff", "-c:a pcm_s24be", "s24le", 24, true, "aiff", "AIFF"},
    {"aac.mkv", "-c:a aac", "s16le", 16, false, "aac", "AAC"},
    {"ac3.ac3", "", "s16le", 16, false, "ac3", "AC3"},
};

// The channel count goes last because ffmpeg applies an option to the next file named after it. A
// row may bring another input, as the first does, and -ac in front of that would no longer concern
// the output.
std::string Make(const Format& format) {
  return MakeMedia(format.file, kNoise + std::string(format.arguments) + " -ac 2");
}

TEST(CodecFormats, SoundAsFfmpegHasThem) {
  for (const Format& format : kFormats) {
    SCOPED_TRACE(format.file);
    const std::string path = Make(format);
    const std::optional<Sound> sound = Decode(path);
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->info.bits_per_sample, format.bits);
    EXPECT_EQ(sound->info.channels, 2);
    EXPECT_GT(sound->info.bit_rate, 30'000);
    // A tenth of a second of tolerance leaves room for the padding that lossy encoders add to fill
    // their last block.
    EXPECT_NEAR(sound->info.duration, kUnitsPerSecond, kUnitsPerSecond / 10);
    EXPECT_STREQ(sound->info.format_name, format.format_name);
    const std::string expected = DecodeByFfmpeg(path, format.pcm);
    // Compared inside EXPECT_TRUE, so that a failure doesn't print the whole sound.
    EXPECT_TRUE(sound->pcm == expected);

    // From the very sample on, whatever the container's packets are.
    const size_t half = size_t{1} * sound->info.sample_rate * format.bits / 8;
    const std::optional<Sound> rest = Decode(path, kHalf);
    // Half a second of stereo has rate / 2 frames of 2 * bits / 8 bytes, which is rate * bits / 8:
    // 88,200 bytes at 44100 Hz and 16 bits. The tolerance of a fifth, 17,640 bytes there, is a
    // tenth of a second.
    EXPECT_NEAR(rest->pcm.size(), expected.size() - half, half / 5);
    if (format.exact_seeks) {
      EXPECT_TRUE(rest->pcm == expected.substr(half));
    }
  }
}

// The player core's own splitters take these files, and have no decoder for them.
TEST(CodecFormats, IncludeTheSoundOfOtherSplitters) {
  // The noise source has one channel and nothing here asks for two, so these files are mono. GSM
  // also needs its 8000 Hz, the rate that codec is made for.
  const struct {
    const char* file;
    const char* arguments;
  } files[] = {
      {"alaw.wav", "-c:a pcm_alaw"},
      {"mulaw.wav", "-c:a pcm_mulaw"},
      {"ms.wav", "-c:a adpcm_ms"},
      {"ima.wav", "-c:a adpcm_ima_wav"},
      {"gsm.wav", "-c:a libgsm_ms -ar 8000 -ac 1"},
      {"flac.mkv", "-c:a flac -sample_fmt s16 -cues_to_front 1 -default_mode infer"},
  };
  for (const auto& file : files) {
    SCOPED_TRACE(file.file);
    const std::string path = MakeMedia(file.file, kNoise + std::string(file.arguments));
    const std::optional<Sound> sound = Decode(path);
    ASSERT_TRUE(sound);
    EXPECT_TRUE(sound->pcm == DecodeByFfmpeg(path, "s16le"));
  }
}

TEST(CodecFormats, IncludeWaveFilesOfUncommonSampleSizes) {
  // A fixed seed gives the same bytes in each run, since the standard defines the sequence of this
  // generator.
  std::mt19937 random(1);
  // These bytes make whole stereo frames whether a sample takes two bytes or three: 12,000 frames
  // of 4 bytes or 8,000 of 6.
  std::string noise(48'000, 0);
  for (char& byte : noise) byte = static_cast<char>(random());
  // The sample size is part of the file name, so the second file doesn't replace the first before
  // the loop decodes them.
  const auto of_bits = [&](WORD bits) {
    return WriteFile(
        std::to_string(bits) + ".wav",
        Riff(Chunk("fmt ", BytesOf(PcmFormat(2, 44100, bits))) + Chunk("data", noise)));
  };
  // Sizes between whole bytes are widened, 12 bits to 16 and 20 to 24. Doubles stay doubles, while
  // integers of 64 bits are expected as 32.
  const struct {
    std::string path;
    const char* pcm;
  } files[] = {
      {of_bits(12), "s16le"},
      {of_bits(20), "s24le"},
      {MakeMedia("double.wav", kNoise + std::string("-c:a pcm_f64le")), "f64le"},
      {MakeMedia("64.wav", kNoise + std::string("-c:a pcm_s64le")), "s32le"},
  };
  for (const auto& file : files) {
    SCOPED_TRACE(file.path);
    const std::optional<Sound> sound = Decode(file.path);
    ASSERT_TRUE(sound);
    EXPECT_TRUE(sound->pcm == DecodeByFfmpeg(file.path, file.pcm));
  }
}

// No splitter that is asked earlier takes one of them for its own.
TEST(CodecFormats, IncludeTheRareOnes) {
  // With empty arguments ffmpeg picks the codec by the file's extension.
  const struct {
    const char* file;
    const char* arguments;
  } files[] = {
      {"rare.au", ""},
      {"rare.avi", "-c:a mp3"},
      {"rare.caf", ""},
      {"rare.dts", "-strict -2"},
      {"rare.eac3", ""},
      {"rare.flv", "-c:a aac"},
      {"rare.latm", "-c:a aac"},
      {"rare.mlp", "-strict -2 -sample_fmt s16"},
      {"rare.mpg", ""},
      {"rare.rm", "-c:a ac3"},
      {"rare.ts", ""},
      {"rare.tta", "-sample_fmt s16"},
      {"rare.voc", ""},
      {"rare.w64", ""},
      {"rare.webm", ""},
      {"mp3.wav", "-c:a mp3"},
      {"rf64.wav", "-rf64 always"},
  };
  for (const auto& file : files) {
    SCOPED_TRACE(file.file);
    const std::string path = MakeMedia(file.file, kNoise + std::string("-ac 2 ") + file.arguments);
    // A file that doesn't open counts as one without sound, so the comparison fails for it and the
    // loop still gets to the remaining files.
    const std::string pcm = Decode(path).value_or(Sound()).pcm;
    const std::string expected = DecodeByFfmpeg(path, "s16le");
    // The sizes come first because their failure prints two telling numbers, while the comparison
    // of the bytes only says no.
    EXPECT_EQ(pcm.size(), expected.size());
    EXPECT_TRUE(pcm == expected);
  }
}

TEST(CodecFormats, IncludeRecordingsOfManyStations) {
  std::string arguments = kNoise + std::string("-ac 2");
  // Each -map 0 adds another output stream with the same noise, so the file ends up with 150 audio
  // streams.
  for (int i = 0; i < 150; ++i) arguments += " -map 0";
  const std::string path = MakeMedia("stations.ts", arguments);
  EXPECT_TRUE(Decode(path).value_or(Sound()).pcm == DecodeByFfmpeg(path, "s16le"));
}

TEST(CodecFormats, PlayToTheirEndFromWhereASeekGoes) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  // The index goes to the player as the stream's pointer and comes back in the sink's message: the
  // third file reports "ended 2". One player takes all files in turn, so each open also has to
  // replace the stream before it.
  for (intptr_t i = 0; i < std::ssize(kFormats); ++i) {
    SCOPED_TRACE(kFormats[i].file);
    // The sink keeps the positions of all files in one list. This count marks where those of the
    // current file begin.
    const size_t before = sink.positions().size();
    player->OpenStream(OpenFile(Make(kFormats[i])).get(), reinterpret_cast<void*>(i), nullptr);
    player->Seek(kHalf);
    player->Play();
    ASSERT_TRUE(sink.WaitFor("ended " + std::to_string(i)));
    const std::vector<int64_t> positions = sink.positions();
    // Has to stop the test here, because the next lines index the list at this file's first entry.
    ASSERT_GT(positions.size(), before + 3);
    // The first position told must already be that of the seek made before Play, within 50
    // milliseconds, and not the beginning of the file.
    EXPECT_NEAR(positions[before], kHalf, kUnitsPerSecond / 20);
    EXPECT_NEAR(positions.back(), kUnitsPerSecond, kUnitsPerSecond / 5);
  }
}

// Keeps the name for the test to read after the call. The text stays empty if no name is told,
// which is also what the table has for Opus, WavPack and ALAC.
class CodecName : public zenmo::Implements<ICodecNameSink> {
 public:
  void Reserved3(const wchar_t*) override {}
  void OnCodecName(const wchar_t* name) override { text = base::WideToUTF8(name); }
  std::string text;
};

TEST(CodecFormats, AreKnownWithoutPlaying) {
  const auto get_info = PlayCore().Get<decltype(GetInstantMediaInfo)>("GetInstantMediaInfo");
  for (const Format& format : kFormats) {
    SCOPED_TRACE(format.file);
    auto name = zenmo::Make<CodecName>();
    int64_t duration = 0;
    // Zeros, so that a value the function leaves alone fails its check below.
    int bit_rate = 0, tracks = 0, rate = 0, channels = 0, bits = 0;
    ASSERT_TRUE(get_info(OpenFile(Make(format)).get(), &duration, &bit_rate, name.get(), &tracks,
                         &rate, &channels, &bits, nullptr, nullptr));
    EXPECT_EQ(name->text, format.codec);
    EXPECT_NEAR(duration, kUnitsPerSecond, kUnitsPerSecond / 10);
    EXPECT_GT(bit_rate, 30'000);
    EXPECT_EQ(tracks, 1);
    // Not an exact match, because Opus decodes at 48000 Hz whatever the rate of the noise was.
    EXPECT_GE(rate, 44100);
    EXPECT_EQ(channels, 2);
    EXPECT_EQ(bits, format.bits);
  }
}

// Nothing here writes APE files, but silence has no secrets.
std::string SilentApe() {
  const uint32_t frame[8] = {0x80000000, 3};  // its flags follow: no channel sounds
  // Offsets of the two frames from the start of the file. The parts before them have 4 + 4 + 44 +
  // 4 + 12 + 4 + 4 + 8 = 84 bytes, and the first frame has 32, so the second begins at 116. A
  // change to any array moves these.
  const uint32_t places[] = {84, 116};
  const uint16_t head[] = {3990, 0};
  // 52 is the length up to the end of this array, 4 + 4 + 44 bytes. 24 is that of the four parts
  // after it, from level to rate: 4 + 12 + 4 + 4. Then come the 8 bytes of the places and the 64
  // of both frames.
  const uint32_t sizes[] = {52, 24, sizeof(places), 0, 2 * sizeof(frame), 0, 0, 0, 0, 0, 0};
  const uint16_t level[] = {1000, 32};
  // A full frame has 73,728 samples per channel and the last one 14,472, in 2 frames. Together
  // that is 88,200, the two seconds that the test expects.
  const uint32_t blocks[] = {73728, 14472, 2};
  const uint16_t format[] = {16, 2};
  const uint32_t rate = 44100;
  return "MAC " + BytesOf(head) + BytesOf(sizes) + BytesOf(level) + BytesOf(blocks) +
         BytesOf(format) + BytesOf(rate) + BytesOf(places) + BytesOf(frame) + BytesOf(frame);
}

TEST(CodecFormats, IncludeApe) {
  const std::optional<Sound> sound = Decode(WriteFile("silence.ape", SilentApe()));
  ASSERT_TRUE(sound);
  EXPECT_STREQ(sound->info.format_name, "APE");
  EXPECT_EQ(sound->info.duration, 2 * kUnitsPerSecond);
  EXPECT_TRUE(sound->pcm == std::string(2 * 44100 * 4, 0));
}

TEST(CodecFormats, KnowTheDurationOfAQuietBeginning) {
  // The filter puts five seconds of silence before five of noise. ADTS files carry no length, and
  // silence packs into far fewer bytes than noise, so a guess from the first packets would come
  // out much too long.
  const std::string path =
      MakeMedia("quiet.aac", "-f lavfi -i anoisesrc=r=44100:d=5 -af adelay=5000 -ac 2");
  const std::optional<Sound> sound = Decode(path);
  ASSERT_TRUE(sound);
  EXPECT_NEAR(sound->info.duration, 10 * kUnitsPerSecond, kUnitsPerSecond / 10);
  // The average over the whole file: its bits divided by its ten seconds.
  EXPECT_NEAR(sound->info.bit_rate, ReadFile(path).size() * 8 / 10, 1000);
}

TEST(CodecFormats, FollowQuickSeeks) {
  const std::string path = Make(kFormats[0]);
  const std::string song = DecodeByFfmpeg(path, "s16le");
  scoped_refptr<IDecoderEx> decoder;
  PlayCore().Get<decltype(CreateDecoderEx)>("CreateDecoderEx")(decoder.Receive());
  ASSERT_TRUE(decoder->Open(base::UTF8ToWide(path).c_str()));
  std::mt19937 random(9);
  for (int i = 0; i < 200; ++i) {
    // Below 40,000 of the 44,100 frames, so that the longest piece, 2,250 frames, ends before the
    // song does and each read can be asked for in full.
    const int64_t frame = random() % 40000;
    // Rounds up to the first time that lies within the frame. Frame 1 begins at 226.76 units and
    // gives 227; rounding down to 226 would still be in frame 0.
    ASSERT_TRUE(decoder->Seek((frame * kUnitsPerSecond + 44099) / 44100));
    // Every third seek is followed by another without a read between, so what the first one left
    // behind must not show.
    if (i % 3 == 0) continue;
    // From 1 to 9,000 bytes, so many reads end within a frame of 4 bytes and the following seek
    // must drop the remainder.
    std::string piece(1 + random() % 9000, 0);
    ASSERT_EQ(decoder->Read(piece.data(), static_cast<int>(piece.size())), std::ssize(piece));
    ASSERT_EQ(song.compare(frame * 4, piece.size(), piece), 0) << frame;
  }
}

// Where a seek leads into the middle of a page, its first packets tell no time.
TEST(CodecFormats, FindTheirPlaceInLongOggPages) {
  // Quiet noise packs into smaller FLAC packets than loud noise, which changes how many share a
  // page. The page duration, ten seconds, is longer than the sound and so doesn't cut pages short.
  for (const char* level : {"0.3", "0.002"}) {
    SCOPED_TRACE(level);
    const std::string path =
        MakeMedia(std::string("pages") + level + ".oga",
                  "-f lavfi -i anoisesrc=r=44100:seed=7:d=9:a=" + std::string(level) +
                      " -ac 2 -c:a flac -sample_fmt s16 -page_duration 10000000");
    const std::string song = DecodeByFfmpeg(path, "s16le");
    for (int hundredths = 10; hundredths < 900; hundredths += 35) {
      // A hundredth of a second is 441 frames of 4 bytes: the first seek, to 0.1 seconds, must
      // skip exactly 17,640 bytes.
      EXPECT_TRUE(Decode(path, hundredths * kUnitsPerSecond / 100)->pcm ==
                  song.substr(hundredths * 441 * 4))
          << hundredths;
    }
  }
}

// A recorder that can't go back to the header leaves out the length there.
TEST(CodecFormats, IncludeWmaThatTellsNoLength) {
  for (const char* codec : {"wmav1", "wmav2"}) {
    for (const char* rates : {"-b:a 32k -ar 22050 -ac 1", "-b:a 48k -ar 44100 -ac 2",
                              "-b:a 64k -ar 32000 -ac 2", "-b:a 128k -ar 44100 -ac 2"}) {
      SCOPED_TRACE(std::string(codec) + " " + rates);
      const std::string path = PathForMedia("recorded.wma");
      // The pipe to cat is the point: ffmpeg can't seek in it, so it can't return to the header
      // when the length is known.
      const std::string encode = "ffmpeg -nostdin -v error " + std::string(kNoise) + "-c:a " +
                                 codec + " " + rates + " -f asf - | cat >'" + path + "'";
      ASSERT_EQ(system(encode.c_str()), 0);
      EXPECT_TRUE(Decode(path).value_or(Sound()).pcm == DecodeByFfmpeg(path, "s16le"));
    }
  }
}

TEST(CodecFormats, IncludeFlacFromTheMiddleOfAStream) {
  const std::string song = ReadFile(
      MakeMedia("whole.flac", kNoise + std::string("-ac 2 -sample_fmt s16 -frame_size 4096")));
  // These two bytes begin a FLAC frame in a stream of fixed block size. Cutting there leaves whole
  // frames, but no marker and no stream header in front of them.
  const size_t middle = song.find("\xFF\xF8", song.size() / 2);
  ASSERT_NE(middle, song.npos);
  const std::string path = WriteFile("middle.flac", song.substr(middle));
  const std::string expected = DecodeByFfmpeg(path, "s16le");
  // Makes sure ffmpeg found sound at all; otherwise two empty results would pass as equal. 44,100
  // bytes are a quarter of a second.
  EXPECT_GT(expected.size(), 44100u);
  EXPECT_TRUE(Decode(path).value_or(Sound()).pcm == expected);
}

TEST(CodecFormats, PlayAllSongsOfAChainedOggFile) {
  const std::string first =
      MakeMedia("first.ogg", "-f lavfi -i anoisesrc=r=44100:d=3 -ac 2 -c:a libvorbis");
  const std::string second =
      MakeMedia("second.ogg", "-f lavfi -i sine=r=44100:d=2 -ac 2 -c:a libvorbis");
  // Ogg streams may simply follow one another, so joining the bytes of two files makes a valid
  // chained one.
  const std::string path = WriteFile("chain.ogg", ReadFile(first) + ReadFile(second));
  const std::string whole = Decode(path)->pcm;
  EXPECT_NEAR(whole.size(), 5 * 44100 * 4, 4096);
  // The seek goes into the first song, which lasts three seconds, and reading on from there must
  // cross into the second.
  EXPECT_TRUE(Decode(path, 2 * kUnitsPerSecond)->pcm == whole.substr(2 * 44100 * 4));
}

TEST(CodecFormats, OpenNoOtherFile) {
  // A song that exists and plays by itself, so a list that was followed would yield sound and fail
  // the test.
  const std::string song = Make(kFormats[0]);
  for (const char* list :
       {"#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n", "ffconcat version 1.0\nfile "}) {
    EXPECT_FALSE(Decode(WriteFile("list.m3u8", list + song + "\n")));
  }
}

TEST(CodecFormats, ExcerptsEndAtTheirSample) {
  // A block of this one lasts a second.
  const std::string path = MakeMedia("long.tta", kNoise + std::string("-sample_fmt s16 -ac 2"));
  const std::string song = DecodeByFfmpeg(path, "s16le");
  Sink sink;
  auto player = CreatePlayer(&sink);
  Ear ear;
  player->OpenStream(OpenFile(path).get(), nullptr,
                     zenmo::Make<Excerpt>(kUnitsPerSecond / 10, 9 * kUnitsPerSecond / 10).get());
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 0"));
  const std::vector<uint32_t> heard = ear.Heard();
  // From 0.1 to 0.9 seconds are 8 tenths of 4,410 frames, and the ear has one 32-bit word for each
  // 16-bit stereo frame. A whole block would give 44,100.
  ASSERT_EQ(heard.size(), 8u * 4410);
  // The last 100 words heard must be the frames 39,590 to 39,689 of the song, those right before
  // the excerpt's end.
  EXPECT_EQ(memcmp(&heard[heard.size() - 100], &song[(9 * 4410 - 100) * 4], 400), 0);
}

}  // namespace
