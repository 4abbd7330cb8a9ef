/*
 * Checks a source over host streams: reads at given positions through IAsyncReader, sample sizes,
 * which partners may connect, who keeps whom alive, and what still reaches the host after CutOff.
 * Tests that needn't block run over a MemoryStream of ten digits, where a byte's digit is its
 * position. SlowStream stands in where a read has to block, and Reader where a second pin is
 * needed.
 */
#include "playcore/sources/media_source.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "platform/base/waitable_event.h"
#include "platform/graph/base_pin.h"
#include "platform/graph/mem_allocator.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

constexpr char kText[] = "0123456789";

scoped_refptr<IPin> PinOf(MediaSource* source) { return source->GetPin(0); }

// A host's stream whose reads wait for Abort.
class SlowStream : public MemoryStream {
 public:
  SlowStream() : MemoryStream(kText, 10) {}

  HRESULT Abort() override {
    ++aborts;
    aborted_.Signal();
    return S_OK;
  }
  HRESULT ClearAbort() override {
    ++clears;
    aborted_.Reset();
    return S_OK;
  }
  // Signals reading before it waits, so a test can hold off CutOff until the read is truly inside;
  // it returns once Abort has signalled aborted_.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    ++reads;
    reading.Signal();
    aborted_.Wait();
    return E_ABORT;
  }

  std::atomic<int> aborts{0}, clears{0}, reads{0};
  base::WaitableEvent reading{true, false};

 private:
  base::WaitableEvent aborted_{true, false};
};

// A pin that takes everything and reads through IAsyncReader, if it wants to.
class Reader : public base_classes_port::BaseFilter {
 public:
  explicit Reader(bool asks_for_reader)
      : BaseFilter("reader", nullptr, &lock_, GUID_NULL, nullptr), pin_(this, asks_for_reader) {}
  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

 private:
  class Pin : public base_classes_port::BasePin {
   public:
    Pin(Reader* filter, bool asks)
        : BasePin("pin", filter, &filter->lock_, nullptr, L"", PinDirection::kInput), asks_(asks) {}
    HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
    // The query on the partner is what sets the source pin's reader_wanted_; with asks_ false it
    // is skipped and this side still agrees, so the refusal has to come from the source.
    HRESULT CompleteConnect(IPin* partner) override {
      return !asks_ || zenmo::Query<IAsyncReader>(partner) ? S_OK : E_NOINTERFACE;
    }
    HRESULT BeginFlush() override { return S_OK; }
    HRESULT EndFlush() override { return S_OK; }

   private:
    const bool asks_;
  };

  // Declared before pin_, which is given its address, so that it is destroyed after it.
  base::Lock lock_;
  Pin pin_;
};

TEST(MediaSource, ServesReadersAtAnyPosition) {
  auto source = CreateMediaSourceFromStream(zenmo::Make<MemoryStream>(kText, 10).get());
  auto reader = zenmo::Query<IAsyncReader>(PinOf(source.get()));
  ASSERT_TRUE(reader);
  BYTE buffer[8] = {};
  EXPECT_EQ(reader->SyncRead(3, 4, buffer), S_OK);
  EXPECT_STREQ(reinterpret_cast<char*>(buffer), "3456");
  EXPECT_EQ(reader->SyncRead(8, 4, buffer), S_FALSE) << "two bytes are no four";
  EXPECT_EQ(reader->SyncRead(-1, 4, buffer), E_FAIL) << "the stream can't go there";
  int64_t total = 0, available = 0;
  EXPECT_EQ(reader->Length(&total, &available), S_OK);
  EXPECT_EQ(total, 10);
  EXPECT_EQ(available, 10);
}

