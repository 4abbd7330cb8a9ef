#include "playcore/engine/graph/channel_select.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "platform/graph/mem_allocator.h"
#include "platform/graph/testing/test_source.h"

namespace playcore {
namespace {

MediaType Pcm(int channels, int bits) {
  MediaType type = TestSource::Type();
  auto* wave = type.Format<WAVEFORMATEX>();
  wave->nChannels = static_cast<WORD>(channels);
  wave->wBitsPerSample = static_cast<WORD>(bits);
  return type;
}

std::vector<uint8_t> Play(int8_t channel, int bits, std::vector<uint8_t> bytes) {
  auto source = zenmo::Make<TestSource>(1);
  auto filter = zenmo::Make<ChannelSelect>();
  const MediaType type = Pcm(2, bits);
  EXPECT_EQ(filter->GetPin(0)->ReceiveConnection(source->GetPin(0), &type), S_OK);

  auto allocator = zenmo::Make<base_classes_port::MemAllocator>("buffers", nullptr, nullptr);
  const AllocatorProperties wanted{.count = 1, .size = 100, .align = 1};
  AllocatorProperties actual;
  allocator->SetProperties(&wanted, &actual);
  allocator->Commit();
  scoped_refptr<IMediaSample> sample;
  allocator->GetBuffer(sample.Receive());
  BYTE* data = nullptr;
  sample->GetPointer(&data);
  std::memcpy(data, bytes.data(), bytes.size());
  sample->SetActualDataLength(static_cast<LONG>(bytes.size()));

  EXPECT_EQ(filter->SetChannel(channel), S_OK);
  EXPECT_EQ(filter->Transform(sample.get()), S_OK);
  return {data, data + bytes.size()};
}

TEST(ChannelSelect, PlaysOneChannelOnBothSides) {
  using Bytes = std::vector<uint8_t>;
  EXPECT_EQ(Play(-1, 16, {1, 2, 3, 4}), (Bytes{1, 2, 3, 4}));
  EXPECT_EQ(Play(0, 16, {1, 2, 3, 4, 5, 6, 7, 8}), (Bytes{1, 2, 1, 2, 5, 6, 5, 6}));
  EXPECT_EQ(Play(1, 16, {1, 2, 3, 4, 5, 6, 7, 8}), (Bytes{3, 4, 3, 4, 7, 8, 7, 8}));
  EXPECT_EQ(Play(1, 24, {1, 2, 3, 4, 5, 6}), (Bytes{4, 5, 6, 4, 5, 6}));
}

TEST(ChannelSelect, RefusesWhatHasNoTwoChannels) {
  auto filter = zenmo::Make<ChannelSelect>();
  const MediaType mono = Pcm(1, 16), surround = Pcm(6, 16);
  EXPECT_EQ(filter->CheckInputType(&mono), E_FAIL);
  EXPECT_EQ(filter->CheckInputType(&surround), E_FAIL);

  filter->SetChannel(1);
  EXPECT_EQ(filter->SetChannel(2), E_FAIL);
  EXPECT_EQ(filter->SetChannel(-2), E_FAIL);
  int8_t channel = 0;
  filter->GetChannel(&channel);
  EXPECT_EQ(channel, 1);
}

}  // namespace
}  // namespace playcore
