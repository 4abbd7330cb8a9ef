#include "playcore/audio/audio_signal_processing_filter.h"

#include <cstring>
#include <numeric>

#include "playcore/audio/testing/filter_test.h"
#include "playcore/include/encoder_wrapper.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

class AudioSignalProcessingFilterTest : public FilterTest {
 protected:
  AudioSignalProcessingFilterTest() : AudioSignalProcessingFilterTest(new ASPManager) {}
  explicit AudioSignalProcessingFilterTest(scoped_refptr<ASPManager> manager)
      : FilterTest(zenmo::Make<AudioSignalProcessingFilter>(manager)), manager_(manager) {}

  const scoped_refptr<ASPManager> manager_;
};

TEST_F(AudioSignalProcessingFilterTest, CutsBlocksIntoGaplessPieces) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 2, 44100, 16)), S_OK);
  Run();
  source_->pin()->DeliverNewSegment(50'000'000, 100'000'000, 1);
  std::vector<int16_t> block(2 * 5000);
  std::iota(block.begin(), block.end(), 1);
  // What the decoder's stamps say doesn't matter after the segment's begin.
  ASSERT_EQ(Send(block, 700), S_OK);
  ASSERT_EQ(Send(block, 800), S_OK);

  std::vector<BYTE> data;
  int64_t frames = 0;
  for (const Piece& piece : pieces()) {
    EXPECT_EQ(piece.start, frames * kUnitsPerSecond / 44100);
    frames += piece.data.size() / 4;
    EXPECT_EQ(piece.end, frames * kUnitsPerSecond / 44100);
    EXPECT_LE(piece.data.size(), 2940 / 2 * 4u);
    data.insert(data.end(), piece.data.begin(), piece.data.end());
  }
  EXPECT_EQ(pieces().size(), 8);
  ASSERT_EQ(data.size(), 2 * 20000u);
  EXPECT_EQ(std::memcmp(data.data(), block.data(), 20000), 0);
  EXPECT_EQ(std::memcmp(data.data() + 20000, block.data(), 20000), 0);
}

TEST_F(AudioSignalProcessingFilterTest, CountsFromTheFirstSampleAndFromEachJump) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  const std::vector<int16_t> block(100);  // 10 ms
  Send(block, 5'000'000);
  Send(block, 0);
  Send(block, 9'000'000, true);
  Send(block, 0);
  ASSERT_EQ(pieces().size(), 4);
  const REFERENCE_TIME starts[] = {5'000'000, 5'100'000, 9'000'000, 9'100'000};
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(pieces()[i].start, starts[i]);
    EXPECT_EQ(pieces()[i].discontinuity, i == 2);
  }
}

// As after a stop or a seek that has come before anything was heard.
TEST_F(AudioSignalProcessingFilterTest, CountsFromTheFirstJumpOfEachSegment) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  const std::vector<int16_t> block(100);
  for (int i = 0; i < 2; ++i) {
    source_->pin()->DeliverNewSegment(50'000'000, 100'000'000, 1);
    Send(block, -5'000'000, true);  // lies before the segment
  }
  Send(block, 0);
  EXPECT_TRUE(pieces().empty());
}

// Holds 100 frames back, as effects do that work in blocks of their own.
struct Waiter : zenmo::Implements<IExternalDSPSet> {
  bool Flush() override {
    waiting.clear();
    return true;
  }
  bool Process(void* input, int input_size, void* output, int* output_size, int, int, int,
               int) override {
    const auto* samples = static_cast<int16_t*>(input);
    waiting.insert(waiting.end(), samples, samples + input_size / 2);
    const int ready = std::min<int>(input_size / 2, std::max<int>(waiting.size() - 100, 0));
    std::copy_n(waiting.begin(), ready, static_cast<int16_t*>(output));
    waiting.erase(waiting.begin(), waiting.begin() + ready);
    *output_size = 2 * ready;
    return true;
  }
  std::vector<int16_t> waiting;
};

