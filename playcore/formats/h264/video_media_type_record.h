// Remembers, across runs of the host, which output formats of the video decoder work with
// the user's renderer.
//
// A new format is pending in "video_mediatype_record.dat" of the data folder from its
// connection until its 120th picture, or an orderly disconnection. One that is still
// pending at the next start has taken the process down, and is no longer allowed; unless
// no format would remain.
#pragma once

#include <mutex>
#include <span>
#include <string_view>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/win32/guid.h"

namespace playcore {

// Any thread may call it. Failures to write are not reported.
class VideoMediaTypeRecord {
 public:
  // The process's own.
  static VideoMediaTypeRecord* Get();

  // Until a call finds the data folder nothing is recorded, and all defaults are allowed.
  // Later calls do nothing.
  void Load(std::span<const GUID> defaults);
  bool IsAllowed(const GUID& subtype) const;

  void OnOutputConnected(const GUID& subtype);
  void OnFrameDelivered();
  void OnOutputDisconnected();

 private:
  // All under the lock.
  bool enabled() const { return !path_.empty(); }
  void ReadLine(std::string_view line);
  void Confirm(const GUID& subtype);
  void Save() const;

  mutable std::mutex mutex_;
  base::FilePath path_;
  std::vector<GUID> allowed_;
  std::vector<GUID> pending_;
  GUID current_{};
  GUID confirmed_{};
  int frame_count_ = 0;
};

}  // namespace playcore
