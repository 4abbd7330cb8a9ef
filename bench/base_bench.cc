// What it costs to hand a task to another thread, and to read JSON.
#include <benchmark/benchmark.h>

#include "platform/base/thread.h"
#include "platform/base/values.h"
#include "platform/base/waitable_event.h"

namespace {

void PostTask(benchmark::State& state) {
  base::Thread thread("worker");
  thread.Start();
  auto runner = thread.task_runner();
  int64_t sum = 0;
  for (auto _ : state) runner->PostTask(FROM_HERE, [&sum] { ++sum; });
  thread.Stop();
  state.SetItemsProcessed(sum);
}
BENCHMARK(PostTask)->UseRealTime();

// There and back, as a host's command and its answer.
void PostTaskAndWait(benchmark::State& state) {
  base::Thread thread("worker");
  thread.Start();
  auto runner = thread.task_runner();
  base::WaitableEvent done(false, false);
  for (auto _ : state) {
    runner->PostTask(FROM_HERE, [&done] { done.Signal(); });
    done.Wait();
  }
}
BENCHMARK(PostTaskAndWait)->UseRealTime();

void ReadJson(benchmark::State& state) {
  std::string text = "[";
  for (int i = 0; i < 1000; ++i) text += R"({"type":21,"name":"Singer - Title","speed":[1,2.5]},)";
  text.back() = ']';
  for (auto _ : state) benchmark::DoNotOptimize(base::JSONReader::Read(text));
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}
BENCHMARK(ReadJson);

}  // namespace

BENCHMARK_MAIN();
