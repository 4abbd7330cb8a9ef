#include "playcore/sources/stream_cache.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace playcore {
namespace {

constexpr int kWindow = StreamCache::kCapacity;

uint8_t ByteAt(int64_t position) { return static_cast<uint8_t>(position * 31 >> 3); }

// A source that counts its reads and can fail.
class Source : public CachedStream<ISourceStream> {
 public:
  explicit Source(int64_t size) : size_(size) {}
  int reads = 0;
  int seeks = 0;
  bool fails = false;

 protected:
  int64_t RawRead(void* buffer, int64_t size) override {
    ++reads;
    int64_t count = std::max<int64_t>(std::min(size, size_ - at_), 0);
    for (int64_t i = 0; i < count; ++i) static_cast<uint8_t*>(buffer)[i] = ByteAt(at_ + i);
    at_ += count;  // also when it fails: the bytes have passed
    return fails ? -1 : count;
  }
  int64_t RawSeek(int64_t position) override {
    ++seeks;
    return position > 2 * size_ ? -1 : at_ = position;
  }
  int64_t RawSize() override { return size_; }

 private:
  const int64_t size_;
  int64_t at_ = 0;
};

struct Step {
  int64_t seek_to;  // -1 reads on
  uint32_t size;
  HRESULT result;
  uint32_t count;
  int raw_reads;  // up to and with this step
};

void Follow(Source* stream, std::initializer_list<Step> steps) {
  int number = 0;
  for (const Step& step : steps) {
    SCOPED_TRACE(testing::Message() << "step " << ++number);
    if (step.seek_to >= 0) {
      EXPECT_EQ(stream->Seek(step.seek_to), S_OK);
    }
    int64_t before, after;
    stream->GetPosition(&before);
    std::vector<uint8_t> bytes(step.size);
    uint32_t count = 99;
    EXPECT_EQ(stream->Read(bytes.data(), step.size, &count), step.result);
    EXPECT_EQ(count, step.count);
    EXPECT_EQ(stream->reads, step.raw_reads);
    stream->GetPosition(&after);
    EXPECT_EQ(after, before + count);
    for (uint32_t i = 0; i < count; ++i) ASSERT_EQ(bytes[i], ByteAt(before + i)) << i;
  }
}

TEST(StreamCache, ReadsThroughOneWindow) {
  auto stream = zenmo::Make<Source>(200'000);
  Follow(stream.get(), {
                           {-1, kWindow - 1, S_OK, kWindow - 1, 1},
                           {-1, 1, S_OK, 1, 1},
                           {0, 10, S_OK, 10, 1},             // back into the window
                           {-1, kWindow, S_OK, kWindow, 2},  // its rest, then a new one
                           {-1, 100'000, S_OK, 100'000, 3},  // past it, past the buffer
                           {199'990, 20, E_FAIL, 10, 4},     // meets the end
                           {-1, 1, E_FAIL, 0, 5},
                           {300'000, 1, E_FAIL, 0, 6},  // behind the end
                       });
  EXPECT_EQ(stream->Seek(500'000), E_FAIL);
  Follow(stream.get(), {{0, kWindow, S_OK, kWindow, 7}});
}

TEST(StreamCache, AFailedReadLosesNoBytes) {
  auto stream = zenmo::Make<Source>(400'000);
  Follow(stream.get(), {{-1, 1000, S_OK, 1000, 1}});
  stream->fails = true;
  Follow(stream.get(), {{-1, kWindow, E_FAIL, 0, 2}, {-1, 100'000, E_FAIL, 0, 3}});
  stream->fails = false;
  Follow(stream.get(), {{-1, 100'000, S_OK, 100'000, 4}, {-1, 5, S_OK, 5, 5}});
}

TEST(StreamCache, AbortStopsReadsOnly) {
  auto stream = zenmo::Make<Source>(100);
  stream->Abort();
  Follow(stream.get(), {{50, 10, S_FALSE, 0, 0}});
  stream->ClearAbort();
  Follow(stream.get(), {{-1, 10, S_OK, 10, 1}});
}

}  // namespace
}  // namespace playcore
