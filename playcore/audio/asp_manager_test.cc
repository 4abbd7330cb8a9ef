#include "playcore/audio/asp_manager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <memory>
#include <string>
#include <thread>

#include "common/unknown.h"
#include "platform/graph/mem_allocator.h"
#include "playcore/audio/dsp_config.h"

namespace playcore {
namespace {

constexpr int kBufferSize = 4096;

// Writes down what it sees, and doubles every sample.
class Doubler : public zenmo::Implements<IExternalDSPSet> {
 public:
  explicit Doubler(std::string* log) : log_(log) {}

  bool Flush() override {
    *log_ += "dsp flushed\n";
    return true;
  }
  bool Process(void* input, int input_size, void* output, int* output_size, int sample_rate,
               int channels, int bits_per_sample, int float_output) override {
    EXPECT_EQ(input, output);
    *log_ += "dsp got " + std::to_string(input_size) + " bytes of " +
             std::to_string(bits_per_sample) + " bits\n";
    if (bits_per_sample == 16) {
      for (int i = 0; i < input_size / 2; ++i) static_cast<int16_t*>(input)[i] *= 2;
    }
    *output_size = answered_size ? answered_size : input_size;
    return true;
  }

  int answered_size = 0;

 private:
  std::string* const log_;
};

class Tap : public BranchCallback {
 public:
  explicit Tap(std::string* log) : log_(log) {}

  int Receive(const void* pcm, int frames, int bytes_per_sample, int channels, int sample_rate,
              int64_t offset) override {
    *log_ += "tap got " + std::to_string(frames) + " frames at " + std::to_string(offset) + "\n";
    return frames / 2;
  }
  void SetMusicVolume(int percent) override {}
  void Flush() override { *log_ += "tap flushed\n"; }
  void NewStream(int64_t start) override {
    *log_ += "tap: new stream at " + std::to_string(start) + "\n";
  }

 private:
  std::string* const log_;
};

class ASPManagerTest : public testing::Test {
 protected:
  ASPManagerTest() {
    const AllocatorProperties wanted{.count = 1, .size = kBufferSize, .align = 1, .prefix = 0};
    AllocatorProperties actual;
    allocator_->SetProperties(&wanted, &actual);
    allocator_->Commit();
    filter_ = manager_->AddFilter();
    BeginSegment(WAVE_FORMAT_PCM, 16);
  }

  void BeginSegment(int tag, int bits, int64_t start = 0) {
    const WAVEFORMATEX format{.wFormatTag = static_cast<WORD>(tag),
                              .nChannels = 2,
                              .nSamplesPerSec = 44100,
                              .nAvgBytesPerSec = 44100u * 2 * bits / 8,
                              .nBlockAlign = static_cast<WORD>(2 * bits / 8),
                              .wBitsPerSample = static_cast<WORD>(bits),
                              .cbSize = 0};
    manager_->NewSegment(filter_, start, &format, nullptr);
  }

  // What becomes of the samples on their way through the manager.
  template <class T>
  std::vector<T> Process(const std::vector<T>& samples, int filter, int64_t start = 0) {
    scoped_refptr<IMediaSample> sample;
    allocator_->GetBuffer(sample.Receive());
    BYTE* data;
    sample->GetPointer(&data);
    std::memcpy(data, samples.data(), samples.size() * sizeof(T));
    sample->SetActualDataLength(samples.size() * sizeof(T));
    const int64_t end = start + 1;
    sample->SetTime(&start, &end);
    manager_->ProcessSample(filter, sample.get());
    const T* out = reinterpret_cast<const T*>(data);
    return std::vector<T>(out, out + sample->GetActualDataLength() / sizeof(T));
  }
  std::vector<int16_t> Process(const std::vector<int16_t>& samples) {
    return Process(samples, filter_);
  }

