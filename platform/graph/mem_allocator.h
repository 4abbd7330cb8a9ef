// The allocator of ordinary memory.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

#include "common/unknown.h"
#include "platform/graph/interfaces.h"

namespace base_classes_port {

// The memory is allocated with Commit and kept until the properties change, so
// that GetBuffer and Release of a sample cost no allocation.
class MemAllocator : public zenmo::Implements<IMemAllocator> {
 public:
  // `name` is for the reader of the code, `result` is left alone.
  MemAllocator(const char* name, IUnknown* outer, HRESULT* result);
  ~MemAllocator() override;

  HRESULT SetProperties(const AllocatorProperties* requested, AllocatorProperties* actual) override;
  HRESULT GetProperties(AllocatorProperties* out) override;
  HRESULT Commit() override;
  HRESULT Decommit() override;
  HRESULT GetBuffer(IMediaSample** out) override;

 private:
  class Sample;

  // From the last Release of a sample.
  void TakeBack(Sample* sample);

  std::mutex mutex_;
  std::condition_variable changed_;
  AllocatorProperties properties_;
  bool committed_ = false;
  std::vector<std::unique_ptr<Sample>> samples_;
  std::vector<Sample*> free_;
};

}  // namespace base_classes_port
