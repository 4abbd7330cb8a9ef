/*
 * Plays a 20 second wave file through a filter graph and checks what the splitter's buffering
 * control reports. Each test builds a Playback, which connects source, splitter and player and
 * registers a Listener that keeps the starts and stops as text. The first test steers both ends by
 * hand: Arrival sets how many bytes a read may have, and the player's holding flag decides whether
 * samples are taken. State shared between threads sits in Watched values, which a test waits on
 * instead of sleeping for a fixed time.
 */
#include "playcore/include/buffering_control.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/graph/rendered_input_pin.h"
#include "platform/win32/com.h"
#include "playcore/formats/testing/wave_files.h"
#include "playcore/formats/wave/wave_splitter.h"
#include "playcore/include/player_settings.h"
#include "playcore/sources/media_source.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

// Something that threads change, and wait for.
template <class T>
class Watched {
 public:
  // The change runs under the lock, so it must not use the same Watched again. Everyone is woken,
  // since waiters may have different conditions.
  template <class Change>
  void Apply(Change change) {
    std::lock_guard hold(mutex_);
    change(value_);
    changed_.notify_all();
  }
  // Returns a copy taken under the lock while the condition holds. A condition that is always true
  // makes this a plain read. There is no timeout: a state that doesn't come leaves the test
  // waiting.
  template <class Condition>
  T WaitFor(Condition condition) {
    std::unique_lock hold(mutex_);
    changed_.wait(hold, [&] { return condition(value_); });
    return value_;
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  T value_{};
};

struct Arrival {
  int64_t bytes = 0;
  bool aborted = false;
};

// A stream that arrives while it is read. A read waits for its bytes, and tells
// the listener so.
class ArrivingStream : public zenmo::Implements<ISourceStream, ISourceStreamBuffering> {
 public:
  ArrivingStream(IUnknown* outer, const std::string& data, Watched<Arrival>* arrival)
      : ImplementsOn(outer), data_(data), arrival_(arrival) {}

  HRESULT Abort() override {
    arrival_->Apply([](Arrival& arrival) { arrival.aborted = true; });
    return S_OK;
  }
  HRESULT ClearAbort() override {
    arrival_->Apply([](Arrival& arrival) { arrival.aborted = false; });
    return S_OK;
  }
  HRESULT GetSize(int64_t* size) override { return *size = data_.size(), S_OK; }
  HRESULT GetPosition(int64_t* position) override { return *position = position_, S_OK; }
  HRESULT IsEOF(bool* eof) override {
    return *eof = position_ >= static_cast<int64_t>(data_.size()), S_OK;
  }
  HRESULT Seek(int64_t position) override { return position_ = position, S_OK; }
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    // At position 23'900 with a length of 200, end is 24'100. If 24'000 bytes have come, the read
    // waits for the rest instead of handing out the 100 that are there. Near the end of the file
    // the size is the limit, or the wait could not finish.
    const int64_t end = std::min<int64_t>(position_ + length, data_.size());
    if (listener_ && arrival_->WaitFor([](const Arrival&) { return true; }).bytes < end) {
      // Moved out before the call, so one registration gets one call at most, and a listener set
      // during the callback is not overwritten.
      scoped_refptr<IAsyncCallback>(std::move(listener_))->Invoke(0);
    }
    auto ready = [end](const Arrival& now) { return now.bytes >= end || now.aborted; };
    *read = 0;
    // An abort wins even when the bytes are there; *read stays 0 and position_ doesn't move.
    if (arrival_->WaitFor(ready).aborted) return E_FAIL;
    *read = static_cast<uint32_t>(data_.copy(static_cast<char*>(buffer), length, position_));
    position_ += *read;
    return S_OK;
  }

  HRESULT GetBufferedAhead(int64_t position, int64_t* bytes) override {
    *bytes = arrival_->WaitFor([](const Arrival&) { return true; }).bytes - position;
    return S_OK;
  }
  HRESULT SetListener(IAsyncCallback* listener) override { return listener_ = listener, S_OK; }
  HRESULT GetBufferedTotal(int64_t*) override { return E_NOTIMPL; }
  HRESULT ReadBuffered(void* buffer, uint32_t length, uint32_t* read) override {
    return Read(buffer, length, read);
  }
  HRESULT Reserved7() override { return E_NOTIMPL; }
  HRESULT Reserved8() override { return E_NOTIMPL; }
  HRESULT SetFlag(BOOL) override { return S_OK; }

 private:
  // Not a copy: the string has to outlive the stream, as kFile does.
  const std::string& data_;
  Watched<Arrival>* const arrival_;
  int64_t position_ = 0;
  scoped_refptr<IAsyncCallback> listener_;
};

// Turns each start into "<" and each stop into ">", so that their number and order can be compared
// as one string.
class Listener : public zenmo::Unknown, public IBufferingEventListener {
 public:
  HRESULT QueryInterface(REFIID iid, void** out) override { return OuterQueryInterface(iid, out); }
  ULONG AddRef() override { return OuterAddRef(); }
  ULONG Release() override { return OuterRelease(); }
  void BufferingStarted() override {
    events.Apply([](std::string& text) { text += "<"; });
  }
  void BufferingStopped() override {
    events.Apply([](std::string& text) { text += ">"; });
  }
  Watched<std::string> events;
};

// Stands still while the player buffers.
class Player : public base_classes_port::BaseFilter {
 public:
  struct State {
    bool holding = false;
    bool at_end = false;
  };

  Player() : BaseFilter("player", nullptr, &lock_, GUID_NULL, nullptr) {}
  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

  Watched<State> state;