TEST(MediaSource, ReadsSamplesNoLongerThanTheirBuffers) {
  auto source = CreateMediaSourceFromStream(zenmo::Make<MemoryStream>(kText, 10).get());
  auto reader = zenmo::Query<IAsyncReader>(PinOf(source.get()));
  auto preferred = zenmo::Make<base_classes_port::MemAllocator>("test", nullptr, nullptr);
  AllocatorProperties properties{.count = 1, .size = 4, .align = 0, .prefix = 0};
  scoped_refptr<IMemAllocator> allocator;
  ASSERT_EQ(reader->RequestAllocator(preferred.get(), &properties, allocator.Receive()), S_OK);
  EXPECT_EQ(properties.align, 1);
  ASSERT_EQ(allocator->Commit(), S_OK);
  scoped_refptr<IMediaSample> sample;
  ASSERT_EQ(allocator->GetBuffer(sample.Receive()), S_OK);

  // The buffer takes 4 bytes. 1 to 3 wants 2; 1 to 9 wants 8 and is cut to 4, which still counts
  // as complete; 8 to 12 wants 4 but the text ends after 2, hence S_FALSE; 5 to 4 is clamped from
  // -1 to 0.
  const struct {
    int64_t start, stop;
    HRESULT result;
    LONG length;
  } cases[] = {{1, 3, S_OK, 2}, {1, 9, S_OK, 4}, {8, 12, S_FALSE, 2}, {5, 4, S_OK, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.start << " to " << c.stop);
    int64_t start = c.start * kUnitsPerSecond, stop = c.stop * kUnitsPerSecond;
    sample->SetTime(&start, &stop);
    EXPECT_EQ(reader->SyncReadAligned(sample.get()), c.result);
    EXPECT_EQ(sample->GetActualDataLength(), c.length);
  }
  sample = nullptr;
  allocator->Decommit();
}

TEST(MediaSource, ConnectsOnlyToThoseWhoRead) {
  for (bool reads : {true, false}) {
    auto source = CreateMediaSourceFromStream(zenmo::Make<MemoryStream>(kText, 10).get());
    auto reader = zenmo::Make<Reader>(reads);
    EXPECT_EQ(PinOf(source.get())->Connect(reader->GetPin(0), nullptr),
              reads ? S_OK : VFW_E_NO_TRANSPORT);
    // A pin lets go of its own end only, so each of the two is told.
    reader->GetPin(0)->Disconnect();
    PinOf(source.get())->Disconnect();
  }
}

TEST(MediaSource, LivesAsLongAsSomebodyHoldsItsStream) {
  auto host_stream = zenmo::Make<MemoryStream>(kText, 10);
  auto source = CreateMediaSourceFromStream(host_stream.get());
  auto stream = zenmo::Query<ISourceStream>(PinOf(source.get()));
  // AddRef returns the new count: the test's reference, the source's one and this extra, taken
  // back at once.
  EXPECT_EQ(host_stream->AddRef(), 3u);
  host_stream->Release();
  source = nullptr;
  char byte;
  uint32_t read = 0;
  // The stream's face still holds the pin and its filter, so the read reaches the host's stream.
  EXPECT_EQ(stream->Read(&byte, 1, &read), S_OK);
  stream = nullptr;
  EXPECT_EQ(host_stream->AddRef(), 2u) << "the source has gone";
  host_stream->Release();
}

TEST(MediaSource, CutOffFreesTheHostsStream) {
  auto host_stream = zenmo::Make<SlowStream>();
  auto source = CreateMediaSourceFromStream(host_stream.get());
  std::thread blocked([&source] {
    char byte;
    uint32_t read = 0;
    EXPECT_EQ(source->stream()->Read(&byte, 1, &read), E_ABORT);
  });
  // Without this wait CutOff might come first, and the read would never reach the host to be
  // counted.
  host_stream->reading.Wait();
  source->CutOff();
  source->WaitForLastRead();
  blocked.join();
  EXPECT_FALSE(source->HasLastReadFailed());

  // An older graph on its way out does this.
  char byte;
  uint32_t read = 0;
  // After CutOff these stop at the source: the host counts one Abort, from CutOff itself, and no
  // ClearAbort, so another user of its stream isn't disturbed.
  source->stream()->Abort();
  source->stream()->ClearAbort();
  EXPECT_EQ(source->stream()->Seek(0), E_ABORT);
  EXPECT_EQ(source->stream()->Read(&byte, 1, &read), E_ABORT);
  EXPECT_EQ(host_stream->aborts, 1);
  EXPECT_EQ(host_stream->clears, 0);
  EXPECT_EQ(host_stream->reads, 1);
}

}  // namespace
}  // namespace playcore
