/*
 * Opens a file by building a decoding graph on the extractor's own thread, then lets the caller
 * pull PCM from the collector at its end. Open fills the members only once the graph runs, so a
 * non-null seeking_ means that the rest is there too. Seek and ReadPcm keep a target and a byte
 * count, from which GetPosition works out the time.
 */
#include "playcore/engine/media_info/media_info_extractor.h"

#include <algorithm>

#include "platform/base/waitable_event.h"
#include "playcore/common/run_guarded.h"
#include "playcore/engine/graph/create_media_source.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {

MediaInfoExtractor::MediaInfoExtractor() : thread_("MediaInfoExtractor") { thread_.Start(); }

MediaInfoExtractor::~MediaInfoExtractor() {
  RunOnThread([this] { Close(); });
}

// Blocks until the task is over, so the task may refer to the caller's locals. Called on the
// extractor's own thread it would wait for itself. If the thread doesn't run, the task is skipped
// and OpenFile answers false.
void MediaInfoExtractor::RunOnThread(const std::function<void()>& task) {
  if (!thread_.IsRunning()) return;
  base::WaitableEvent done(true, false);
  thread_.message_loop()->PostTask("MediaInfoExtractor", [&] {
    RunGuarded([&] {
      task();
      return S_OK;
    });
    // Outside the guard, so that a task that faults still frees the caller.
    done.Signal();
  });
  done.Wait();
}

bool MediaInfoExtractor::OpenFile(const wchar_t* path) {
  if (!path) return false;
  bool opened = false;
  RunOnThread([&] {
    Close();
    opened = Open(path);
  });
  return opened;
}

bool MediaInfoExtractor::Open(const std::wstring& path) {
  scoped_refptr<MediaSource> source = CreateMediaSourceFromPath(path);
  if (!source) return false;
  auto collector = zenmo::Make<AsyncPCMCollector>();
  auto graph = std::make_unique<PlaybackGraphBuilder>();
  if (FAILED(graph->BuildForDecoding(source.get(), collector.get()))) return false;

  auto seeking = zenmo::Query<IMediaSeeking>(graph->graph());
  auto control = zenmo::Query<IMediaControl>(graph->graph());
  PlayInfo info{};
  if (!seeking || !control || FAILED(seeking->GetDuration(&info.duration))) return false;
  graph->GetPlayInfo(&info);
  collector->GetFormat(&info);
  if (FAILED(control->Run())) return false;

  // Nothing can fail from here on; until now a failure leaves the extractor closed.
  play_info_ = info;
  source_ = std::move(source);
  seek_target_ = bytes_read_ = 0;
  graph_ = std::move(graph);
  seeking_ = std::move(seeking);
  collector_ = std::move(collector);
  return true;
}

void MediaInfoExtractor::Close() {
  if (auto control = zenmo::Query<IMediaControl>(seeking_)) control->Stop();
  collector_ = nullptr;
  seeking_ = nullptr;
  graph_ = nullptr;
  source_ = nullptr;
}

bool MediaInfoExtractor::Seek(int64_t position) {
  if (!seeking_) return false;
  position = std::clamp<int64_t>(position, 0, kLargestTime);
  // Callers count from the first sound, the graph from the start of the file. With a first sound
  // at 250,000, a seek to 10,000,000 goes to 10,250,000, while seek_target_ keeps 10,000,000.
  int64_t in_file = position > 0 ? position + collector_->WaitForFirstStart() : 0;
  if (FAILED(seeking_->SetPositions(&in_file, AM_SEEKING_AbsolutePositioning, nullptr,
                                    AM_SEEKING_NoPositioning))) {
    return false;
  }
  seek_target_ = position;
  bytes_read_ = 0;
  return true;
}

int64_t MediaInfoExtractor::GetPosition() {
  if (!seeking_) return -1;
  const int64_t bytes_per_second =
      int64_t{play_info_.sample_rate} * play_info_.channels * (play_info_.bits_per_sample / 8);
  // At 44100 Hz, stereo, 16 bits, a second has 176,400 bytes, so 88,200 bytes after the target add
  // 5,000,000. The lower bound of 1 avoids a division by zero.
  return seek_target_ + Scale(bytes_read_, kUnitsPerSecond, std::max<int64_t>(bytes_per_second, 1));
}

int32_t MediaInfoExtractor::ReadPcm(void* buffer, int32_t size) {
  int read = 0;
  if (!collector_ || FAILED(collector_->Read(buffer, size, &read))) return -1;
  bytes_read_ += read;
  // A full buffer is handed out even if the source has failed by then; the error shows at the
  // first short read.
  return read < size && source_->HasLastReadFailed() ? -1 : read;
}

// play_info_ outlasts Close, so seeking_ decides whether it still applies.
bool MediaInfoExtractor::GetPlayInfo(PlayInfo* info) const {
  if (!seeking_ || !info) return false;
  *info = play_info_;
  return true;
}

}  // namespace playcore
