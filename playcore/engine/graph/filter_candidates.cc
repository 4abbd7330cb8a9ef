#include "playcore/engine/graph/filter_candidates.h"

#include <span>

#include "common/unknown.h"
#include "playcore/engine/devices/audio_output_device_list.h"
#include "playcore/engine/devices/output_device_config.h"
#include "playcore/engine/graph/filter_library.h"
#include "playcore/formats/aac/aac_decode_filter.h"
#include "playcore/formats/dsd/super_cd_splitter.h"
#include "playcore/formats/h264/h264_decoder_filter.h"
#include "playcore/formats/matroska/matroska_splitter.h"
#include "playcore/formats/mp3/mp3_decoder_filter.h"
#include "playcore/formats/mp3/mpeg123_splitter.h"
#include "playcore/formats/mp4/quick_time_splitter.h"
#include "playcore/formats/vorbis/vorbis_decode_filter.h"
#include "playcore/formats/wave/wave_splitter.h"
#include "playcore/video/renderer_setups.h"
#include "playcore/video/video_renderer_message_thread.h"

namespace playcore {
namespace {

// A class of our own, whose object has no reference yet, or one that the library
// of that name may have.
struct FilterRow {
  zenmo::Unknown* (*create)(IUnknown* outer, HRESULT* result) = nullptr;
  const wchar_t* library = nullptr;
  CLSID clsid{};
};

constexpr FilterRow Own(decltype(FilterRow::create) create) { return {.create = create}; }
// Any codec library may stand beside the player core. Ours, in codecs/, has
// two of the classes, D0F0AAB1 and 10136B34, which serve all its formats.
consteval FilterRow Codecs(const char* clsid) {
  return {.library = L"codecs.dll", .clsid = GUID::Parse(clsid)};
}
// A system's own MIDI parser, and its wrapper of the decoders that it has. Debian has neither.
consteval FilterRow Quartz(const char* clsid) {
  return {.library = L"quartz.dll", .clsid = GUID::Parse(clsid)};
}

constexpr FilterRow kSplitters[] = {
    Own(&MPEG123Splitter::CreateInstance),          Own(&MatroskaSplitter::CreateInstance),
    Own(&QuickTimeSplitter::CreateInstance),        Codecs("C35E5024-16AF-48C0-A6B1-A4AC0A128BA9"),
    Codecs("C5DCD889-E8F9-4B11-BBC5-A0E7B0AF556C"), Codecs("51EDA091-9B70-46D2-9E9B-E5520525D249"),
    Codecs("7BF2EC6A-D60C-4B4D-BDED-615D4EF57AF5"), Own(&WaveSplitter::CreateInstance),
    Codecs("D0F0AAB1-5A81-4FEC-82FA-C992AA968389"), Codecs("6325605F-FBF3-4F2B-A807-55C89BFEF858"),
    Codecs("90267EA3-67B6-48DA-AA23-1A5B47CEAEC3"), Codecs("9EE6BBB3-64E2-4DAC-88EF-930FB0AE507D"),
    Codecs("1958BA29-EB56-4EAD-B8BF-0C269BC0A0BA"), Codecs("C721C085-45F1-494F-A8FF-6D62B56A90FD"),
    Codecs("844BFDA1-6E27-4F7E-AB81-EEB1E39D302F"), Own(&SuperCDSplitter::CreateInstance),
    Quartz("D51BD5A2-7548-11CF-A520-0080C77EF58A"),
};

constexpr FilterRow kVideoDecoders[] = {Own(&H264DecoderFilter::CreateInstance)};

constexpr FilterRow kAudioDecoders[] = {
    Own(&MP3DecoderFilter::CreateInstance),         Own(&VorbisDecodeFilter::CreateInstance),
    Own(&AACDecodeFilter::CreateInstance),          Codecs("10136B34-0057-4838-B742-9D30B4A74A10"),
    Codecs("725321B5-41B6-4F6E-8F85-54F523DA5766"), Codecs("88A9F1EA-504E-458E-A34A-3CC46A661352"),
    Codecs("ADC27168-B846-4BCB-AECD-2A3B36C7E8D5"), Codecs("E9D48F16-74C3-4FE5-8374-CF9AD3A0C61F"),
    Codecs("B32F557F-8EB4-45EC-9BD4-CF79607B421D"), Codecs("B05F28E9-5B46-4589-A17A-97CE0291C6C9"),
    Codecs("26AEC026-31FB-40B3-88AB-951776E6A555"), Codecs("507C3769-7FA7-4F21-8679-033D6915AB0D"),
    Quartz("6A08CF80-0E18-11CF-A24D-0020AFD79767"),
};

scoped_refptr<IBaseFilter> MakeFilter(const FilterRow& row, const base::FilePath& folder) {
  if (row.create) {
    HRESULT result = S_OK;
    scoped_refptr<IUnknown> filter(row.create(nullptr, &result)->own_unknown());
    return SUCCEEDED(result) ? zenmo::Query<IBaseFilter>(filter) : nullptr;
  }
  scoped_refptr<IBaseFilter> filter = CreateFilterFromDll(folder.Append(row.library), row.clsid);
  return filter ? filter : CreateFilterFromDll(base::FilePath(row.library), row.clsid);
}

FilterCandidates FromTable(std::span<const FilterRow> table, const base::FilePath& folder) {
  FilterCandidates candidates;
  for (const FilterRow& row : table) {
    candidates.push_back([&row, folder] { return MakeFilter(row, folder); });
  }
  return candidates;
}

}  // namespace

FilterCandidates SplitterCandidates(const base::FilePath& folder) {
  return FromTable(kSplitters, folder);
}

FilterCandidates AudioDecoderCandidates(const base::FilePath& folder) {
  return FromTable(kAudioDecoders, folder);
}

FilterCandidates VideoDecoderCandidates() {
  return FromTable(kVideoDecoders, base::OwnModuleFolder());
}

FilterCandidates RendererCandidates(VideoRendererMessageThread* thread, HWND window) {
  const auto preferred = OutputDeviceConfig::GetInstance()->video_output();
  FilterCandidates candidates;
  for (const RendererChoice& choice : RendererChoices(preferred.renderer, preferred.kind)) {
    candidates.push_back([=] {
      scoped_refptr<IBaseFilter> renderer;
      const bool ready = SUCCEEDED(thread->CreateRenderer(choice.renderer, renderer.Receive())) &&
                         SUCCEEDED(SetUpRenderer(renderer.get(), choice.setup, window));
      return ready ? renderer : nullptr;
    });
  }
  return candidates;
}

FilterCandidates AudioRendererCandidates(const AudioOutputDeviceList* devices, int selected) {
  FilterCandidates candidates;
  auto add = [&](int index) {
    candidates.push_back([devices, index] { return devices->CreateRenderer(index); });
  };
  add(selected);
  for (int i = 0; i < devices->count(); ++i) {
    if (i != selected && !devices->IsNativeDevice(i)) add(i);
  }
  return candidates;
}

FilterCandidates AudioRendererCandidates() {
  return AudioRendererCandidates(AudioOutputDeviceList::GetInstance(),
                                 OutputDeviceConfig::GetInstance()->selected_audio_device());
}

}  // namespace playcore
