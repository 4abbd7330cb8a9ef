// The seeking face of a splitter. It keeps the positions, and leaves the
// seeking itself to the splitter.
#pragma once

#include <atomic>
#include <limits>

#include "platform/graph/filter_graph.h"

namespace playcore {

// Times are in units of 100 ns, the only time format. From any thread.
class MediaSeeking : public IMediaSeeking {
 public:
  HRESULT GetCapabilities(DWORD* out) override;
  // S_OK for all of them, S_FALSE for some.
  HRESULT CheckCapabilities(DWORD* capabilities) override;
  HRESULT IsFormatSupported(const GUID* format) override;
  HRESULT QueryPreferredFormat(GUID* out) override;
  HRESULT GetTimeFormat(GUID* out) override;
  HRESULT IsUsingTimeFormat(const GUID* format) override;
  HRESULT SetTimeFormat(const GUID* format) override;
  // INT64_MAX while the container doesn't know it.
  HRESULT GetDuration(LONGLONG* out) override;
  HRESULT GetStopPosition(LONGLONG* out) override;
  // A new stop position alone also seeks, to where the reading is.
  HRESULT SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                       DWORD stop_flags) override;
  // The current position is that of the last packet read: ahead of the sound.
  HRESULT GetPositions(LONGLONG* current, LONGLONG* stop) override;
  HRESULT GetAvailable(LONGLONG* earliest, LONGLONG* latest) override;
  // Kept, and without effect.
  HRESULT SetRate(double rate) override;
  HRESULT GetRate(double* out) override;
  HRESULT GetPreroll(LONGLONG* out) override;

 protected:
  MediaSeeking() = default;
  virtual ~MediaSeeking() = default;

  // Seeks to `position`, or with kStay begins anew where the reading is.
  static constexpr int64_t kStay = std::numeric_limits<int64_t>::min();
  virtual void SetPositionImpl(int64_t position) = 0;

  // Negative: without end.
  int64_t stop_position() const { return stop_position_; }
  int64_t StopOrDuration() const;

  std::atomic<int64_t> duration_{0};
  std::atomic<int64_t> segment_start_{0};     // the target of the last seek
  std::atomic<int64_t> current_position_{0};  // of the last packet read

 private:
  std::atomic<int64_t> stop_position_{-1};
  std::atomic<double> rate_{1.0};
};

}  // namespace playcore
