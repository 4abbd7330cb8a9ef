// Plays silence where a film's sound has a gap. The renderer plays without a pause what it
// gets: from a gap on the sound would be ahead of the picture.
#pragma once

#include <optional>
#include <vector>

#include "platform/graph/trans_in_place_filter.h"
#include "platform/sound/pcm_format.h"

namespace playcore {

// Takes integer PCM and floats. Sound without a gap passes as it is.
class GapFiller : public base_classes_port::TransInPlaceFilter {
 public:
  GapFiller();

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT SetMediaType(PinDirection direction, const MediaType* type) override;

  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;
  HRESULT Transform(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT EndFlush() override;

 private:
  struct Block {
    REFERENCE_TIME start, end;
    std::vector<BYTE> pcm;
  };

  // Of the sound that comes behind so many frames.
  REFERENCE_TIME TimeOf(int64_t frames) const;
  HRESULT SendWaiting(bool behind_gap);
  // Silence without `pcm`.
  HRESULT Send(int64_t frames, const BYTE* pcm);

  sound::PcmFormat format_;

  // The streaming thread's own.
  REFERENCE_TIME begin_ = 0;
  int64_t frames_ = 0;  // sent since then
  bool may_begin_anew_ = true;
  // Seems to lie behind a gap. The next block tells: one alone may have a wrong time.
  std::optional<Block> waiting_;
};

}  // namespace playcore
