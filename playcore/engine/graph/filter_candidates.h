// Which filters the graph builder tries, and in which order.
//
// The splitters' order is the order of the formats: the first one that accepts
// the bytes wins. A new splitter or decoder is a row in the table of its kind.
#pragma once

#include <functional>
#include <vector>

#include "platform/base/native_library.h"
#include "platform/graph/interfaces.h"

namespace playcore {

class AudioOutputDeviceList;
class VideoRendererMessageThread;

// Null when this filter can't be made; the next one is tried then.
using FilterCandidate = std::function<scoped_refptr<IBaseFilter>()>;
using FilterCandidates = std::vector<FilterCandidate>;

// Rows of other libraries are looked for in `folder`, and then wherever the system finds them.
FilterCandidates SplitterCandidates(const base::FilePath& folder = base::OwnModuleFolder());
FilterCandidates AudioDecoderCandidates(const base::FilePath& folder = base::OwnModuleFolder());
FilterCandidates VideoDecoderCandidates();
// Each class in each of its set-ups for that window; what the host prefers goes first.
FilterCandidates RendererCandidates(VideoRendererMessageThread* thread, HWND window);
// For the device that the host has chosen, then for the others of the system.
// One that the player would have for itself is never a substitute.
FilterCandidates AudioRendererCandidates();
FilterCandidates AudioRendererCandidates(const AudioOutputDeviceList* devices, int selected);

// Where a builder gets its filters from.
struct FilterCandidateLists {
  std::function<FilterCandidates()> splitters = [] { return SplitterCandidates(); };
  std::function<FilterCandidates()> audio_decoders = [] { return AudioDecoderCandidates(); };
  std::function<FilterCandidates()> audio_renderers = [] { return AudioRendererCandidates(); };
  std::function<FilterCandidates()> video_decoders = &VideoDecoderCandidates;
  std::function<FilterCandidates(VideoRendererMessageThread*, HWND)> video_renderers =
      &RendererCandidates;
};

}  // namespace playcore
