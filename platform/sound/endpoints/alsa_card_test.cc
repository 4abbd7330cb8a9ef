/*
 * Checks card outputs, mono and stereo devices and the packing of one-bit audio without any sound
 * hardware. Functions of ALSA's control interface are defined here and take the place of the
 * library's, so the list of cards is whatever a test puts into the global vector. The PCM devices
 * are real ALSA plug-ins from a configuration that the fixture writes; they end in a null device,
 * and some copy what they are given to a file. Tests play, close the output and then compare that
 * file.
 */
#include "platform/sound/endpoints/alsa_card.h"

#include <alsa/asoundlib.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <cstring>

#include "platform/sound/alsa/alsa_device.h"
#include "platform/sound/capture/microphone.h"
#include "platform/sound/endpoints/dsd_word_output.h"
#include "platform/sound/endpoints/endpoint.h"
#include "platform/sound/testing/memory_device.h"
#include "tests/support/media.h"

namespace {

// The ids of the machine's cards. All are of one kind: device 0 is an output, device 1 an
// input. As in the kernel, a card's number is its place.
std::vector<std::string> cards;
int open_card = 0;

}  // namespace

extern "C" {
int snd_card_next(int* card) {
  // Follows ALSA's protocol: with two cards, -1 leads to 0, then 1, then -1 again. With no cards
  // the first call already ends the walk.
  if (++*card == static_cast<int>(cards.size())) *card = -1;
  return 0;
}
int snd_ctl_open(snd_ctl_t**, const char* name, int) {
  // sizeof counts the terminating zero, so 3 characters are skipped, which is "hw:" as a whole:
  // "hw:1" gives 1. The control handle is left as it was, since none of these functions look at
  // it.
  open_card = std::atoi(name + sizeof("hw"));
  return 0;
}
int snd_ctl_close(snd_ctl_t*) { return 0; }
int snd_ctl_card_info(snd_ctl_t*, snd_ctl_card_info_t*) { return 0; }
const char* snd_ctl_card_info_get_id(const snd_ctl_card_info_t*) {
  return cards[open_card].c_str();
}
const char* snd_ctl_card_info_get_name(const snd_ctl_card_info_t*) { return "Card"; }
int snd_ctl_pcm_next_device(snd_ctl_t*, int* device) {
  if (++*device == 2) *device = -1;
  return 0;
}
int snd_ctl_pcm_info(snd_ctl_t*, snd_pcm_info_t* info) {
  const bool output = snd_pcm_info_get_stream(info) == SND_PCM_STREAM_PLAYBACK;
  // Succeeds when the direction fits the device: playback on 0 or capture on 1. Playback on 1
  // fails with ENOENT, which is how the listing recognises an input.
  return output == (snd_pcm_info_get_device(info) == 0) ? 0 : -ENOENT;
}
const char* snd_pcm_info_get_name(const snd_pcm_info_t*) { return "Analog"; }
}

namespace sound {
namespace {

using testing::ElementsAre;

constexpr PcmFormat kDsd64{2'822'400, 2, 1, false};

// Writes the ALSA configuration that the tests play through and points the environment to it. ALSA
// reads that file in place of its usual one, so the plug device is defined in it as well. The path
// of the recorded file is a member with an initialiser, which makes it ready before the
// constructor's body puts it into the configuration.
class AlsaCardTest : public testing::Test {
 protected:
  AlsaCardTest() {
    std::string devices = "pcm.to_file { type file file \"" + heard + "\" ";
    devices +=
        "format raw slave.pcm nothing }\n"
        "pcm.nothing { type null }\n"
        "pcm.integers { type linear slave { pcm nothing format S16_LE } }\n"
        "pcm.words { type plug slave { pcm to_file format DSD_U32_BE rate 88200 } }\n"
        "pcm.converting { type plug slave { pcm nothing format S16_LE rate 48000 channels 2 } }\n"
        "pcm.stereo_to_file { type file file \"" +
        heard +
        "\" format raw slave.pcm { type null chmap [ \"FL,FR\" ] } }\n"
        "pcm.stereo_card { type multi slaves.a { pcm stereo_to_file channels 2 }\n"
        "  bindings { 0 { slave a channel 0 } 1 { slave a channel 1 } } }\n"
        "pcm.mono_to_file { type file file \"" +
        heard +
        "\" format raw slave.pcm { type null chmap [ \"MONO\" ] } }\n"
        "pcm.mono_card { type multi slaves.a { pcm mono_to_file channels 1 }\n"
        "  bindings { 0 { slave a channel 0 } } }\n"
        "pcm.plug { @args [ SLAVE ] @args.SLAVE { type string } type plug slave.pcm $SLAVE }\n";
    setenv("ZENMO_SOUND", "alsa:stereo_card", 1);
    setenv("ALSA_CONFIG_PATH", test::WriteFile("cards.conf", devices).c_str(), 1);
  }

