// Files converted by the built player core, and read back by ffmpeg.
#include "playcore/include/m4a_convert.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <functional>
#include <future>
#include <numeric>

#include "platform/base/files.h"
#include "tests/playcore/tools/tool_sounds.h"

namespace {

using namespace test;
namespace fs = std::filesystem;

// A second end of the conversion throws.
struct Events : zenmo::Implements<IM4aConvertSink> {
  void OnFailed() override { ended.set_value(false); }
  void OnFinished() override { ended.set_value(true); }
  void OnProgress(float fraction) override {
    progress.push_back(fraction);
    // Runs once, inside the tenth report and after it was noted, so that a test can act in the
    // middle of a conversion.
    if (progress.size() == 10 && at_tenth_block) at_tenth_block();
  }
  // Waits for the end.
  bool Finished() const { return end.get(); }

  std::function<void()> at_tenth_block;
  std::vector<float> progress;
  std::promise<bool> ended;
  // Shared, so that Finished() can be asked more than once. It must be declared after ended, from
  // which it is made.
  const std::shared_future<bool> end = ended.get_future();
};

// Halves the samples, and holds some of them back.
struct Halver : zenmo::Implements<IExternalDSPSet> {
  bool Flush() override { return ++flushes; }
  bool Process(void* input, int size, void* output, int* output_size, int, int, int, int) override {
    const auto* samples = static_cast<int16_t*>(input);
    for (int i = 0; i < size / 2; ++i) waiting.push_back(samples[i] / 2);
    // Sizes are in bytes. With blocks of 16,384 bytes, 8192 and then 16,384 samples wait after the
    // first two, fewer than 8192 + 10,000, so nothing comes out. From the third on, each block in
    // brings one out, and 16,384 samples stay behind.
    const bool is_ready = waiting.size() >= size / 2 + 2 * 5000u;
    *output_size = is_ready ? size : 0;
    if (!is_ready) return true;
    std::copy_n(waiting.begin(), size / 2, static_cast<int16_t*>(output));
    waiting.erase(waiting.begin(), waiting.begin() + size / 2);
    return true;
  }
  std::vector<int16_t> waiting;
  int flushes = 0;
};

// In decibels above a sample of 1: a constant 1000 gives 60. The 0.0 makes the sum a double, since
// an int would overflow.
double Level(const std::vector<int16_t>& samples) {
  const double power = std::inner_product(samples.begin(), samples.end(), samples.begin(), 0.0);
  return 10 * std::log10(power / samples.size());
}

// The root mean square of a sine with a peak of 16,000, about 81 dB.
const double kToneLevel = 20 * std::log10(16000 / std::numbers::sqrt2);

class M4aConvert : public testing::Test {
 protected:
  M4aConvert() {
    PLAYCORE(CreateM4aConvert)(converter_.Receive());
    // A file left by an earlier test would hide that nothing was written.
    fs::remove(output_);
  }

  scoped_refptr<Events> Start(const std::string& source, const std::string& destination,
                              IExternalDSPSet* effects = nullptr,
                              std::function<void()> at_tenth_block = nullptr) {
    // The hook is set before Convert, whose blocks may come before it returns. Convert is expected
    // to accept even a bad source: the failure comes through the events.
    auto events = zenmo::Make<Events>();
    events->at_tenth_block = std::move(at_tenth_block);
    EXPECT_TRUE(converter_->Convert(base::UTF8ToWide(source).c_str(),
                                    base::UTF8ToWide(destination).c_str(), effects, events.get()));
    return events;
  }
  std::vector<int16_t> Output() const { return SamplesOf(DecodeByFfmpeg(output_, "s16le")); }

