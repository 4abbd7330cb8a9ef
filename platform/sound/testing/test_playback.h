// Graphs that tests play and listen to, frame by frame.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "platform/base/waitable_event.h"
#include "platform/graph/filter_graph.h"
#include "platform/graph/testing/test_source.h"
#include "platform/win32/com.h"
#include "tests/support/media.h"

namespace sound {

// source -> filter -> renderer. The derived class makes the last two and connects
// all three.
class TestPlayback {
 public:
  HRESULT Seek(REFERENCE_TIME position) {
    return seeking->SetPositions(&position, AM_SEEKING_AbsolutePositioning, nullptr, 0);
  }
  REFERENCE_TIME Position() {
    LONGLONG position = -1;
    EXPECT_EQ(S_OK, seeking->GetCurrentPosition(&position));
    return position;
  }
  // Returns only when the position is reached, so the graph must be running and its sound long
  // enough.
  void WaitForPosition(REFERENCE_TIME position) {
    while (Position() < position) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  struct Event {
    LONG code = 0;
    intptr_t param1 = 0, param2 = 0;
  };
  // Asks before it waits, so events that are already queued come at once; a signal given in
  // between is kept for the wait. The parameters are freed before the return: compare them as
  // numbers, but don't use them as strings or objects.
  Event WaitForEvent() {
    Event event;
    while (FAILED(events->GetEvent(&event.code, &event.param1, &event.param2))) has_events_.Wait();
    EXPECT_EQ(S_OK, events->FreeEventParams(event.code, event.param1, event.param2));
    return event;
  }

  scoped_refptr<IFilterGraph> graph;
  const scoped_refptr<TestSource> source;
  scoped_refptr<IMediaControl> control;
  scoped_refptr<IMediaSeeking> seeking;
  scoped_refptr<IMediaEventEx> events;

 protected:
  explicit TestPlayback(int64_t frames) : source(zenmo::Make<TestSource>(frames)) {
    EXPECT_EQ(S_OK, CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid,
                                     graph.ReceiveVoid()));
    control = zenmo::Query<IMediaControl>(graph);
    seeking = zenmo::Query<IMediaSeeking>(graph);
    events = zenmo::Query<IMediaEventEx>(graph);
    // Called when the graph has events. It only wakes WaitForEvent, which fetches them on the
    // test's own thread.
    events->SetNotify([this] { has_events_.Signal(); });
  }
  // has_events_ is declared last and so is destroyed before the graph is released. Without this,
  // the graph could signal an event that is gone.
  ~TestPlayback() { events->SetNotify(nullptr); }

  // The filters must be in the graph before their pins can be connected. ConnectDirect puts no
  // other filter in between, so what the renderer gets comes straight from `filter`, and the null
  // type leaves the format to the pins.
  void Connect(base_classes_port::BaseFilter* filter, IBaseFilter* renderer, IPin* input) {
    EXPECT_EQ(S_OK, graph->AddFilter(source.get(), L"Source Filter"));
    EXPECT_EQ(S_OK, graph->AddFilter(filter, L"ASP Filter"));
    EXPECT_EQ(S_OK, graph->AddFilter(renderer, L"Audio Renderer"));
    EXPECT_EQ(S_OK, graph->ConnectDirect(source->GetPin(0), filter->GetPin(0), nullptr));
    EXPECT_EQ(S_OK, graph->ConnectDirect(filter->GetPin(1), input, nullptr));
  }

 private:
  base::WaitableEvent has_events_{false, false};
};

// The numbers of the frames in a WAVE file, 0 for silence. None without a file.
inline std::vector<uint32_t> FramesIn(const std::string& path) {
  if (!std::filesystem::exists(path)) return {};
  const std::string file = test::ReadFile(path);
  if (file.size() < 44) return {};
  // Skips the 44 bytes of the header and takes 4 bytes as one frame, as in 16-bit stereo. A file
  // of 52 bytes gives 2 frames; an incomplete frame at the end is dropped.
  std::vector<uint32_t> frames((file.size() - 44) / 4);
  std::memcpy(frames.data(), file.data() + 44, frames.size() * 4);
  return frames;
}

// Frames that follow each other, without the silence between them.
struct Stretch {
  // `end` is one past the last frame, so the length is end - first.
  int64_t first, end;
};
inline std::vector<Stretch> StretchesOf(const std::vector<uint32_t>& frames) {
  std::vector<Stretch> stretches;
  for (const uint32_t frame : frames) {
    if (frame == 0) continue;
    // Silence was skipped above and so doesn't part a stretch, but a jump or a repeated frame
    // does: 5, 6, 0, 7, 9 give 5 to 8 and 9 to 10.
    if (stretches.empty() || stretches.back().end != frame) stretches.push_back({frame, frame});
    // A new stretch starts out empty, so this counts the frame in both cases.
    ++stretches.back().end;
  }
  return stretches;
}

}  // namespace sound
