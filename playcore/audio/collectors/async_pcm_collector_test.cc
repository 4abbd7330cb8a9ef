#include "playcore/audio/collectors/async_pcm_collector.h"

#include <gtest/gtest.h>

#include <future>
#include <string>

#include "platform/graph/testing/test_source.h"
#include "platform/win32/com.h"

namespace playcore {
namespace {

// The test is the streaming thread; the source only gives the format.
class AsyncPCMCollectorTest : public testing::Test {
 protected:
  AsyncPCMCollectorTest() {
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph_.ReceiveVoid());
    graph_->AddFilter(source_.get(), L"Source");
    graph_->AddFilter(collector_.get(), L"Collector");
    EXPECT_EQ(graph_->ConnectDirect(source_->GetPin(0), collector_->GetPin(0), nullptr), S_OK);
    collector_->Pause();
  }
  ~AsyncPCMCollectorTest() override { collector_->Stop(); }

  std::future<std::string> Read(int wanted) {
    return std::async(std::launch::async, [this, wanted] {
      std::string data(wanted, 0);
      int got = 0;
      EXPECT_EQ(collector_->Read(data.data(), wanted, &got), S_OK);
      return data.substr(0, got);
    });
  }
  HRESULT Send(const std::string& block) { return collector_->OnPCM(block.data(), block.size()); }
  std::future<HRESULT> SendLater(const std::string& block) {
    return std::async(std::launch::async, [this, block] { return Send(block); });
  }

