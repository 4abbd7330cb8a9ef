/*
 * Checks the pool through its public calls: the order in which properties, Commit and buffers must
 * come, the clean state of a buffer that is used again, and the two ways a blocked GetBuffer ends.
 * Each test gets a fresh allocator from the fixture.
 */
#include "platform/graph/mem_allocator.h"

#include <gtest/gtest.h>

#include <thread>

namespace base_classes_port {
namespace {

class MemAllocatorTest : public testing::Test {
 protected:
  HRESULT Set(LONG count, LONG size, LONG align = 1) {
    const AllocatorProperties wanted{count, size, align, 0};
    AllocatorProperties actual;
    return allocator->SetProperties(&wanted, &actual);
  }
  // Waits if no buffer is free, so a test that holds them all must not call this on its own
  // thread.
  scoped_refptr<IMediaSample> Get() {
    scoped_refptr<IMediaSample> sample;
    EXPECT_EQ(S_OK, allocator->GetBuffer(sample.Receive()));
    return sample;
  }

  scoped_refptr<MemAllocator> allocator = zenmo::Make<MemAllocator>("Test", nullptr, nullptr);
};

TEST_F(MemAllocatorTest, ChangesItsSizeInMidStream) {
  EXPECT_EQ(VFW_E_SIZENOTSET, allocator->Commit());
  EXPECT_EQ(S_OK, Set(2, 100));
  scoped_refptr<IMediaSample> sample;
  EXPECT_EQ(VFW_E_NOT_COMMITTED, allocator->GetBuffer(sample.Receive()));
  EXPECT_EQ(S_OK, allocator->Commit());
  sample = Get();
  EXPECT_EQ(VFW_E_ALREADY_COMMITTED, Set(2, 200));
  allocator->Decommit();
  // Decommit alone is not enough: the sample still out blocks the change until it is released.
  EXPECT_EQ(VFW_E_BUFFERS_OUTSTANDING, Set(2, 200));
  sample = nullptr;
  EXPECT_EQ(S_OK, Set(2, 200, 64));
  EXPECT_EQ(S_OK, allocator->Commit());
  sample = Get();
  // The 100-byte samples of the first Commit have been replaced, not reused.
  EXPECT_EQ(200, sample->GetSize());
  BYTE* data;
  sample->GetPointer(&data);
  EXPECT_EQ(0u, reinterpret_cast<uintptr_t>(data) % 64);
}

TEST_F(MemAllocatorTest, GivesBuffersAsGoodAsNew) {
  // With a single buffer, the second Get must return the very sample that was altered.
  Set(1, 100);
  allocator->Commit();
  scoped_refptr<IMediaSample> sample = Get();
  const REFERENCE_TIME start = 5, end = 7;
  const MediaType type;
  sample->SetActualDataLength(3);
  sample->SetTime(&start, &end);
  sample->SetDiscontinuity(TRUE);
  sample->SetMediaType(&type);
  sample->SetStreamId(9);
  // One byte more than the buffer holds.
  EXPECT_EQ(VFW_E_BUFFER_OVERFLOW, sample->SetActualDataLength(101));
  sample = nullptr;

  sample = Get();
  REFERENCE_TIME time;
  MediaType ignored;
  EXPECT_EQ(100, sample->GetActualDataLength());
  EXPECT_EQ(VFW_E_SAMPLE_TIME_NOT_SET, sample->GetTime(&time, &time));
  EXPECT_EQ(S_FALSE, sample->IsDiscontinuity());
  EXPECT_EQ(S_FALSE, sample->GetMediaType(&ignored));
  EXPECT_EQ(AM_STREAM_MEDIA, sample->GetStreamId());
}

TEST_F(MemAllocatorTest, ReleaseAndDecommitEndTheWaitForABuffer) {
  Set(1, 100);
  allocator->Commit();
  scoped_refptr<IMediaSample> held = Get();
  // Whether the thread asks before or after the release below, it gets the buffer. It drops it
  // again at once, so that the next Get can't block.
  std::thread released([&] { Get(); });
  held = nullptr;
  released.join();

  held = Get();
  // The only buffer is held, so the thread is refused whether Decommit comes during its wait or
  // before its call.
  std::thread refused([&] {
    scoped_refptr<IMediaSample> none;
    EXPECT_EQ(VFW_E_NOT_COMMITTED, allocator->GetBuffer(none.Receive()));
  });
  allocator->Decommit();
  refused.join();
  // The sample keeps its allocator.
  allocator = nullptr;
  EXPECT_EQ(S_OK, held->SetActualDataLength(1));
}

}  // namespace
}  // namespace base_classes_port
