// Plays MP3 files.
#pragma once

#include "playcore/formats/splitter/stream_splitter.h"

namespace playcore {

class MPEG123Splitter : public StreamSplitter {
 public:
  MPEG123Splitter(IUnknown* outer, HRESULT* result);

  // For the splitter candidates. The object counts no reference yet.
  static zenmo::Unknown* CreateInstance(IUnknown* outer, HRESULT* result);

  // Without detecting it also takes a stream that begins with something else.
  HRESULT SetDetecting(bool detecting) override;
  bool IsDetecting() override { return detecting_; }

  // Follows the container's estimates while the stream arrives.
  HRESULT GetDuration(LONGLONG* out) override;

 protected:
  void OnDemuxIdle(base::CancellationFlag* flag) override;

 private:
  bool detecting_ = true;
};

}  // namespace playcore
