/*
 * Drives a presenter and a mixer against a small window, with the fixture itself serving as
 * service lookup, clock and event sink. The constructor wires them together, Start negotiates a
 * type and starts the clock, and Feed gives the mixer one plain colour and notifies the presenter.
 * Pictures are then pulled and shown on the scheduler's thread, so the tests wait for a window
 * pixel or a counter instead of expecting a result at once. What both threads touch, such as the
 * clock's time and the counters, is atomic.
 */
#include "playcore/video/evr/presenter.h"

#include <gtest/gtest.h>

#include "platform/shared/testing/test_window.h"
#include "platform/video/direct3d/graphics_card.h"
#include "platform/video/evr/mixer.h"

namespace playcore {
namespace {

// The real mixer, whose offer or next pull a test may spoil.
class SpoiledMixer : public video::Mixer {
 public:
  HRESULT GetOutputAvailableType(DWORD stream, DWORD index, IMFMediaType** out) override {
    const HRESULT result = Mixer::GetOutputAvailableType(stream, index, out);
    if (SUCCEEDED(result) && spoil) spoil(*out);
    return result;
  }
  HRESULT ProcessOutput(IMFSample* sample) override {
    // The exchange takes the failure and clears it in one step, so it spoils exactly one pull and
    // the next reaches the real mixer again.
    const HRESULT failure = next_pull.exchange(S_OK);
    return FAILED(failure) ? failure : Mixer::ProcessOutput(sample);
  }
  std::function<void(IMFMediaType*)> spoil;
  std::atomic<HRESULT> next_pull{S_OK};
};

// A filter whose clock the test sets.
class PresenterTest
    : public testing::Test,
      public zenmo::Implements<IMFTopologyServiceLookup, IMFClock, IMediaEventSink> {
 protected:
  // In the clock's units of 100 ns: 400'000 is 40 ms, or 25 pictures a second.
  static constexpr LONGLONG kFrame = 400'000;

  PresenterTest() {
    // This reference is never given back, so the presenter's releases can't bring the count to
    // zero: gtest deletes the fixture itself.
    static_cast<IMFClock*>(this)->AddRef();
    mixer_->SetInputType({{video::PixelFormat::kNv12, 64, 64}, {1, 1}, kFrame});
    mixer_->Open();
    picture_.Allocate({video::PixelFormat::kRgb32, 64, 64});
    EXPECT_EQ(presenter_->InitializeDevice(), S_OK);
    EXPECT_EQ(presenter_->InitServicePointers(this), S_OK);
    const RECT place{0, 0, 64, 64};
    display()->SetVideoWindow(window_.handle());
    display()->SetVideoPosition(nullptr, &place);
  }
  // The presenter calls into the fixture from another thread, so it has to let go before the
  // members are destroyed.
  ~PresenterTest() override { presenter_->ReleaseServicePointers(); }

  HRESULT LookupService(const GUID& service, REFIID iid, void** out) override {
    // Any service but the mixer's is looked up on the fixture, which is how the presenter gets its
    // clock and its event sink.
    return service == MR_VIDEO_MIXER_SERVICE ? mixer_->QueryInterface(iid, out)
                                             : QueryInterface(iid, out);
  }
  HRESULT GetCorrelatedTime(LONGLONG* clock_time, LONGLONG*) override {
    *clock_time = now_;
    // Counted after the time has been taken, which WaitForPasses relies on.
    ++clock_reads_;
    return S_OK;
  }
  HRESULT Notify(LONG code, intptr_t, intptr_t) override {
    if (code == EC_COMPLETE) ++ends_;
    return S_OK;
  }

  scoped_refptr<IMFVideoDisplayControl> display() {
    return zenmo::Query<IMFVideoDisplayControl>(presenter_);
  }
  HRESULT Tell(MFVP_MESSAGE_TYPE message) { return presenter_->ProcessMessage(message, 0); }
  void Start() {
    ASSERT_EQ(Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE), S_OK);
    ASSERT_EQ(presenter_->OnClockStart(0, 0), S_OK);
  }
  void Feed(uint32_t colour, LONGLONG time) {
    video::FillPixels(picture_.picture(), colour);
    mixer_->Put(picture_.picture(), time);
    ASSERT_EQ(Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY), S_OK);
    // All feeds share one picture buffer, so the mixer must have taken this picture before the
    // next call fills the buffer again.
    mixer_->WaitUntilTaken();
  }
  uint32_t Shown() { return test::ReadPicture(window_.handle()).At(9, 9); }
  bool WaitUntilShown(uint32_t colour) {
    return test::ServeMessagesUntil([&] { return Shown() == colour; });
  }
  // The scheduler has seen that the first picture of its queue is early.
  void WaitForPasses() {
    const int before = clock_reads_;
    // One more read isn't enough, as it may have taken its time before the test moved the clock.
    // With 5 reads before, the sixth may be such a one, but the seventh began after the count was
    // read and sees the new time.
    ASSERT_TRUE(test::ServeMessagesUntil([&] { return clock_reads_ > before + 1; }));
  }

