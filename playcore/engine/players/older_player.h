// The player object for hosts that hear of events by window messages.
#pragma once

#include "playcore/engine/graph/video_window_lookup.h"
#include "playcore/engine/players/older_faces.h"
#include "playcore/engine/players/player_slots.h"
#include "playcore/engine/players/window_reporter.h"

namespace playcore::older_player {

// Has the same engine core as the newer player, but its listener is a WindowReporter instead of
// the object itself, so no event methods are needed here.
class CorePlayer : public PlayerSlots<CorePlayer, ICorePlayer> {
 public:
  // One window serves both as the place for video and as the receiver of messages.
  explicit CorePlayer(HWND window) : video_window_source_(window), reporter_(window) {}

  PlayerCore& core() { return core_; }

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  // ICorePlayer
  void OpenP2PStream(ILegacyP2PStream* stream, IOpenOptions* options) override;
  void OpenPath(const wchar_t* path, IOpenOptions* options) override;
  void OpenPathWithMixer(const wchar_t* path, IMixStream* mixer, IOpenOptions* options) override;
  void Seek(int64_t position) override;
  bool GetMediaInfoFromMemory(const void* data, int64_t size, int64_t* duration, int* bit_rate,
                              ICodecNameSink* codec_name, int* track_count, int* sample_rate,
                              int* channels, int* bits_per_sample) override;

 private:
  // Takes the request by value, since it adds the cookie before passing it on.
  void StopAndOpen(OpenRequest request, IOpenOptions* options);

  const VideoWindowSource video_window_source_;
  // Declared before core_, which reports to it until it is destroyed.
  WindowReporter reporter_;
  // Both faces get the address of core_ before it is constructed. They may store it, but must not
  // call through it while the player is being built.
  OlderDSPConfig dsp_config_{own_unknown(), &core_};
  OlderPlayerConfig player_config_{own_unknown(), &core_};
  PlayerCore core_{own_unknown(), &reporter_, /*flush_for_singer=*/nullptr};
};

}  // namespace playcore::older_player
