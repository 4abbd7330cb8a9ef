/*
 * Turns tables of filter classes and the list of sound devices into ordered lists of functions,
 * each of which makes one filter when called. Nothing is made while a list is built, so a caller
 * can stop at the first that works. A function gives null for a filter that can't be made.
 */
#include "playcore/engine/filter_candidates.h"

#include "common/unknown.h"
#include "playcore/engine/audio_output_device_list.h"
#include "playcore/engine/output_device_config.h"
#include "playcore/formats/dsd/super_cd_splitter.h"
#include "playcore/formats/mp3_decoder_filter.h"
#include "playcore/formats/mpeg123_splitter.h"
#include "playcore/formats/wave_splitter.h"

namespace playcore {
namespace {

// The object that it makes has no reference yet.
using CreateFilter = zenmo::Unknown*(IUnknown* outer, HRESULT* result);

constexpr CreateFilter* kSplitters[] = {
    &MPEG123Splitter::CreateInstance,
    &WaveSplitter::CreateInstance,
    &SuperCDSplitter::CreateInstance,
};

constexpr CreateFilter* kAudioDecoders[] = {
    &MP3DecoderFilter::CreateInstance,
};

FilterCandidate Candidate(CreateFilter* create) {
  return [create]() -> scoped_refptr<IBaseFilter> {
    HRESULT result = S_OK;
    // This takes the first reference before result is looked at, so a filter that failed is freed
    // on return.
    scoped_refptr<IUnknown> filter(create(nullptr, &result)->own_unknown());
    return SUCCEEDED(result) ? zenmo::Query<IBaseFilter>(filter) : nullptr;
  };
}

template <size_t size>
FilterCandidates FromTable(CreateFilter* const (&table)[size]) {
  FilterCandidates candidates;
  for (CreateFilter* create : table) candidates.push_back(Candidate(create));
  return candidates;
}

}  // namespace

FilterCandidates SplitterCandidates() { return FromTable(kSplitters); }

FilterCandidates AudioDecoderCandidates() { return FromTable(kAudioDecoders); }

FilterCandidates AudioRendererCandidates(const AudioOutputDeviceList* devices, int selected) {
  FilterCandidates candidates;
  auto add = [&](int index) {
    // index is copied, since it ends with add; devices is a bare pointer and must outlive the
    // candidates.
    candidates.push_back([devices, index] { return devices->CreateRenderer(index); });
  };
  add(selected);
  for (int i = 0; i < devices->count(); ++i) {
    // A native device is tried only when it is selected. With five devices, number 3 native and
    // number 1 selected, the order is 1, 0, 2, 4.
    if (i != selected && !devices->IsNativeDevice(i)) add(i);
  }
  return candidates;
}

FilterCandidates AudioRendererCandidates() {
  return AudioRendererCandidates(AudioOutputDeviceList::GetInstance(),
                                 OutputDeviceConfig::GetInstance()->selected_audio_device());
}

}  // namespace playcore