  test::TestWindow window_{64, 64};
  video::PictureBuffer picture_;
  std::atomic<LONGLONG> now_{0};
  std::atomic<int> clock_reads_{0};
  std::atomic<int> ends_{0};
  const scoped_refptr<SpoiledMixer> mixer_ = zenmo::Make<SpoiledMixer>();
  const scoped_refptr<Presenter> presenter_ = zenmo::Make<Presenter>();
};

TEST_F(PresenterTest, RefusesTypesThatItCannotShow) {
  const auto aperture = [](int16_t x) {
    return [x](IMFMediaType* type) {
      // The offset is x plus 0x8000/65536, so aperture(8) starts at 8.5 and is refused, while
      // aperture(0) starts at 0.5 and is accepted.
      const MFVideoArea area{{0x8000, x}, {}, {64, 64}};
      type->SetBlob(MF_MT_GEOMETRIC_APERTURE, &area, sizeof(area));
    };
  };
  const std::function<void(IMFMediaType*)> spoilers[] = {
      [](IMFMediaType* type) { type->SetUINT32(MF_MT_COMPRESSED, 1); },
      [](IMFMediaType* type) { type->SetGUID(MF_MT_SUBTYPE, MEDIASUBTYPE_NV12); },
      [](IMFMediaType* type) { type->SetUINT32(MF_MT_INTERLACE_MODE, 3); }, aperture(8)};
  scoped_refptr<IMFVideoMediaType> type;
  for (const auto& spoil : spoilers) {
    mixer_->spoil = spoil;
    // A refused offer must also leave no type behind, or the input notice below would be accepted.
    EXPECT_EQ(Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE), MF_E_NO_MORE_TYPES);
    EXPECT_EQ(presenter_->GetCurrentMediaType(type.Receive()), S_FALSE);
    EXPECT_EQ(Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY), MF_E_TRANSFORM_TYPE_NOT_SET);
  }
  mixer_->spoil = aperture(0);
  ASSERT_EQ(Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE), S_OK);
  ASSERT_EQ(presenter_->GetCurrentMediaType(type.Receive()), S_OK);
  uint32_t range = 0;
  type->GetUINT32(MF_MT_VIDEO_NOMINAL_RANGE, &range);
  EXPECT_EQ(range, MFNominalRange_16_235);

  // Too few for the pool's three samples: the type is fine, but making the pool fails and the
  // error must reach the caller.
  video::GraphicsCard::Get().surfaces_left = 2;
  EXPECT_EQ(Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE), D3DERR_OUTOFVIDEOMEMORY);
  // The card is shared with the other tests of the process, so the limit has to be lifted again.
  video::GraphicsCard::Get().surfaces_left = INT32_MAX;
}

TEST_F(PresenterTest, ShowsAPictureAtItsTimeAndEndsAfterIt) {
  Start();
  Feed(1, 100 * kFrame);
  Tell(MFVP_MESSAGE_ENDOFSTREAM);
  // 1.5 ms early, more than the one millisecond that the scheduler treats as due. The picture has
  // to wait, and the end of the stream with it.
  now_ = 100 * kFrame - 15'000;
  WaitForPasses();
  EXPECT_EQ(Shown(), 0u);
  EXPECT_EQ(ends_, 0);
  now_ = 100 * kFrame - 5'000;  // half a millisecond early is due
  EXPECT_TRUE(test::ServeMessagesUntil([&] { return ends_ == 1; }));
  EXPECT_EQ(Shown(), 1u);
}

