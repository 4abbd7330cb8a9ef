// Owns the filter graph of one player and is the only one to touch it.
//
// It works at once, on the thread that calls, which is always the player's.
// Without a graph operations answer E_UNEXPECTED, and settings do nothing.
#pragma once

#include <memory>

#include "playcore/engine/playback_graph_builder.h"
#include "playcore/formats/buffering_control.h"

namespace playcore {

class PlaybackControl {
 public:
  // Replaces the graph by one for this source, stopped at its beginning. A
  // failure leaves none.
  HRESULT Open(IBaseFilter* source);

  HRESULT Run();
  HRESULT Pause();
  // Releases the graph. S_OK without one, too.
  HRESULT Stop();

  // In the time of the medium, 100 ns. The graph doesn't play past its end; a
  // negative one is none.
  HRESULT Seek(int64_t position);
  HRESULT SetEnd(int64_t position);
  HRESULT GetPosition(int64_t* position);

  HRESULT SelectAudioTrack(int track);
  void SetVolume(int volume);    // 0 to 100
  void SetBalance(int balance);  // 0 to 100, 50 is the centre

  // Null without a graph.
  IFilterGraph* graph() const { return builder_ ? builder_->graph() : nullptr; }
  IMediaSeeking* seeking() const { return seeking_.get(); }
  scoped_refptr<IBufferingControl> GetBufferingControl() const;

  // Of the last open; all 0 when it failed.
  const PlayInfo& play_info() const { return play_info_; }

 private:
  std::unique_ptr<PlaybackGraphBuilder> builder_;
  scoped_refptr<IMediaSeeking> seeking_;  // there is a graph while it is set
  PlayInfo play_info_{};
};

}  // namespace playcore
