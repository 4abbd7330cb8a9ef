// The filter between decoder and renderer that leads every block through the
// ASPManager. It cuts decoded blocks into pieces that fit the renderer and
// gives them gapless time stamps. What waits in effects that are taken away is heard
// without them, so that sound and picture stay together.
//
// Of all filters made with one manager only the newest processes; an older
// graph that still plays passes its sound through untouched.
#pragma once

#include <optional>
#include <vector>

#include "platform/graph/transform_filter.h"
#include "playcore/audio/asp_manager.h"

namespace playcore {

// Takes integer PCM and floats; those of 64 bits leave it with 32.
class AudioSignalProcessingFilter : public base_classes_port::TransformFilter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("F2D239AE-521E-4FD9-B4C3-CDBDF627EE95");

  // A filter on the way into a file only borrows: see ASPManager::AddBorrowingFilter.
  enum class Role { kPlays, kBorrows };

  explicit AudioSignalProcessingFilter(scoped_refptr<ASPManager> manager, Role role = Role::kPlays);
  ~AudioSignalProcessingFilter() override { manager_->RemoveFilter(index_); }

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT CompleteConnect(PinDirection direction, IPin* partner) override;

  HRESULT Stop() override;
  HRESULT Pause() override;
  HRESULT Run(REFERENCE_TIME start) override;

  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;
  HRESULT Receive(IMediaSample* sample) override;
  // What still waits in effects is heard before it.
  HRESULT EndOfStream() override;
  HRESULT EndFlush() override;

 private:
  // Sends as much of the data as half a buffer holds, and answers in `*taken`
  // how much that was: nothing when what waited in effects had to be sent first. Of what comes
  // of it only `most` frames are heard.
  HRESULT DeliverPiece(const BYTE* data, int bytes, int* taken, int64_t most = INT32_MAX,
                       bool comes_again = false);
  // How many frames effects still give back.
  int64_t Waiting();
  void KeepWhatWaits(const BYTE* data, int bytes);
  HRESULT DeliverWhatWaited();
  // Stamps it, too.
  HRESULT Deliver(IMediaSample* piece);
  int OutputFrameSize();
  REFERENCE_TIME TimeOf(int64_t frames);

  const scoped_refptr<ASPManager> manager_;
  const int index_;  // by which the manager knows this filter

  // The streaming thread's own.
  bool wide_floats_ = false;
  bool discontinuity_ = false;  // for the next piece to tell
  // Time stamps count frames from here. Known from the first sample on, or 0
  // from a new segment on.
  std::optional<REFERENCE_TIME> base_time_;
  int64_t frames_ = 0;
  int64_t waiting_ = 0;          // frames that effects have taken and not given back
  std::vector<BYTE> untouched_;  // the same as they came in, a second at most
};

}  // namespace playcore
