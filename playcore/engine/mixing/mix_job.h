// The graph that writes one song with a voice into a file:
//
//   source -> splitter -> [decoder] -> pitch -> mix -> audio processing -> writer
#pragma once

#include <memory>
#include <string>

#include "playcore/audio/mixing/audio_writer.h"
#include "playcore/engine/control/media_event_notifier.h"
#include "playcore/engine/graph/playback_graph_builder.h"
#include "playcore/include/mix_stream.h"
#include "playcore/sources/media_source.h"

namespace playcore {

// All that one job is made of.
struct MixRequest {
  scoped_refptr<IMixStream> voice;
  scoped_refptr<ISourceStream> music;
  scoped_refptr<IUnknown> reserved;        // only held
  scoped_refptr<IMixStreamEvents> events;  // may be null
  std::wstring path;
  int pitch = 0;
  int64_t stop = 0;  // in the song, 100 ns
};

// Made, started and destroyed on one thread with a message loop. Its end stops the
// graph and frees it.
class MixJob {
 public:
  explicit MixJob(MixRequest request) : request_(std::move(request)) {}

  // Returns when the graph runs on threads of its own. The sink hears the writer, and
  // OnError also when the job can't begin or the graph breaks off, so that one may come
  // more than once.
  void Start(scoped_refptr<IAudioWriterEventSink> sink);

  IMixStreamEvents* events() const { return request_.events.get(); }
  // Then the writer has finished a file that ends too early.
  bool IsMusicUnreadable() const { return source_ && source_->HasLastReadFailed(); }

 private:
  HRESULT BuildAndRun(const scoped_refptr<IAudioWriterEventSink>& sink);

  const MixRequest request_;
  scoped_refptr<MediaSource> source_;
  PlaybackGraphBuilder builder_;
  std::unique_ptr<MediaEventNotifier> notifier_;
};

}  // namespace playcore
