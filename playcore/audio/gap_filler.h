// Plays silence where a film's sound has a gap. The renderer plays without a pause what it
// gets: from a gap on the sound would be ahead of the picture, and of a voice that was sung
// to the film.
#pragma once

#include <optional>
#include <vector>

#include "platform/graph/trans_in_place_filter.h"
#include "platform/sound/pcm_format.h"

namespace playcore {

// Takes integer PCM and floats. Sound without a gap passes as it is.
class GapFiller : public base_classes_port::TransInPlaceFilter {
 public:
  // A picture goes on while a slow stream brings the other side of a gap: beside it that much
  // of the silence is left out.
  explicit GapFiller(bool beside_picture = true);

  HRESULT CheckInputType(const MediaType* type) override;
  HRESULT SetMediaType(PinDirection direction, const MediaType* type) override;

  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;
  HRESULT Transform(IMediaSample* sample) override;
  HRESULT EndOfStream() override;
  HRESULT EndFlush() override;

 private:
  struct Block {
    REFERENCE_TIME start;
    std::vector<BYTE> pcm;
  };

  int64_t FramesIn(int64_t bytes) const { return bytes / format_.frame_bytes(); }
  REFERENCE_TIME DurationOf(int64_t frames) const;
  void Restart();
  HRESULT SendWaiting(bool behind_gap);
  // Silence without `pcm`.
  HRESULT Send(REFERENCE_TIME start, int64_t frames, const BYTE* pcm);

  const bool beside_picture_;
  sound::PcmFormat format_;

  // The streaming thread's own.
  // Of the last sample, by its own time. None before the first of a segment or behind a flush.
  std::optional<REFERENCE_TIME> end_;
  REFERENCE_TIME missing_ = 0;  // in the gaps so far, without those that are filled
  // Seems to lie behind a gap. The next block tells: one alone may have a wrong time.
  std::optional<Block> waiting_;
};

}  // namespace playcore