 private:
  struct Pin : base_classes_port::RenderedInputPin {
    explicit Pin(Player* player)
        : RenderedInputPin(player, &player->lock_, nullptr), player(player) {}
    HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
    HRESULT Receive(IMediaSample* sample) override {
      // Blocks the thread that delivers the sample. While it stands here, nothing more is played
      // and what is read ahead piles up.
      player->state.WaitFor([](const State& state) { return !state.holding; });
      return RenderedInputPin::Receive(sample);
    }
    HRESULT EndOfStream() override {
      player->state.Apply([](State& state) { state.at_end = true; });
      return S_OK;
    }
    Player* const player;
  };

  // Declared before pin_, which is given its address and is destroyed before it.
  base::Lock lock_;
  Pin pin_{this};
};

constexpr int kBytesPerSecond = 8000;
// 20 s at 8000 bytes a second are 160'000 bytes of samples, which makes a total duration of
// 200'000'000.
const std::string kFile =
    test::Riff(test::Chunk("fmt ", test::BytesOf(test::PcmFormat(1, kBytesPerSecond, 8))) +
               test::Chunk("data", std::string(20 * kBytesPerSecond, 0)));

struct Playback {
  explicit Playback(scoped_refptr<MediaSource> source) : source(std::move(source)) {
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
    graph->AddFilter(this->source.get(), L"Source");
    graph->AddFilter(splitter.get(), L"Splitter");
    graph->AddFilter(player.get(), L"Player");
    EXPECT_EQ(graph->ConnectDirect(this->source->GetPin(0), splitter->GetPin(0), nullptr), S_OK);
    EXPECT_EQ(graph->ConnectDirect(splitter->GetPin(0), player->GetPin(0), nullptr), S_OK);
    control = zenmo::Query<IBufferingControl>(splitter.get());
    control->SetListener(listener.get());
  }
  // Streaming has to end before the members are released.
  ~Playback() { zenmo::Query<IMediaControl>(graph)->Stop(); }
  // Pausing is enough to set the data flowing through the graph.
  void Start() { zenmo::Query<IMediaControl>(graph)->Pause(); }
  void WaitForEnd() {
    player->state.WaitFor([](const Player::State& state) { return state.at_end; });
  }

  // Members are destroyed in reverse order, so the listener, which the splitter doesn't count,
  // goes last.
  scoped_refptr<Listener> listener = zenmo::Make<Listener>();
  scoped_refptr<Player> player = zenmo::Make<Player>();
  scoped_refptr<IFilterGraph> graph;
  scoped_refptr<MediaSource> source;
  scoped_refptr<WaveSplitter> splitter = zenmo::Make<WaveSplitter>(nullptr, nullptr);
  scoped_refptr<IBufferingControl> control;
};

TEST(BufferingControl, TellsWhenASlowStreamRunsDryAndWhenItHasEnough) {
  Watched<Arrival> arrival;
  // 24'000 bytes include the headers, so they hold a little less than 3 s of sound. The wait for
  // 29'000'000 below allows 0.1 s for that.
  arrival.Apply([](Arrival& now) { now.bytes = 3 * kBytesPerSecond; });
  Playback playback(MediaSource::Create([&](IUnknown* outer) {
    auto* stream = new ArrivingStream(outer, kFile, &arrival);
    return scoped_refptr<IUnknown>(stream->own_unknown());
  }));
  playback.player->state.Apply([](Player::State& state) { state.holding = true; });
  playback.Start();
  // What has come is read before any of it goes out.
  while (playback.control->GetBufferedDuration() < 29'000'000) std::this_thread::yield();
  // Each run begins with a stop. Then the sound is gone before more has come.
  playback.player->state.Apply([](Player::State& state) { state.holding = false; });
  // The whole text is compared, so an extra event would not match either. The start comes once
  // less than 6'000'000 is left or a read has to wait.
  playback.listener->events.WaitFor([](const std::string& text) { return text == "><"; });

  // Held again before the rest arrives, so that the new data adds up to the mark instead of being
  // played at once.
  playback.player->state.Apply([](Player::State& state) { state.holding = true; });
  arrival.Apply([](Arrival& now) { now.bytes = kFile.size(); });
  playback.listener->events.WaitFor([](const std::string& text) { return text == "><>"; });
  EXPECT_GT(playback.control->GetBufferedDuration(), 10'000'000);

  playback.player->state.Apply([](Player::State& state) { state.holding = false; });
  playback.WaitForEnd();
  EXPECT_EQ(playback.control->GetTotalDuration(), 200'000'000);
}

TEST(BufferingControl, IsSilentForAFileThatIsThere) {
  Playback playback(
      CreateMediaSourceFromStream(zenmo::Make<MemoryStream>(kFile.data(), kFile.size()).get()));
  playback.Start();
  playback.WaitForEnd();
  // Not even the stop that Reset sends shows up, because SetListener keeps no listener for a
  // complete stream.
  EXPECT_EQ(playback.listener->events.WaitFor([](const std::string&) { return true; }), "");
}

TEST(BufferingControl, KeepsTheBufferAtFourSecondsAtLeast) {
  Playback playback(
      CreateMediaSourceFromStream(zenmo::Make<MemoryStream>(kFile.data(), kFile.size()).get()));
  const PlayerSettings* settings = PlayerSettings::GetInstance();
  EXPECT_EQ(playback.control->SetBufferingDuration(50'000'000), S_OK);
  EXPECT_EQ(settings->GetBufferDuration().InMilliseconds(), 5000);
  EXPECT_EQ(playback.control->SetBufferingDuration(30'000'000), E_INVALIDARG);
  EXPECT_EQ(settings->GetBufferDuration().InMilliseconds(), 4000);
  // No stall has been counted yet, so this is still the initial duration of 1 s and not the 4 s
  // just stored.
  EXPECT_EQ(playback.control->GetBufferingDuration(), 10'000'000);
}

}  // namespace
}  // namespace playcore