TEST_F(AudioSignalProcessingFilterTest, LosesNoSoundWithEffects) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  source_->pin()->DeliverNewSegment(0, 100'000'000, 1);
  const std::string path = test::PathForMedia("recording.wav");
  manager_->StartRecording(base::FilePath::FromUTF8(path).value(), 0, nullptr, kWaveFile, 1);
  const auto waiter = zenmo::Make<Waiter>();
  std::vector<int16_t> sent;
  for (IExternalDSPSet* effects : std::initializer_list<IExternalDSPSet*>{
           waiter.get(), waiter.get(), nullptr, nullptr, waiter.get(), waiter.get()}) {
    manager_->SetExternalDSP(effects);
    sent.resize(sent.size() + 250);
    std::iota(sent.end() - 250, sent.end(), sent.size());
    ASSERT_EQ(Send(std::vector(sent.end() - 250, sent.end()), 0), S_OK);
  }
  source_->pin()->DeliverEndOfStream();  // brings out what still waits
  std::vector<int16_t> heard;
  for (const Piece& piece : pieces()) {
    EXPECT_EQ(piece.start, static_cast<int64_t>(heard.size()) * 1000);
    const auto* samples = reinterpret_cast<const int16_t*>(piece.data.data());
    heard.insert(heard.end(), samples, samples + piece.data.size() / 2);
  }
  EXPECT_EQ(heard, sent);
  manager_->StopRecording(1);
  const std::string pcm(reinterpret_cast<const char*>(sent.data()), 2 * sent.size());
  EXPECT_TRUE(test::ReadFile(path).substr(44) == pcm);
}

// Its host chooses other effects with each block.
struct Replaced : Waiter {
  Replaced(ASPManager* manager, int* blocks) : manager(manager), blocks(blocks) {}
  bool Process(void* input, int input_size, void* output, int* output_size, int rate, int channels,
               int bits, int is_float) override {
    if (++*blocks < 1000) manager->SetExternalDSP(zenmo::Make<Replaced>(manager, blocks).get());
    return Waiter::Process(input, input_size, output, output_size, rate, channels, bits, is_float);
  }
  ASPManager* const manager;
  int* const blocks;
};

TEST_F(AudioSignalProcessingFilterTest, PlaysOnWhileTheEffectsKeepChanging) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  source_->pin()->DeliverNewSegment(0, 100'000'000, 1);
  int blocks = 0;
  manager_->SetExternalDSP(zenmo::Make<Replaced>(manager_.get(), &blocks).get());
  std::vector<int16_t> sent(1000);
  std::iota(sent.begin(), sent.end(), 1);
  Send(sent, 0);
  source_->pin()->DeliverEndOfStream();
  EXPECT_LT(blocks, 20);
  std::vector<int16_t> heard;
  for (const Piece& piece : pieces()) {
    const auto* samples = reinterpret_cast<const int16_t*>(piece.data.data());
    heard.insert(heard.end(), samples, samples + piece.data.size() / 2);
  }
  EXPECT_EQ(heard, sent);
}

// As a singer's recording does.
struct Tap : BranchCallback {
  int Receive(const void*, int frames, int, int, int, int64_t offset) override {
    offsets.push_back(offset);
    return frames;
  }
  void SetMusicVolume(int) override {}
  void Flush() override {}
  void NewStream(int64_t) override {}
  std::vector<int64_t> offsets;
};

