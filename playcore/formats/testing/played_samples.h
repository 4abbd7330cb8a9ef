// A small graph for tests: a stream through a splitter, and a decoder if there is
// one, into a filter that keeps what it gets.
#pragma once

#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

#include "platform/graph/rendered_input_pin.h"
#include "platform/win32/com.h"
#include "playcore/formats/splitter/base_splitter.h"
#include "playcore/sources/media_source.h"
#include "playcore/sources/memory_stream.h"

namespace test {

struct PlayedSample {
  int64_t start;
  int64_t stop;
  std::string data;
};

// The end of the graph, with one input pin. Samples arrive on a delivery thread while the test
// waits in TakeAll, so mutex_ guards samples_ and at_end_; lock_ is the one that the base classes
// use.
class SampleKeeper : public base_classes_port::BaseFilter {
 public:
  SampleKeeper() : BaseFilter("keeper", nullptr, &lock_, GUID_NULL, nullptr), pin_(this) {}
  int GetPinCount() override { return 1; }
  base_classes_port::BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

  // Waits for the end of the stream, and begins anew.
  std::vector<PlayedSample> TakeAll() {
    std::unique_lock hold(mutex_);
    // The flag is cleared in the same step that sees it set, so the next call waits for the next
    // end. An end that came before the call isn't missed, as the condition is tested before the
    // first wait. There is no time limit.
    changed_.wait(hold, [this] { return std::exchange(at_end_, false); });
    return std::exchange(samples_, {});
  }

 private:
  class Pin : public base_classes_port::RenderedInputPin {
   public:
    explicit Pin(SampleKeeper* keeper)
        : RenderedInputPin(keeper, &keeper->lock_, nullptr), keeper_(keeper) {}
    // Any type will do, so the pin on the other side settles what is played; SmallGraph::type()
    // tells the outcome.
    HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
    // The bytes are copied because the sample's buffer can be used again after the return. The
    // base class isn't called. The lock is taken only once the copy is made.
    HRESULT Receive(IMediaSample* sample) override {
      PlayedSample played;
      BYTE* data = nullptr;
      sample->GetTime(&played.start, &played.stop);
      sample->GetPointer(&data);
      played.data.assign(data, data + sample->GetActualDataLength());
      std::lock_guard hold(keeper_->mutex_);
      keeper_->samples_.push_back(std::move(played));
      return S_OK;
    }
    // The mutex is held until the base class is done, so TakeAll can't return before that.
    HRESULT EndOfStream() override {
      std::lock_guard hold(keeper_->mutex_);
      keeper_->at_end_ = true;
      keeper_->changed_.notify_all();
      return RenderedInputPin::EndOfStream();
    }

   private:
    SampleKeeper* const keeper_;
  };

  base::Lock lock_;
  Pin pin_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<PlayedSample> samples_;
  bool at_end_ = false;
};

// Joins source, splitter, optional decoder and keeper in the constructor; Play can then be called
// repeatedly, and each call returns the samples of its own run.
class SmallGraph {
 public:
  // Of the splitter's tracks, `track` is played.
  SmallGraph(std::string bytes, scoped_refptr<playcore::BaseSplitter> splitter,
             scoped_refptr<base_classes_port::BaseFilter> decoder = nullptr, int track = 0)
      : bytes_(std::move(bytes)), splitter_(std::move(splitter)) {
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph_.ReceiveVoid());
    // Made from the member, as the parameter has been moved from. bytes_ is declared first and
    // thus destroyed after the graph and the filters.
    auto source = playcore::CreateMediaSourceFromStream(
        zenmo::Make<playcore::MemoryStream>(bytes_.data(), bytes_.size()).get());
    for (IBaseFilter* filter :
         {static_cast<IBaseFilter*>(source.get()), static_cast<IBaseFilter*>(splitter_.get()),
          static_cast<IBaseFilter*>(keeper_.get())}) {
      graph_->AddFilter(filter, L"");
    }
    // Has to come before the other connections, because the splitter makes its output pins from
    // the tracks it finds in the data. Until then its pin 0 is the input; afterwards index 0 is
    // the first track's output.
    Connect(source->GetPin(0), splitter_->GetPin(0));
    if (decoder) {
      graph_->AddFilter(decoder.get(), L"");
      Connect(splitter_->GetPin(track), decoder->GetPin(0));
      Connect(decoder->GetPin(1), keeper_->GetPin(0));
    } else {
      Connect(splitter_->GetPin(track), keeper_->GetPin(0));
    }
  }
  // Ends the delivery before the members go away.
  ~SmallGraph() { Control()->Stop(); }

  // From a position to the end.
  std::vector<PlayedSample> Play(int64_t position = 0) {
    // Play returns with the graph still running, so the previous run is stopped before the
    // position changes.
    Control()->Stop();
    // The stop position is left alone, hence the null.
    zenmo::Query<IMediaSeeking>(graph_)->SetPositions(&position, AM_SEEKING_AbsolutePositioning,
                                                      nullptr, AM_SEEKING_NoPositioning);
    Control()->Run();
    return keeper_->TakeAll();
  }

  const MediaType& type() { return keeper_->GetPin(0)->current_type(); }

 private:
  // A failure is reported but doesn't end the constructor. Without a media type given, the pins
  // agree on one themselves.
  void Connect(IPin* from, IPin* to) { EXPECT_EQ(graph_->ConnectDirect(from, to, nullptr), S_OK); }
  scoped_refptr<IMediaControl> Control() { return zenmo::Query<IMediaControl>(graph_); }

  const std::string bytes_;
  scoped_refptr<IFilterGraph> graph_;
  const scoped_refptr<playcore::BaseSplitter> splitter_;
  // Made by its initializer, before the constructor's body adds it to the graph.
  const scoped_refptr<SampleKeeper> keeper_ = zenmo::Make<SampleKeeper>();
};

}  // namespace test