  // Short, since encoding is slow under the sanitizers.
  const std::string tone_ = ToneFile("tone.wav", "-t 2");
  const std::string output_ = PathForMedia("converted.m4a");
  scoped_refptr<IM4aConvert> converter_;
};

TEST_F(M4aConvert, KeepsLengthAndLevel) {
  for (const char* codec : {"-c:a pcm_s16le", "-c:a pcm_f32le"}) {
    SCOPED_TRACE(codec);
    const auto events = Start(ToneFile("whole.wav", codec), output_);
    ASSERT_TRUE(events->Finished());
    // 441,000 frames in steps of 4096 are 107.7, so there are 108 reports, the last one for a
    // shorter block.
    ASSERT_EQ(events->progress.size(), 108u);
    EXPECT_FLOAT_EQ(events->progress.front(), 4096 / 441000.0);
    EXPECT_EQ(events->progress.back(), 1.0);
    EXPECT_NE(ReadFile(output_).find("mp4a"), std::string::npos);
    const std::vector<int16_t> sound = Output();
    EXPECT_NEAR(sound.size() / 2, 441'000, 2048);
    EXPECT_NEAR(Level(sound), kToneLevel, 0.2);
  }
}

TEST_F(M4aConvert, ConvertsOneBitAudio) {
  const std::string dsf = DsfFile(1.5);  // it tells one second
  const auto events = Start(dsf, output_);
  ASSERT_TRUE(events->Finished());
  // The sound goes on for half a second after the told end, which must not take the progress above
  // 1.
  EXPECT_EQ(std::ranges::max(events->progress), 1.0);
  const std::vector<float> source = SamplesOf<float>(Decode(dsf)->pcm);
  const double power = std::inner_product(source.begin(), source.end(), source.begin(), 0.0);
  // The decoded floats have a full scale of 1 and the output one of 32,768, so the power grows by
  // its square.
  EXPECT_NEAR(Level(Output()), 10 * std::log10(power / source.size() * 32768 * 32768), 0.5);
}

TEST_F(M4aConvert, TellsNoProgressWithoutADuration) {
  const auto events = Start(ToneOfUnknownDuration(), output_);
  ASSERT_TRUE(events->Finished());
  EXPECT_EQ(events->progress, std::vector<float>(11, 0));
}

TEST_F(M4aConvert, PassesOnlySixteenBitsThroughTheEffects) {
  const auto halver = zenmo::Make<Halver>();
  ASSERT_TRUE(Start(tone_, output_, halver.get())->Finished());
  const std::vector<int16_t> sound = Output();
  EXPECT_NEAR(Level(sound), kToneLevel - 6, 0.2);
  // The Halver still holds samples back when the song's last ones have gone in. The full length,
  // and the level at the end, show that these were fetched too.
  EXPECT_NEAR(sound.size() / 2, 2 * kRate, 2048);
  // The song's own end.
  EXPECT_NEAR(Level({sound.begin() + 2 * (2 * kRate - 4096), sound.begin() + 2 * 2 * kRate}),
              kToneLevel - 6, 0.5);
  EXPECT_EQ(halver->flushes, 1);

  // Gets the same Halver, but a level that isn't halved shows that 24-bit sound went past it.
  ASSERT_TRUE(Start(ToneFile("24.wav", "-t 2 -c:a pcm_s24le"), output_, halver.get())->Finished());
  EXPECT_NEAR(Level(Output()), kToneLevel, 0.2);
}

TEST_F(M4aConvert, ChangesNoFileForABadSource) {
  const std::string before = ReadFile(tone_);
  const std::string link = PathForMedia("link.m4a");
  fs::remove(link);
  // A second name for the same file: the paths differ, but writing to one would destroy the other.
  fs::create_hard_link(tone_, link);
  EXPECT_FALSE(Start(PathForMedia("missing.wav"), output_)->Finished());
  EXPECT_FALSE(Start(WriteFile("text.wav", "No sound here."), tone_)->Finished());
  EXPECT_FALSE(Start(tone_, tone_)->Finished());
  EXPECT_FALSE(Start(tone_, link)->Finished());
  EXPECT_FALSE(Start(tone_, PathForMedia("no/folder.m4a"))->Finished());
  EXPECT_FALSE(fs::exists(output_));
  EXPECT_TRUE(ReadFile(tone_) == before);
}

TEST_F(M4aConvert, FailsWhenTheDiskIsFull) {
  EXPECT_FALSE(Start(tone_, "/dev/full")->Finished());

  // And when it fills on the way.
  const std::string noise = StereoFile("noise.wav", Noise(2 * 10 * kRate));
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit small = {10'000, before.rlim_max};
  // Writing past the limit raises SIGXFSZ, which would end the process; when it is ignored, the
  // write fails instead. Both settings hold for the whole process, so the source is written before
  // them, and the result is checked after they are restored.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const bool finished = Start(noise, output_)->Finished();
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_FALSE(finished);
}

// Whoever has the file open can't read it any more, as on a broken disk.
void BreakReadsOf(const std::string& path) {
  for (const fs::path& link : fs::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    // Some descriptors lead to no file; the error code keeps them from throwing.
    if (!fs::equivalent(link, path, gone)) continue;
    const base::ScopedFD write_only(open(path.c_str(), O_WRONLY));
    // The number stays open but now leads to a write-only descriptor, so reads from it fail. The
    // copy outlives write_only.
    dup2(write_only.get(), std::stoi(link.filename()));
  }
}

TEST_F(M4aConvert, FailsWhenTheSourceCannotBeReadToItsEnd) {
  for (const char* name : {"long.wav", "long.flac"}) {
    // More than a splitter reads ahead.
    const std::string source = StereoFile(name, Noise(2 * 20 * kRate));
    EXPECT_FALSE(Start(source, output_, nullptr, [&] { BreakReadsOf(source); })->Finished())
        << name;
  }
}

TEST_F(M4aConvert, FinishesACancelledFileAlsoWhenAnotherConversionFollows) {
  scoped_refptr<Events> next;
  const auto first = Start(tone_, output_, nullptr, [&] {
    // A cancel closes the file after the blocks so far and counts as a success: ten blocks are
    // 40,960 frames. next is set before first ends, so it can be read once first has finished.
    converter_->Cancel();
    next = Start(tone_, PathForMedia("next.m4a"));
  });
  ASSERT_TRUE(first->Finished());
  EXPECT_TRUE(next->Finished());
  EXPECT_NEAR(Output().size() / 2, 10 * 4096, 2048);
}

TEST_F(M4aConvert, LetsTheNewestConversionWin) {
  scoped_refptr<Events> replaced, cancelled, newest;
  const auto first = Start(tone_, PathForMedia("first.m4a"), nullptr, [&] {
    // Without a cancel before it, a new conversion breaks off the running one, so first fails
    // after its tenth report. replaced gives way to cancelled, which falls to the cancel; neither
    // gets as far as making output_.
    replaced = Start(tone_, output_);
    cancelled = Start(tone_, output_);
    converter_->Cancel();
    newest = Start(tone_, PathForMedia("newest.m4a"));
  });
  EXPECT_FALSE(first->Finished());
  EXPECT_EQ(first->progress.size(), 10u);
  EXPECT_FALSE(replaced->Finished());
  EXPECT_FALSE(cancelled->Finished());
  EXPECT_TRUE(newest->Finished());
  EXPECT_FALSE(fs::exists(output_));
}

TEST_F(M4aConvert, EndsItsWorkWhereverItIsReleased) {
  auto events = Start(tone_, output_);
  converter_ = nullptr;
  // The release must not return before the work is over, so the result is there without a wait.
  ASSERT_EQ(events->end.wait_for(std::chrono::seconds(0)), std::future_status::ready);
  EXPECT_TRUE(events->Finished());

  PLAYCORE(CreateM4aConvert)(converter_.Receive());
  std::promise<void> started;
  events = Start(tone_, output_, nullptr, [&] {
    // Holds the converter's thread until Start() has returned on the test's thread. Otherwise
    // converter_ could be released while Convert is still being called on it.
    started.get_future().wait();
    converter_ = nullptr;
  });
  started.set_value();
  EXPECT_TRUE(events->Finished());
}

}  // namespace
