// The host lives on, whatever its own objects do and however it lets go.
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <thread>

#include "playcore/include/dsp_config.h"
#include "tests/playcore/player_host.h"
#include "tests/playcore/watched_stream.h"
#include "tests/support/media.h"

namespace {

using namespace test;

// The length and the format are part of the file's name, so songs of different lengths don't
// overwrite each other.
std::string Noise(const std::string& extension, int seconds) {
  const std::string length = std::to_string(seconds);
  return MakeMedia("survival" + length + "." + extension,
                   "-f lavfi -i anoisesrc=r=44100:d=" + length + " -ac 2");
}

// Runs the given function for each block and reports as many bytes as came in, so the length of
// the sound doesn't change.
class Effect : public zenmo::Implements<IExternalDSPSet> {
 public:
  explicit Effect(std::function<void()> on_block) : on_block_(std::move(on_block)) {}
  bool Flush() override { return true; }
  bool Process(void*, int size, void*, int* output_size, int, int, int, int) override {
    on_block_();
    *output_size = size;
    return true;
  }

 private:
  const std::function<void()> on_block_;
};

// Release returns the count that is left, and the pair leaves it as it was. The number is exact
// only while no other thread takes or drops a reference.
ULONG References(IUnknown* object) {
  object->AddRef();
  return object->Release();
}

TEST(HostSurvival, NothingOfTheHostIsHeldAfterTheLastRelease) {
  for (const char* format : {"wav", "flac"}) {
    SCOPED_TRACE(format);
    const scoped_refptr<IExternalDSPSet> effect = zenmo::Make<Effect>([] {});
    const scoped_refptr<ISourceStream> songs[] = {OpenFile(Noise(format, 9)),
                                                  OpenFile(Noise(format, 9))};
    Sink sink;
    auto player = CreatePlayer(&sink);
    // The queried interface is a temporary, so it holds no reference to the player once this
    // statement is over.
    zenmo::Query<IDSPConfig2>(player)->SetExternalDSPSet(effect.get());
    // The first song still fades out.
    for (const auto& song : songs) {
      player->OpenStream(song.get(), nullptr, nullptr);
      player->Play();
      // The second song is opened only once the first plays, so the player has two songs to let go
      // of.
      ASSERT_TRUE(sink.WaitFor("opened 0") && sink.WaitFor("playing 0"));
    }
    // The counts are read right after this without waiting, so the release must have stopped
    // everything that uses the effect or the songs before it returns.
    player = nullptr;
    // One is the reference that the test itself holds.
    EXPECT_EQ(1u, References(effect.get()));
    for (const auto& song : songs) EXPECT_EQ(1u, References(song.get()));
  }
}

class Faults : public zenmo::Implements<IExceptionSink> {
 public:
  void OnException(IExceptionRecord* record) override {
    // Only the code is kept, as the record describes a moment that is over when the call returns.
    // It is atomic because the fault happens on another thread than the check.
    code = record->GetExceptionPointers()->ExceptionRecord->ExceptionCode;
  }
  std::atomic<DWORD> code{0};
};

// Volatile makes the program load the null address at run time, so the compiler can't reason the
// call away. Calling it is an access violation.
void (*volatile no_function)() = nullptr;

TEST(HostSurvival, AFaultInAReadOrAnEffectIsToldInEveryFormat) {
  for (const char* format : {"wav", "flac"}) {
    for (const bool in_read : {true, false}) {
      SCOPED_TRACE(std::string(format) + (in_read ? " read" : " effect"));
      const auto faults = zenmo::Make<Faults>();
      // The exception sink isn't tied to one player, so each round sets its own and takes it away
      // at the end.
      PlayCore().Get<decltype(SetExceptionSink)>(8)(faults.get());
      Sink sink;
      std::atomic<bool> armed{true};
      // Once, on a thread of the splitter.
      const auto fault = [&] {
        char thread[16];
        pthread_getname_np(pthread_self(), thread, sizeof(thread));
        // The name of the control thread has 15 characters, the most that fit in the buffer of 16.
        // It is checked first, so a call on that thread doesn't use up the one fault.
        if (thread != std::string_view("PlaybackControl") && armed.exchange(false)) no_function();
      };
      auto player = CreatePlayer(&sink);
      // In each round just one of the two hooks faults: the effect here or the stream's read
      // below.
      const auto effect = zenmo::Make<Effect>([&] { in_read ? void() : fault(); });
      zenmo::Query<IDSPConfig2>(player)->SetExternalDSPSet(effect.get());
      const auto stream = zenmo::Make<WatchedStream>(Noise(format, 1),
                                                     [&](int64_t) { in_read ? fault() : void(); });
      player->OpenStream(stream.get(), nullptr, nullptr);
      player->Play();
      // The fault must not leave the player hanging: the song still has to come to its end.
      EXPECT_TRUE(sink.WaitFor("ended 0", 30));
      EXPECT_EQ(EXCEPTION_ACCESS_VIOLATION, faults->code);
      // The player goes first, so that none of its threads can report to the sink while that is
      // taken away.
      player = nullptr;
      PlayCore().Get<decltype(ClearExceptionSink)>(9)(faults.get());
    }
  }
}

TEST(HostSurvival, AProcessMayEndAtAnyMomentWithALivePlayerOrDecoder) {
  std::string program = base::OwnModuleFolder().Append(L"abrupt_host").AsUTF8();
  // These are not const because the argument list of posix_spawn takes pointers to mutable
  // characters.
  std::string songs[] = {Noise("wav", 9), Noise("flac", 9), Noise("mp3", 9)};
  std::string objects[] = {"player", "decoder"};
  // 24 runs give each of the six pairs of object and song four times.
  for (int run = 0; run < 24; ++run) {
    // The waits grow with the square, from 0 through 200 and 800 up to 105,800 microseconds, so
    // the first moments are tried most densely.
    std::string microseconds = std::to_string(run * run * 200);
    char* arguments[] = {program.data(), objects[run % 2].data(), songs[run % 3].data(),
                         microseconds.data(), nullptr};
    pid_t child;
    // Zero means a normal exit with code 0; death by a signal gives another value. The initial -1
    // makes a failed wait count as a failure.
    int status = -1;
    ASSERT_EQ(0, posix_spawn(&child, program.c_str(), nullptr, nullptr, arguments, environ));
    waitpid(child, &status, 0);
    EXPECT_EQ(0, status) << arguments[1] << " " << arguments[2] << " " << arguments[3];
  }
}

TEST(HostSurvival, ATrackPlaysOnWithoutReadingAllAheadWhenTheOtherHasEnded) {
  // 77 MB, in a format of the codec pack.
  const std::string path = MakeMedia(
      "uneven.mov",
      "-f lavfi -i anoisesrc=r=192000:d=100 -f lavfi -i sine=r=192000:d=0.3 -map 0 -map 1 -ac 2 "
      "-c:a pcm_s16le -movflags faststart");
  // Written on the thread that reads and checked on this one.
  std::atomic<int64_t> furthest{0};
  Sink sink;
  const auto player = CreatePlayer(&sink);
  const auto stream = zenmo::Make<WatchedStream>(path, [&](int64_t at) { furthest = at; });
  player->OpenStream(stream.get(), nullptr, nullptr);
  player->Play();
  // In units of 100 ns this is 1.5 s, well past the end of the second track at 0.3 s.
  while (sink.positions().empty() || sink.positions().back() < 15'000'000) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  // A second takes 768,000 bytes, so 1.5 s need little more than 1 MB. Reading on in search of the
  // ended track would come close to the full 77 MB.
  EXPECT_LT(furthest, 70'000'000);
}

}  // namespace