  scoped_refptr<IFilterGraph> graph_;
  scoped_refptr<TestSource> source_ = zenmo::Make<TestSource>(0);
  scoped_refptr<AsyncPCMCollector> collector_ = zenmo::Make<AsyncPCMCollector>();
};

TEST_F(AsyncPCMCollectorTest, FillsARequestFromSeveralBlocks) {
  auto six = Read(6);
  Send("1234");
  auto rest = SendLater("5678");  // waits until all of it has been taken
  EXPECT_EQ(six.get(), "123456");
  EXPECT_EQ(Read(2).get(), "78");
  EXPECT_EQ(rest.get(), S_OK);
}

TEST_F(AsyncPCMCollectorTest, GoesOnWithTheNewSoundAfterAFlush) {
  auto reader = Read(8);
  Send("1234");
  auto held = SendLater("old sound");
  collector_->OnBeginFlush();
  held.get();
  EXPECT_EQ(Send("too late"), S_OK);
  collector_->OnEndFlush();
  auto again = SendLater("5678");
  const std::string data = reader.get();
  // The old block may have come before the flush, or not.
  EXPECT_TRUE(data == "12345678" || data == "1234old ") << data;
  collector_->OnBeginFlush();
  again.get();
}

TEST_F(AsyncPCMCollectorTest, EndsWithTheStreamUntilASeek) {
  auto reader = Read(8);
  Send("1234");
  collector_->OnEndOfStream();
  EXPECT_EQ(reader.get(), "1234");
  EXPECT_EQ(Read(8).get(), "");

  collector_->OnBeginFlush();
  collector_->OnEndOfStream();  // was on its way
  collector_->OnEndFlush();
  auto after_seek = Read(4);
  Send("5678");
  EXPECT_EQ(after_seek.get(), "5678");
}

TEST_F(AsyncPCMCollectorTest, LetsBothSidesGoWhenItStops) {
  const struct {
    const char* what;
    std::function<void()> stop;
    std::function<void()> go_on;
  } cases[] = {
      {"Stop", [this] { collector_->Stop(); }, [this] { collector_->Pause(); }},
      {"Abort", [this] { collector_->Abort(); }, [this] { collector_->ClearAbort(); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    auto reader = Read(8);
    Send("1234");
    c.stop();
    EXPECT_EQ(reader.get(), "1234");
    EXPECT_EQ(Send("dropped"), S_OK);
    EXPECT_EQ(Read(8).get(), "");
    c.go_on();
    auto held = SendLater("held");
    c.stop();
    EXPECT_EQ(held.get(), S_OK);
    c.go_on();
  }
}

TEST_F(AsyncPCMCollectorTest, RefusesWhatIsntThere) {
  int got = 0;
  EXPECT_EQ(collector_->Read(nullptr, 4, &got), E_INVALIDARG);
  EXPECT_EQ(collector_->Read(&got, 4, nullptr), E_INVALIDARG);
  EXPECT_EQ(collector_->Read(&got, 0, &got), S_OK);
  EXPECT_EQ(collector_->OnPCM(nullptr, 4), E_FAIL);
  PlayInfo info{};
  EXPECT_EQ(collector_->GetFormat(&info), S_OK);
  EXPECT_EQ(info.bits_per_sample, 16);
  EXPECT_EQ(zenmo::Make<AsyncPCMCollector>()->GetFormat(&info), E_FAIL);
}

TEST(PCMCollector, SkipsWhatEndsBeforeTheStreamBegins) {
  scoped_refptr<IFilterGraph> graph;
  CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
  auto source = zenmo::Make<TestSource>(100, 10);
  auto collector = zenmo::Make<AsyncPCMCollector>();
  graph->AddFilter(source.get(), L"Source");
  graph->AddFilter(collector.get(), L"Collector");
  ASSERT_EQ(graph->ConnectDirect(source->GetPin(0), collector->GetPin(0), nullptr), S_OK);
  source->set_seeks_to_samples();
  LONGLONG target = TestSource::TimeOf(35);
  source->SetPositions(&target, AM_SEEKING_AbsolutePositioning, nullptr, 0);
  collector->Pause();
  source->Pause();
  uint32_t frames[100];
  int got = 0;
  EXPECT_EQ(collector->Read(frames, sizeof(frames), &got), S_OK);
  EXPECT_EQ(got, 70 * 4);
  EXPECT_EQ(frames[0], 30u);
  collector->Stop();
  source->Stop();
}

TEST(PCMCollector, TakesPcmAndFloat) {
  const MediaType pcm = TestSource::Type();
  auto changed = [&](auto change) {
    MediaType type = pcm;
    change(type, *type.Format<WAVEFORMATEX>());
    return type;
  };
  auto extensible = [&](const GUID& sub_format) {
    MediaType type = pcm;
    auto* format = type.AllocateFormat<WAVEFORMATEXTENSIBLE>();
    format->Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
    format->Format.cbSize = 22;
    format->SubFormat = sub_format;
    return type;
  };
  const struct {
    const char* what;
    MediaType type;
    bool accepted;
  } cases[] = {
      {"PCM", pcm, true},
      {"float", changed([](auto& type, auto& wave) {
         type.subtype = MEDIASUBTYPE_IEEE_FLOAT;
         wave.wFormatTag = WAVE_FORMAT_IEEE_FLOAT;
       }),
       true},
      {"PCM in an extension", extensible(KSDATAFORMAT_SUBTYPE_PCM), true},
      {"MP3 in an extension", extensible(SubtypeOfTag(0x55)), false},
      {"an extension that is cut off",
       changed([](auto&, auto& wave) { wave.wFormatTag = WAVE_FORMAT_EXTENSIBLE; }), false},
      {"MP3", changed([](auto& type, auto&) { type.subtype = SubtypeOfTag(0x55); }), false},
      {"no channels", changed([](auto&, auto& wave) { wave.nChannels = 0; }), false},
      {"a picture", changed([](auto& type, auto&) { type.major_type = MEDIATYPE_Video; }), false},
      {"no format", changed([](auto& type, auto&) { type.format.clear(); }), false},
  };
  auto collector = zenmo::Make<AsyncPCMCollector>();
  for (const auto& c : cases) {
    EXPECT_EQ(collector->GetPin(0)->QueryAccept(&c.type) == S_OK, c.accepted) << c.what;
  }
}

}  // namespace
}  // namespace playcore