TEST_F(PresenterTest, AStartFromPausedKeepsTheQueueAndAFlushForgetsTheEnd) {
  Start();
  Feed(1, kFrame);
  presenter_->OnClockPause(0);
  // The clock moves while no pass shows anything, so the picture can appear only if the queue
  // outlived the pause and the start looks at it again.
  now_ = kFrame;
  presenter_->OnClockStart(0, 0);
  ASSERT_TRUE(WaitUntilShown(1));

  Feed(2, 2 * kFrame);
  Tell(MFVP_MESSAGE_ENDOFSTREAM);
  Tell(MFVP_MESSAGE_FLUSH);
  // An end remembered from before the flush would be sent once the queue has run empty. The second
  // round gives the passes after the first picture time to do that before the count is checked.
  for (const uint32_t colour : {3, 4}) {
    Feed(colour, 0);
    ASSERT_TRUE(WaitUntilShown(colour));
  }
  EXPECT_EQ(ends_, 0);
}

TEST_F(PresenterTest, RepaintsThePictureThatWasShownLast) {
  Start();
  Feed(1, 0);
  ASSERT_TRUE(WaitUntilShown(1));
  // These two are early and stay queued, so the repaint below has to choose the shown picture over
  // newer ones.
  Feed(2, kFrame);
  Feed(3, 2 * kFrame);
  presenter_->OnClockPause(0);
  test::FillWindow(window_.handle(), 9);
  EXPECT_EQ(display()->RepaintVideo(), S_OK);
  EXPECT_EQ(Shown(), 1u);
  presenter_->OnClockStop(0);
  display()->RepaintVideo();
  EXPECT_EQ(Shown(), 0u);
}

TEST_F(PresenterTest, SamplesOfAnEarlierPoolDoNotComeBack) {
  Start();
  // Taken after Start, so the count includes one whole pool. It can be the same at the end only if
  // the old samples, queued when the new pool was made, are destroyed on their return.
  const int buffers = video::PictureBuffer::LivingCount();
  Feed(1, kFrame);
  Feed(2, kFrame);
  ASSERT_EQ(Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE), S_OK);
  Tell(MFVP_MESSAGE_FLUSH);
  presenter_->OnClockStop(0);
  EXPECT_EQ(video::PictureBuffer::LivingCount(), buffers);
}

TEST_F(PresenterTest, NegotiatesAnewOrForgetsItsTypeWhenTheMixerSaysSo) {
  const auto current = [this] {
    scoped_refptr<IMFVideoMediaType> type;
    presenter_->GetCurrentMediaType(type.Receive());
    return type;
  };
  Start();
  const auto first = current();
  mixer_->next_pull = MF_E_TRANSFORM_TYPE_NOT_SET;
  Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY);
  // Comparing pointers works because `first` keeps the old type alive: a new one can't get its
  // address.
  ASSERT_TRUE(test::ServeMessagesUntil([&] { return current() != first; }));
  Feed(1, 0);
  ASSERT_TRUE(WaitUntilShown(1));

  mixer_->next_pull = MF_E_TRANSFORM_STREAM_CHANGE;
  Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY);
  ASSERT_TRUE(test::ServeMessagesUntil([&] { return !current(); }));
  EXPECT_EQ(Tell(MFVP_MESSAGE_PROCESSINPUTNOTIFY), MF_E_TRANSFORM_TYPE_NOT_SET);
}

TEST_F(PresenterTest, RefusesWhatItsStateForbids) {
  Start();
  EXPECT_EQ(presenter_->InitServicePointers(this), E_FAIL);
  EXPECT_EQ(presenter_->OnClockSetRate(0, 2), E_NOTIMPL);
  EXPECT_EQ(Tell(MFVP_MESSAGE_STEP), E_NOTIMPL);
  // The fixture's destructor calls this once more, so a second call has to be harmless too.
  presenter_->ReleaseServicePointers();
  EXPECT_EQ(presenter_->OnClockStart(0, 0), MF_E_SHUTDOWN);
  EXPECT_EQ(presenter_->OnClockPause(0), MF_E_SHUTDOWN);
  EXPECT_EQ(Tell(MFVP_MESSAGE_INVALIDATEMEDIATYPE), MF_E_SHUTDOWN);
}

}  // namespace
}  // namespace playcore
