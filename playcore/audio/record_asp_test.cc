/*
 * Feeds blocks to RecordASP and reads from a log what reached the encoder and when it was
 * finished. The log is declared outside the scope of the recorder, because an unlimited recording
 * is finished by the destructor. One test goes through ASPManager instead, to start recordings by
 * id.
 */
#include "playcore/audio/record_asp.h"

#include <gtest/gtest.h>

#include <string>

#include "common/unknown.h"
#include "platform/base/encodings.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/include/encoder_wrapper.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

// Takes as many frames as the disk has room for.
class FakeEncoder : public Encoder {
 public:
  FakeEncoder(std::string* log, int room) : log_(log), room_(room) {}

  bool Open(const base::FilePath&, int) override { return true; }
  int Write(const void*, int frames, int, int, int) override {
    // All or nothing: with room for 250 frames, blocks of 100 are taken twice, and the third finds
    // 50 left and is refused.
    const int taken = frames <= room_ ? frames : 0;
    room_ -= taken;
    *log_ += std::to_string(taken) + " ";
    return taken;
  }
  bool Finish() override {
    *log_ += "finish ";
    return true;
  }
  int SetTag(const std::wstring&, const std::wstring&) override { return 0; }

 private:
  std::string* const log_;
  int room_;
};

TEST(RecordASP, NeverChangesTheSound) {
  std::string log;
  {
    scoped_refptr<RecordASP> tap = new RecordASP(new FakeEncoder(&log, 250), 0, nullptr, 1);
    for (int i = 0; i < 4; ++i) {
      std::string block(400, 'x');
      int bytes = 400;
      EXPECT_GE(tap->Process(block.data(), &bytes, 44100, 2, 16), 0);
      EXPECT_EQ(bytes, 400);
      EXPECT_EQ(block, std::string(400, 'x'));
    }
    int bytes = 300;  // of another width
    // A block in another format is passed over before its data is read, so null will do here and
    // the log gets no entry.
    tap->Process(nullptr, &bytes, 44100, 2, 24);
    EXPECT_EQ(bytes, 300);
  }
  EXPECT_EQ(log, "100 100 0 0 finish ");
}

TEST(RecordASP, FinishesOnce) {
  std::string log;
  {
    // At 1000 frames a second, 100 of them last 100 ms.
    scoped_refptr<RecordASP> tap =
        new RecordASP(new FakeEncoder(&log, 9999), 2'000'000, nullptr, 1);
    char block[200];
    // The limit of 2,000,000 units is 200 ms. Two blocks reach it, the third call finishes the
    // file, and neither the fourth nor the destructor does so again.
    for (int i = 0; i < 4; ++i) {
      int bytes = 200;
      tap->Process(block, &bytes, 1000, 1, 16);
    }
  }
  EXPECT_EQ(log, "100 100 finish ");
  log.clear();
  { scoped_refptr<RecordASP> unused = new RecordASP(new FakeEncoder(&log, 9999), 0, nullptr, 1); }
  // Without any sound there is no call to Finish either.
  EXPECT_EQ(log, "");
}

TEST(RecordASP, AnIdInUseStartsAnew) {
  scoped_refptr<ASPManager> manager = new ASPManager;
  const std::string first = test::PathForMedia("first.wav"),
                    second = test::PathForMedia("second.wav");
  EXPECT_EQ(manager->StartRecording(base::UTF8ToWide(first), 0, nullptr, kWaveFile, 1), S_OK);
  // The id still belongs to the first recording, and the start succeeds all the same.
  EXPECT_EQ(manager->StartRecording(base::UTF8ToWide(second), 0, nullptr, kWaveFile, 1), S_OK);
  EXPECT_EQ(manager->StartRecording(base::UTF8ToWide(second), 0, nullptr, 2, 1), E_FAIL);
  EXPECT_EQ(manager->StopRecording(1), S_FALSE);
}

TEST(RecordASP, ALimitedRecordingEndsWhenTheFormatChanges) {
  class Finals : public zenmo::Implements<IAsyncEventSink> {
   public:
    HRESULT OnEvent(IAsyncEvent* event) override {
      // Process reports after each block too; these events answer S_FALSE and aren't counted.
      count += event->IsFinal() == S_OK;
      return S_OK;
    }
    int count = 0;
  };
  std::string log;
  const auto finals = zenmo::Make<Finals>();
  scoped_refptr<RecordASP> tap = new RecordASP(new FakeEncoder(&log, 9999), 90'000'000, finals, 1);
  char block[200];
  // The limit is 9 s and a block lasts 100 ms at most, so it is the change to 2000 that ends the
  // file. Going back to 1000 doesn't open it again.
  for (const int rate : {1000, 2000, 2000, 1000}) {
    int bytes = 200;
    tap->Process(block, &bytes, rate, 1, 16);
  }
  EXPECT_EQ(log, "100 finish ");
  EXPECT_EQ(finals->count, 1);
}

}  // namespace
}  // namespace playcore