TEST_F(AudioSignalProcessingFilterTest, TellsATapWhenItsSoundIsHeardBehindEffects) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  source_->pin()->DeliverNewSegment(0, 100'000'000, 1);
  const auto tap = std::make_shared<Tap>();
  manager_->SetRecordSink(tap);
  manager_->SetExternalDSP(zenmo::Make<Waiter>().get());
  for (int i = 0; i < 3; ++i) Send(std::vector<int16_t>(250), 0);
  manager_->SetExternalDSP(nullptr);  // what has waited doesn't come again
  Send(std::vector<int16_t>(250), 0);
  EXPECT_EQ(tap->offsets, (std::vector<int64_t>{0, 250'000, 500'000, 750'000}));
}

TEST_F(AudioSignalProcessingFilterTest, WhatWaitsAtAJumpCountsBeforeIt) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  source_->pin()->DeliverNewSegment(0, 100'000'000, 1);
  manager_->SetExternalDSP(zenmo::Make<Waiter>().get());
  const std::vector<int16_t> block(250);
  Send(block, 0);
  const size_t heard = pieces().size();
  Send(block, 9'000'000, true);
  EXPECT_EQ(pieces()[heard].start, 8'900'000);  // 100 frames of the first block
}

TEST_F(AudioSignalProcessingFilterTest, DropsWhatLiesBeforeTheBeginning) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  const std::vector<int16_t> block(100);
  for (int i = 0; i < 3; ++i) Send(block, -200'000);
  ASSERT_EQ(pieces().size(), 1);
  EXPECT_EQ(pieces()[0].start, 0);
}

// What comes out of them lies further back than what goes in.
TEST_F(AudioSignalProcessingFilterTest, DropsNoMoreWithEffects) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 10000, 16)), S_OK);
  Run();
  source_->pin()->DeliverNewSegment(0, 100'000'000, 1);
  manager_->SetExternalDSP(zenmo::Make<Waiter>().get());
  std::vector<int16_t> sent;
  for (int frames : {100, 100, 40, 60}) {  // the beginning is in the second
    const bool is_first = sent.empty();
    std::vector<int16_t> block(frames);
    std::iota(block.begin(), block.end(), sent.size());
    sent.insert(sent.end(), block.begin(), block.end());
    Send(block, -150'000, is_first);
  }
  source_->pin()->DeliverEndOfStream();
  std::vector<int16_t> heard;
  for (const Piece& piece : pieces()) {
    EXPECT_EQ(piece.start, -50'000 + static_cast<int64_t>(heard.size()) * 1000);
    const auto* samples = reinterpret_cast<const int16_t*>(piece.data.data());
    heard.insert(heard.end(), samples, samples + piece.data.size() / 2);
  }
  EXPECT_EQ(heard, std::vector(sent.begin() + 100, sent.end()));
}

TEST_F(AudioSignalProcessingFilterTest, NarrowsWideFloats) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_IEEE_FLOAT, 2, 48000, 64)), S_OK);
  EXPECT_EQ(sink_format().wBitsPerSample, 32);
  EXPECT_EQ(sink_format().nBlockAlign, 8);
  EXPECT_EQ(sink_format().nAvgBytesPerSec, 48000u * 8);
  Run();
  source_->pin()->DeliverNewSegment(0, 0, 1);
  Send(std::vector<double>{0.5, -0.25, 1.0, 0.0}, 0);
  ASSERT_EQ(pieces().size(), 1);
  const float expected[] = {0.5f, -0.25f, 1.0f, 0.0f};
  ASSERT_EQ(pieces()[0].data.size(), sizeof(expected));
  EXPECT_EQ(std::memcmp(pieces()[0].data.data(), expected, sizeof(expected)), 0);
}

TEST_F(AudioSignalProcessingFilterTest, NamesTheSpeakersOfManyChannels) {
  MediaType type = WaveType(WAVE_FORMAT_EXTENSIBLE, 6, 48000, 24);
  type.subtype = MEDIASUBTYPE_PCM;
  auto* format = type.AllocateFormat<WAVEFORMATEXTENSIBLE>();
  format->Format.cbSize = 22;
  format->SubFormat = KSDATAFORMAT_SUBTYPE_PCM;
  ASSERT_EQ(Connect(type), S_OK);
  EXPECT_EQ(sink_->pin()->current_type().Format<WAVEFORMATEXTENSIBLE>()->dwChannelMask, 0x3F);
}

TEST_F(AudioSignalProcessingFilterTest, RefusesWhatHasNoSamples) {
  MediaType compressed = WaveType(0x55, 2, 44100, 0);
  MediaType empty = WaveType(WAVE_FORMAT_PCM, 0, 44100, 16);
  MediaType short_block = WaveType(WAVE_FORMAT_PCM, 2, 44100, 16);
  short_block.format.resize(10);
  for (const MediaType& type : {compressed, empty, short_block}) {
    EXPECT_TRUE(FAILED(Connect(type)));
  }
}

}  // namespace
}  // namespace playcore
