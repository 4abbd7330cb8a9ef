// Owns the filter graph of one player and is the only one to touch it.
//
// It works at once, on the thread that calls, which is always the player's; only
// what a listener would hear as a click takes its time, see AudioFading. Without
// a graph operations answer E_UNEXPECTED, and settings are kept for the next.
#pragma once

#include <memory>
#include <optional>

#include "playcore/engine/control/audio_fading.h"
#include "playcore/engine/graph/playback_graph_builder.h"
#include "playcore/include/buffering_control.h"

namespace playcore {

class PlaybackControl {
 public:
  // Replaces the graph by one for this source, stopped at its beginning. A
  // failure leaves none. The mixer may be null.
  HRESULT Open(IBaseFilter* source, IMixStream* mixer, bool insert_pitch);

  // With fades S_OK whatever becomes of it: the graph's events tell.
  HRESULT Run();
  HRESULT Pause();
  // Without a fade.
  HRESULT PauseGraph();
  // Lets go of the graph. S_OK without one, too.
  HRESULT Stop();
  // Lets go of the graphs that still fade out after a Stop, too.
  void CutFadesShort();

  // Darkens a video's picture and keeps it so, or frees it. Holding takes up to 200 ms. Where
  // the renderer darkens, Run frees it, too.
  void HoldOutput(bool hold);

  // In the time of the medium, 100 ns. The graph doesn't play past its end; a
  // negative one is none.
  HRESULT Seek(int64_t position);
  HRESULT SetEnd(int64_t position);
  // While the sound fades before a seek, that is where it will go.
  HRESULT GetPosition(int64_t* position);
  bool IsSeekPending() const { return fading_ && fading_->pending_seek(); }
  // Drops the sound that is queued behind the decoder.
  void FlushQueuedSound();

  // Of two tracks. A video with one track plays its right channel for 0, and its
  // left one for all others.
  HRESULT SelectAudioTrack(int track);
  bool HasTwoAudioTracks() const {
    return builder_ && builder_->Find<IBaseFilter>(kStreamSelector);
  }
  void SetVolume(int volume);    // 0 to 100
  void SetBalance(int balance);  // 0 to 100, 50 is the centre
  void SetPitch(int pitch);      // -100 to 100; heard in a graph with a pitch filter
  // The renderer's volume, 0 to 100, when somebody else has set it.
  std::optional<int> GetForeignVolume() const;

  // In milliseconds, 600 at least. They count while fading is enabled; without
  // it sound fades, too, in 600 ms.
  void SetFadingDuration(int fade_in, int fade_out);
  void EnableAudioFading(bool enabled);

  // After a failure of the sound device: plays on where it was, with a new renderer and
  // without fades.
  enum class Recovery { kWorked, kFailed, kHopeless };
  Recovery RecoverAudioRenderer();
  // After another device was chosen: moves the sound there, where it plays on or is
  // paused. True when it plays. A video without sound is left alone.
  bool ResetAudioRenderer(bool run);

  // Null without a graph.
  IFilterGraph* graph() const { return builder_ ? builder_->graph() : nullptr; }
  IMediaSeeking* seeking() const { return seeking_.get(); }
  scoped_refptr<IBufferingControl> GetBufferingControl() const;

  // Of the last open; all 0 when it failed.
  const PlayInfo& play_info() const { return play_info_; }

 private:
  scoped_refptr<IMediaControl> control() const;
  scoped_refptr<IBasicAudio> renderer() const;
  HRESULT SeekGraph(int64_t position);
  // A new renderer gets the volume and the balance that were set before.
  void PrepareRenderer(bool fades);
  void EndFading();

  std::unique_ptr<PlaybackGraphBuilder> builder_;
  scoped_refptr<IMediaSeeking> seeking_;                  // there is a graph while it is set
  std::unique_ptr<AudioFading> fading_;                   // null when the graph doesn't fade
  std::vector<std::unique_ptr<AudioFading>> last_fades_;  // of graphs that are to stop
  PlayInfo play_info_{};

  int volume_ = 100;
  int balance_ = 50;
  int pitch_ = 0;
  int fade_in_duration_ = 600;
  int fade_out_duration_ = 600;
  bool fading_enabled_ = false;
};

}  // namespace playcore
