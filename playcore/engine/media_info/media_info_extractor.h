// Decodes a file to PCM for whoever asks, on a graph of its own that ends in a
// collector instead of a device.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "playcore/audio/collectors/async_pcm_collector.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/engine/graph/playback_graph_builder.h"
#include "playcore/engine/thread_owner_guard.h"

namespace playcore {

class MediaSource;

// One thread uses an extractor at a time. Opening and closing take place on the
// extractor's own thread, where a processor fault in a format reader is an
// exception; the caller waits.
class MediaInfoExtractor {
 public:
  MediaInfoExtractor();
  ~MediaInfoExtractor();

  // Closes what was open. False when the file can't be decoded.
  bool OpenFile(const wchar_t* path);

  // The rest answers false or -1 unless a file is open. Positions are in units of
  // 100 ns, and count from the first sound.
  bool Seek(int64_t position);
  // Of the next byte that ReadPcm gives.
  int64_t GetPosition();
  // Waits until the buffer is full or the sound has ended: the count of bytes, or -1
  // when it has ended because the file can't be read on.
  int32_t ReadPcm(void* buffer, int32_t size);
  bool GetPlayInfo(PlayInfo* info) const;

 private:
  void RunOnThread(const std::function<void()>& task);
  bool Open(const std::wstring& path);
  void Close();

  ThreadOwnerGuard guard_;
  SETranslatedThread thread_;
  scoped_refptr<MediaSource> source_;
  std::unique_ptr<PlaybackGraphBuilder> graph_;
  scoped_refptr<IMediaSeeking> seeking_;  // null unless a file is open
  scoped_refptr<AsyncPCMCollector> collector_;
  PlayInfo play_info_{};
  int64_t seek_target_ = 0;
  int64_t bytes_read_ = 0;  // from there on
};

}  // namespace playcore