  std::string log_;
  scoped_refptr<base_classes_port::MemAllocator> allocator_ =
      zenmo::Make<base_classes_port::MemAllocator>("test", nullptr, nullptr);
  scoped_refptr<ASPManager> manager_ = new ASPManager;
  int filter_;
};

using Samples = std::vector<int16_t>;

TEST_F(ASPManagerTest, LendsItsEffectsAndKeepsTheTapWithTheSong) {
  auto tap = std::make_shared<Tap>(&log_);
  manager_->SetRecordSink(tap);
  manager_->SetExternalDSP(zenmo::Make<Doubler>(&log_).get());
  const Samples in{1, 2, 3, 4};
  EXPECT_EQ(Process(in), (Samples{2, 4}));

  log_.clear();
  const WAVEFORMATEX format{WAVE_FORMAT_PCM, 1, 48000, 96000, 2, 16, 0};
  const int job = manager_->AddBorrowingFilter(), later_job = manager_->AddBorrowingFilter();
  for (int filter : {job, later_job}) manager_->NewSegment(filter, 0, &format, nullptr);
  EXPECT_EQ(Process(in, job), (Samples{2, 4, 6, 8}));
  EXPECT_EQ(Process(in, later_job), in);
  EXPECT_EQ(Process(in), (Samples{1, 2}));
  manager_->Flush(filter_);
  BeginSegment(WAVE_FORMAT_PCM, 16, 70);
  for (int filter : {job, later_job}) manager_->RemoveFilter(filter);
  EXPECT_EQ(Process(in), (Samples{2, 4}));
  EXPECT_EQ(log_,
            "dsp flushed\ndsp got 8 bytes of 16 bits\ntap got 2 frames at 0\ntap flushed\n"
            "dsp flushed\ntap: new stream at 70\ntap got 2 frames at 0\n"
            "dsp got 4 bytes of 16 bits\n");
}

TEST_F(ASPManagerTest, AmplifiesAbove100Only) {
  const Samples in{5000, 10000, -5000, -10000};
  for (int volume : {0, 80, 100}) {
    manager_->OnVolumeChanged(volume);
    EXPECT_EQ(Process(in), in) << volume;
  }
  manager_->OnVolumeChanged(200);
  EXPECT_EQ(Process(in), (Samples{20811, 32767, -20811, -32768}));
}

TEST_F(ASPManagerTest, LeadsThroughTapThenHostThenEffects) {
  auto tap = std::make_shared<Tap>(&log_);
  manager_->SetRecordSink(tap);
  manager_->SetExternalDSP(zenmo::Make<Doubler>(&log_).get());
  manager_->OnVolumeChanged(200);
  BeginSegment(WAVE_FORMAT_PCM, 16, 5'000'000);
  // The tap halves the block, the host doubles 5,000, the amplifier clips.
  EXPECT_EQ(Process(Samples{5000, 1, 2, 3}, filter_, 300), (Samples{32767, 8}));
  EXPECT_EQ(log_,
            "dsp flushed\n"
            "tap: new stream at 5000000\n"
            "tap got 2 frames at 300\n"
            "dsp got 4 bytes of 16 bits\n");

  log_.clear();
  Process(Samples{1, 2}, filter_, 700);
  manager_->Flush(filter_);
  EXPECT_EQ(log_,
            "tap got 1 frames at 700\n"
            "dsp got 0 bytes of 16 bits\n"
            "tap flushed\n"
            "dsp flushed\n");

  log_.clear();
  tap = nullptr;
  manager_->SetExternalDSP(nullptr);
  EXPECT_EQ(Process(Samples{1, 2}), (Samples{4, 8}));
  EXPECT_EQ(log_, "");
}

TEST_F(ASPManagerTest, HoldsTheHostsAnswerWithinTheBuffer) {
  auto dsp = zenmo::Make<Doubler>(&log_);
  manager_->SetExternalDSP(dsp.get());
  const struct {
    int answered, length;
  } cases[] = {{4, 4}, {kBufferSize, kBufferSize}, {kBufferSize + 4, kBufferSize}, {-8, 0}};
  for (const auto& c : cases) {
    dsp->answered_size = c.answered;
    EXPECT_EQ(Process(Samples(8)).size() * 2, c.length) << c.answered;
  }
}

TEST_F(ASPManagerTest, OnlyTheNewestFilterIsHeard) {
  manager_->OnVolumeChanged(200);
  const int newer = manager_->AddFilter();
  EXPECT_EQ(Process(Samples{5000, 5000}), (Samples{5000, 5000}));
  // Its segments don't touch the newer one's format either.
  const int older = filter_;
  filter_ = newer;
  BeginSegment(WAVE_FORMAT_PCM, 16);
  filter_ = older;
  BeginSegment(WAVE_FORMAT_PCM, 8);
  manager_->SetExternalDSP(zenmo::Make<Doubler>(&log_).get());
  EXPECT_EQ(Process(Samples{2500, 2500}, newer), (Samples{20811, 20811}));
  EXPECT_EQ(log_, "dsp flushed\ndsp got 4 bytes of 16 bits\n");
}

TEST_F(ASPManagerTest, AFileThatIsWrittenBeforeAnySongIsNoSong) {
  manager_ = new ASPManager;
  manager_->SetRecordSink(std::make_shared<Tap>(&log_));
  filter_ = manager_->AddBorrowingFilter();
  BeginSegment(WAVE_FORMAT_PCM, 16);
  EXPECT_EQ(Process(Samples{1, 2}), (Samples{1, 2}));
  EXPECT_EQ(log_, "");
}

TEST_F(ASPManagerTest, EffectsSeeFloatsAsIntegers) {
  manager_->SetExternalDSP(zenmo::Make<Doubler>(&log_).get());
  BeginSegment(WAVE_FORMAT_IEEE_FLOAT, 32);
  const std::vector<float> in{0.25f, -0.5f, 1, 2, -3, 0};
  EXPECT_EQ(Process(in, filter_), (std::vector<float>{0.25f, -0.5f, 1, 1, -1, 0}));
  EXPECT_EQ(log_, "dsp flushed\ndsp got 24 bytes of 32 bits\n");
}

TEST_F(ASPManagerTest, EqualizerBeginsFlatEachTime) {
  const Samples in(2 * 500, 5000);
  manager_->SetEqualizerBand(17, 12);  // while it is off
  EXPECT_EQ(Process(in), in);
  manager_->SetEqualizerEnabled(true);
  const Samples flat = Process(in);
  EXPECT_NE(flat, in);
  manager_->SetEqualizerEnabled(false);
  EXPECT_EQ(Process(in), in);
  manager_->SetEqualizerEnabled(true);
  EXPECT_EQ(Process(in), flat);
}

TEST_F(ASPManagerTest, BearsEveryChangeWhileSoundPasses) {
  const Samples in(2 * 500, 5000);
  constexpr int kBlocks = 100;
  std::atomic<int> blocks{0};
  std::thread streaming([&] {
    while (blocks < kBlocks) {
      Process(in);
      ++blocks;
      std::this_thread::sleep_for(std::chrono::microseconds(50));  // others want the locks, too
    }
  });
  for (int i = 0; i % 2 == 1 || blocks < kBlocks; ++i) {
    const bool on = i % 2 == 0;
    manager_->SetEqualizerEnabled(on);
    manager_->SetEqualizerBand(i % 31, 12);
    manager_->SetSpectrumEnabled(on);
    manager_->SetExternalDSP(on ? zenmo::Make<Doubler>(&log_).get() : nullptr);
    manager_->SetRecordSink(std::make_shared<Tap>(&log_));
    manager_->OnVolumeChanged(on ? 200 : 100);
    if (i % 10 == 0) manager_->Flush(filter_);
  }
  streaming.join();  // all is off again
  EXPECT_EQ(Process(in), in);
}

TEST(GetASPManager, IsOneForAllPlayersWhileThereIsOne) {
  auto first = std::make_unique<DSPConfig>(nullptr, GetASPManager());
  auto second = std::make_unique<DSPConfig>(nullptr, GetASPManager());
  const scoped_refptr<ASPManager> held_by_a_graph = GetASPManager();
  first = nullptr;
  EXPECT_EQ(GetASPManager(), held_by_a_graph);
  second = nullptr;
  EXPECT_NE(GetASPManager(), held_by_a_graph);
}

}  // namespace
}  // namespace playcore
