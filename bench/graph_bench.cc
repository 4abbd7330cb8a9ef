// What the graph itself costs on the way of a sample, and what the volume does.
#include <benchmark/benchmark.h>

#include <vector>

#include "platform/graph/rendered_input_pin.h"
#include "platform/graph/testing/test_source.h"
#include "platform/graph/trans_in_place_filter.h"
#include "platform/sound/pcm_levels.h"

namespace {

using namespace base_classes_port;

// Measures the overhead of the filter graph with filters that do nothing, and separately the cost
// of scaling samples to a lower volume. The first benchmark links a test source, three of these
// pass-through filters and a sink, then sends empty samples down the chain on the calling thread.
// Pins must be connected before the filters are paused, and the filters stopped before the pins
// are disconnected.
class PassOn : public TransInPlaceFilter {
 public:
  PassOn() : TransInPlaceFilter("", nullptr, GUID_NULL, nullptr) {}
  HRESULT CheckInputType(const MediaType*) override { return S_OK; }
  HRESULT Transform(IMediaSample*) override { return S_OK; }
};

class Sink : public BaseFilter {
 public:
  // The base is constructed before lock_, so at this point it can only keep the address.
  Sink() : BaseFilter("", nullptr, &lock_, GUID_NULL, nullptr) {}
  int GetPinCount() override { return 1; }
  BasePin* GetPin(int index) override { return index == 0 ? &pin_ : nullptr; }

 private:
  class Pin : public RenderedInputPin {
   public:
    using RenderedInputPin::RenderedInputPin;
    HRESULT CheckMediaType(const MediaType*) override { return S_OK; }
  };
  // Declared before pin_, so the lock exists when the pin is built and outlives it.
  base::Lock lock_;
  Pin pin_{this, &lock_, nullptr};
};

// A buffer from the allocator through three filters to the sink and back.
void SampleThroughThreeFilters(benchmark::State& state) {
  auto source = zenmo::Make<TestSource>(0);
  auto sink = zenmo::Make<Sink>();
  std::vector<scoped_refptr<PassOn>> filters;
  // The output pin still to be linked. It moves from the source to each filter's pin 1 in turn,
  // and the last one goes to the sink.
  BasePin* above = source->GetPin(0);
  for (int i = 0; i < 3; ++i) {
    filters.push_back(zenmo::Make<PassOn>());
    above->Connect(filters[i]->GetPin(0), nullptr);
    above = filters[i]->GetPin(1);
  }
  above->Connect(sink->GetPin(0), nullptr);
  sink->Pause();
  for (const auto& filter : filters) filter->Pause();
  auto* pin = static_cast<BaseOutputPin*>(source->GetPin(0));
  // Comes after the sink and filters are paused, so they can accept the first sample. It also
  // commits the allocator, without which GetDeliveryBuffer would fail.
  pin->Active();
  for (auto _ : state) {
    // Released at the end of each pass, which returns the buffer; if samples were kept, the
    // allocator would run out and the next request would wait.
    scoped_refptr<IMediaSample> sample;
    pin->GetDeliveryBuffer(sample.Receive());
    pin->Deliver(sample.get());
  }
  pin->Inactive();
  for (const auto& filter : filters) filter->Stop();
  sink->Stop();
  // Each end of a connection holds a reference to the other, so both are disconnected.
  sink->GetPin(0)->Disconnect();
  for (const auto& filter : filters) {
    filter->GetPin(0)->Disconnect();
    filter->GetPin(1)->Disconnect();
  }
  pin->Disconnect();
}
BENCHMARK(SampleThroughThreeFilters);

void HalfVolume(benchmark::State& state) {
  const sound::PcmFormat format{44100, 2, 16, false};
  std::vector<int16_t> second(2 * format.sample_rate, 12345);
  for (auto _ : state) {
    // The level is in hundredths of a decibel: 10^(-6.02 / 20) is 0.5.
    sound::ApplyLevels(format, -602, 0, second.data(), format.sample_rate);
    benchmark::DoNotOptimize(second.data());
  }
  // The buffer holds one second of stereo, so iterations are seconds of music.
  state.counters["times_real_time"] =
      benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}
BENCHMARK(HalfVolume);

}  // namespace

BENCHMARK_MAIN();