  static bool Takes(const char* id, const PcmFormat& format) {
    return NewAlsaCard({id, L""})->Accepts(format, true, false);
  }

  const std::string heard = test::PathForMedia("card.raw");
  HRESULT result = S_OK;
};

// An endpoint stays with its card's id and not with the card's number. B keeps its name with "(2)"
// after it has become card 0, A returns to the first place although it is now card 1, and the
// newcomer C goes to the end as "(3)".
TEST_F(AlsaCardTest, AnUnpluggedCardKeepsItsPlace) {
  const auto list = [] {
    std::vector<std::wstring> names;
    for (Endpoint* one : GetEndpoints()) names.push_back(one->is_present() ? one->name() : L"gone");
    return names;
  };
  cards = {"A", "B"};
  EXPECT_EQ("hw:CARD=B,DEV=0", ListAlsaCardOutputs().back().id);
  EXPECT_THAT(list(), ElementsAre(L"ALSA", L"Card, Analog", L"Card, Analog (2)"));
  cards = {"B"};
  EXPECT_THAT(list(), ElementsAre(L"ALSA", L"gone", L"Card, Analog (2)"));
  cards = {"C", "A"};
  EXPECT_THAT(list(), ElementsAre(L"ALSA", L"Card, Analog", L"gone", L"Card, Analog (3)"));
}

TEST_F(AlsaCardTest, ANamedCardPlaysWhatItCantTakeAsItIs) {
  // The bare card has exactly two channels and refuses mono. The same card as the default device
  // takes it, as the cases below show.
  EXPECT_EQ(nullptr, NewAlsaCard({"stereo_card", L""})->Open({48000, 1, 16, false}, &result));
  const struct {
    PcmFormat format;
    // One frame goes in, and what the stereo card got comes out. In the last case each side gets
    // about 0.293 of the centre's 24142, and the bass adds nothing.
    std::vector<int16_t> frame, heard;
  } cases[] = {
      {{48000, 1, 16, false}, {5}, {5, 5}},
      {{48000, 2, 16, false}, {5, 6}, {5, 6}},
      // Centre and bass.
      {{48000, 6, 16, false}, {0, 0, 24142, 9000, 0, 0}, {7071, 7071}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.format.channels);
    std::unique_ptr<PcmOutput> output = DefaultPcmDevice()->Open(c.format, &result);
    ASSERT_EQ(S_OK, result);
    EXPECT_EQ(S_OK, output->Play(c.frame.data(), 1));
    // Closing the output comes before reading, so that everything played has reached the file.
    output = nullptr;
    const std::string file = test::ReadFile(heard);
    std::vector<int16_t> samples(file.size() / 2);
    std::memcpy(samples.data(), file.data(), file.size());
    EXPECT_EQ(c.heard, samples);
  }
}

TEST_F(AlsaCardTest, ANamedMicrophoneMayBeMono) {
  setenv("ZENMO_MICROPHONE", "alsa:mono_card", 1);
  const auto microphones = MicrophoneList().GetPresent();
  ASSERT_FALSE(microphones.empty());
  int error = 0;
  EXPECT_TRUE(microphones[0]->Open(&error)) << error;
}

// The expected 300 is the mean of all six samples: (600 + 1200) / 6. Nothing is dropped, though
// the card has one speaker.
TEST_F(AlsaCardTest, ASingleSpeakerPlaysAllChannels) {
  std::unique_ptr<PcmOutput> output =
      NewAlsaDevice("mono_card", L"")->Open({48000, 6, 16, false}, &result);
  ASSERT_EQ(S_OK, result);
  const int16_t frame[] = {600, 0, 1200, 0, 0, 0};
  output->Play(frame, 1);
  output = nullptr;
  int16_t sample = 0;
  std::memcpy(&sample, test::ReadFile(heard).data(), sizeof(sample));
  EXPECT_EQ(300, sample);
}

// The linear plug-in takes integer samples of other widths by itself, so 24 bits pass while
// floating point and one-bit audio fail. The plug device could convert anything, but it is opened
// with conversions off and takes just the format of its slave. A device that isn't configured
// answers like a card that is gone.
TEST_F(AlsaCardTest, AsksTheCardAndConvertsNothing) {
  EXPECT_TRUE(Takes("integers", {44100, 2, 24, false}));
  EXPECT_FALSE(Takes("integers", {44100, 2, 32, true}));
  EXPECT_FALSE(Takes("integers", kDsd64));
  EXPECT_EQ(nullptr, NewAlsaCard({"integers", L""})->Open({44100, 2, 32, true}, &result));
  EXPECT_TRUE(FAILED(result));

  EXPECT_TRUE(Takes("converting", {48000, 2, 16, false}));
  EXPECT_FALSE(Takes("converting", {44100, 2, 16, false}));
  EXPECT_FALSE(Takes("converting", {48000, 1, 16, false}));
  EXPECT_FALSE(Takes("converting", {48000, 2, 32, false}));
  EXPECT_EQ(2, NewAlsaCard({"converting", L""})->channels());

  EXPECT_FALSE(Takes("none", {48000, 2, 16, false}));
  EXPECT_EQ(0, NewAlsaCard({"none", L""})->channels());
}

// Each letter is one 8-bit sample or one byte of one-bit audio, so the file shows directly which
// channel ended up where.
TEST_F(AlsaCardTest, PutsTheSpeakersInTheCardsOrder) {
  const auto play = [&](const PcmFormat& format, const char* frame) {
    std::unique_ptr<PcmOutput> output = NewAlsaCard({"to_file", L""})->Open(format, &result);
    EXPECT_EQ(S_OK, output->Play(frame, 1));
    output = nullptr;
    return test::ReadFile(heard);
  };
  // Left, right, centre, bass, back left, back right, side left, side right.
  EXPECT_EQ("LRlrCB", play({48000, 6, 8, false}, "LRCBlr"));
  // The back pair moves in front of centre and bass, while the side pair stays last.
  EXPECT_EQ("LRlrCB12", play({48000, 8, 8, false}, "LRCBlr12"));
  EXPECT_EQ("LRlrC", play({2'822'400, 5, 1, false}, "LRClr"));
  // Songs on a card that takes only more channels: the last one is silence.
  EXPECT_EQ("LRlrC\x80", play({48000, 6, 8, false, 0x80000037}, "LRClr-"));
  // The mask's low bits name left and right only, so the third channel has no speaker and its "-"
  // must not be heard. The byte in its place has four ones and four zeros, a level of nothing.
  EXPECT_EQ("LR\x69", play({2'822'400, 3, 1, false, 0x80000003}, "LR-"));
}

// A frame is one byte for each channel, so the six letters are 3 frames, and the gap of 2 frames
// adds four bytes of silence.
TEST_F(AlsaCardTest, PlaysOneBitAudioAndItsSilence) {
  std::unique_ptr<PcmOutput> output = NewAlsaCard({"to_file", L""})->Open(kDsd64, &result);
  ASSERT_EQ(S_OK, result);
  EXPECT_EQ(S_OK, output->Play("aAbBcC", 3));
  EXPECT_EQ(S_OK, output->PlayGap(2, PcmOutput::Gap::kPause));
  output = nullptr;
  EXPECT_EQ("aAbBcC\xAA\xAA\xAA\xAA", test::ReadFile(heard));
}

// The device takes only 32-bit words, at a quarter of the byte rate. Four frames make one word per
// channel, so the left bytes a to d come first and then the right ones. The gap of 4 frames is one
// more word for each channel, 8 bytes in all.
TEST_F(AlsaCardTest, PlaysOneBitAudioInWordsWhereItMust) {
  std::unique_ptr<PcmOutput> output = NewAlsaCard({"words", L""})->Open(kDsd64, &result);
  ASSERT_EQ(S_OK, result);
  EXPECT_EQ(S_OK, output->Play("aAbBcCdD", 4));
  EXPECT_EQ(S_OK, output->PlayGap(4, PcmOutput::Gap::kPause));
  output = nullptr;
  EXPECT_EQ("abcdABCD" + std::string(8, '\xAA'), test::ReadFile(heard));
}

TEST(DsdWordOutput, PacksFourBytesOfEachChannelHoweverTheyCome) {
  std::string sound, packed;
  for (int i = 0; i < 1500; ++i) {
    // Eight frames of two channels, which make two words for each channel. In all there are 1500 *
    // 8 = 12,000 frames.
    sound += "aAbBcCdDeEfFgGhH";
    packed += "abcdABCDefghEFGH";
  }
  MemoryDevice card;
  HRESULT result;
  DsdWordOutput output(card.Open({88200, 2, 32, false}, &result), 2);
  size_t at = 0;
  // The pieces add up to those 12,000 frames, but most of them end inside a word: after 1, 3 and 7
  // frames there is a rest to carry over. The long ones cover many words in a single call.
  for (const int frames : {1, 2, 4, 4099, 7894}) {
    EXPECT_EQ(S_OK, output.Play(&sound[at], frames));
    at += 2 * frames;
  }
  output.Play("xX", 1);
  output.PlayGap(100, PcmOutput::Gap::kLate);
  // The single frame leaves a word of each channel unfinished, and the gap completes both with
  // three bytes of silence. Nothing further of the gap shows up among what was played.
  EXPECT_EQ(packed + "x\xAA\xAA\xAAX\xAA\xAA\xAA", card.played());
}

}  // namespace
}  // namespace sound
