// A graph of its own, through which the splitter pushes on the caller's thread:
//
//   Source Filter -> Media Splitter -> [Decoder] -> ResamplePCMCollector -> the host's sink
#include <memory>

#include "platform/base/native_library.h"
#include "playcore/audio/collectors/resample_pcm_collector.h"
#include "playcore/common/run_guarded.h"
#include "playcore/engine/graph/playback_graph_builder.h"
#include "playcore/engine/thread_owner_guard.h"
#include "playcore/include/sync_extractor.h"
#include "playcore/sources/media_source.h"

namespace playcore {
namespace {

// Open() comes first, then SetOutputFormat() if the format matters, then one or more calls of
// Run(). The first Run() starts the graph, and later ones push further ranges through the same
// running graph.
class SyncAudioInfomationExtractor : public zenmo::Implements<ISyncExtractor> {
 public:
  bool Open(ISourceStream* stream) override {
    // A failed Open() therefore leaves nothing open, not the previous stream.
    Close();
    const scoped_refptr<MediaSource> source = CreateMediaSourceFromStream(stream);
    if (!source) return false;
    // The stream may come from a player whose stop has aborted it.
    source->stream()->ClearAbort();
    // Graph and collector stay in locals until the build has succeeded. The members are then set
    // together, so a non-null graph_ is proof enough for the other methods that source_ and
    // collector_ exist.
    auto graph = std::make_unique<PlaybackGraphBuilder>();
    auto collector = zenmo::Make<ResamplePCMCollector>();
    if (FAILED(
            RunGuarded([&] { return graph->BuildForDecoding(source.get(), collector.get()); }))) {
      return false;
    }
    source_ = source;
    graph_ = std::move(graph);
    collector_ = std::move(collector);
    return true;
  }

  HRESULT GetInfo(int* sample_rate, int* bits_per_sample, int* channels,
                  int64_t* duration) override {
    // E_POINTER is also the answer while nothing is open. On any failure the four outputs keep
    // their old values.
    if (!sample_rate || !bits_per_sample || !channels || !duration || !graph_) return E_POINTER;
    PlayInfo info{};
    const HRESULT result = graph_->GetPlayInfo(&info);
    if (FAILED(result)) return result;
    *sample_rate = info.sample_rate;
    *bits_per_sample = info.bits_per_sample;
    *channels = info.channels;
    *duration = info.duration;
    return S_OK;
  }

  HRESULT SetOutputFormat(int sample_rate, int bits_per_sample, int channels,
                          bool is_float) override {
    // The format is fixed once the collector runs, so it has to be set before the first Run().
    if (!graph_ || collector_->IsRunning()) return E_FAIL;
    if (is_float && bits_per_sample != 32) return E_INVALIDARG;
    // The collector counts in bytes per sample: 16 bits become 2, and 32 become 4.
    collector_->SetOutputFormat({sample_rate, bits_per_sample / 8, channels, is_float});
    return S_OK;
  }

  bool Run(int64_t start, int64_t stop, ISyncExtractorSink* sink) override {
    if (!graph_) return false;
    // Set before the push, because the samples arrive during PushRange() and not after it.
    collector_->SetSink(sink);
    const scoped_refptr<ISyncMediaDataPusher> splitter = graph_->FindMediaSplitter();
    if (!splitter || (!collector_->IsRunning() && !StartGraph(splitter.get()))) return false;
    // Not every decoder passes a refusal on.
    return SUCCEEDED(RunGuarded([&] { return splitter->PushRange(start, stop); })) &&
           !collector_->has_failed() && !source_->HasLastReadFailed();
  }

  void Close() override {
    // The graph goes first, since it was built on the collector and the source.
    graph_ = nullptr;
    collector_ = nullptr;
    source_ = nullptr;
  }

 private:
  bool StartGraph(ISyncMediaDataPusher* splitter) {
    const auto control = zenmo::Query<IMediaControl>(graph_->graph());
    // Sync mode must be on before the graph runs, as the data is to be pushed by the caller of
    // Run().
    return SUCCEEDED(splitter->EnableSyncMode()) && control && SUCCEEDED(control->Run());
  }

  ThreadOwnerGuard guard_;  // the decoder of compressed DSD has threads
  scoped_refptr<MediaSource> source_;
  scoped_refptr<ResamplePCMCollector> collector_;
  // Declared last and so destroyed first, in the same order as in Close().
  std::unique_ptr<PlaybackGraphBuilder> graph_;  // all are null while nothing is open
};

}  // namespace
}  // namespace playcore

ZENMO_EXPORT HRESULT CreateSyncAudioInformationExtractor(ISyncExtractor** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<playcore::SyncAudioInfomationExtractor>().Detach();
  return S_OK;
}
