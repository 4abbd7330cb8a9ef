// An elementary stream of a file: what a container found out about it, and the
// media types under which a splitter offers it.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/ref_counted.h"
#include "platform/graph/media_type.h"

namespace playcore {

// A container fills the fields, calls BuildMediaType once, and hands the track
// out. The thread that connects the splitter is the only one that uses it.
class Track : public base::RefCounted<Track> {
 public:
  enum Kind { kVideo = 1, kAudio = 2 };

  explicit Track(int32_t stream_number) : stream_number(stream_number) {}

  virtual int32_t GetKind() const = 0;
  virtual void BuildMediaType() = 0;

  const int32_t stream_number;
  bool enabled = true;
  int64_t default_duration = 0;        // nanoseconds a frame
  std::vector<MediaType> media_types;  // the preferred one first

 protected:
  friend class base::RefCounted<Track>;
  virtual ~Track() = default;
};

}  // namespace playcore
