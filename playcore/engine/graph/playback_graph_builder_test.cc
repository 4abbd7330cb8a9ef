#include "playcore/engine/graph/playback_graph_builder.h"

#include <gmock/gmock.h>

#include "platform/graph/base_input_pin.h"
#include "platform/graph/base_output_pin.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/common/media_error_reporter.h"
#include "playcore/engine/graph/pins.h"
#include "playcore/formats/splitter/splitter_faces.h"
#include "playcore/include/dsd_media_type.h"
#include "playcore/sources/media_source.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

using base_classes_port::BaseFilter;
using testing::ElementsAre;

MediaType Audio(const GUID& subtype, int channels = 2) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = subtype;
  type.format_type = FORMAT_WaveFormatEx;
  auto* wave = type.AllocateFormat<WAVEFORMATEX>();
  *wave = {1, static_cast<WORD>(channels), 44100, 176400, 4, 16, 0};
  return type;
}
const MediaType kPcm = Audio(MEDIASUBTYPE_PCM);
const MediaType kDsd = Audio(MEDIASUBTYPE_DSD);
const MediaType kCompressed = Audio(SubtypeOfTag(0x55));
const MediaType kVideo = [] {
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  return type;
}();

struct Recipe {
  std::vector<MediaType> accepts;               // by its one input; none accepts all
  std::vector<std::vector<MediaType>> outputs;  // what each output pin offers
  bool only_relaxed = false;
};

// A filter that does nothing but connect.
class FakeFilter : public zenmo::ImplementsOn<BaseFilter, IMediaTypeDetecting> {
 public:
  explicit FakeFilter(Recipe recipe)
      : ImplementsOn("fake", nullptr, &lock_, GUID_NULL, nullptr),
        recipe_(std::move(recipe)),
        input_(this) {
    for (const auto& types : recipe_.outputs) {
      outputs_.push_back(std::make_unique<OutputPin>(this, types));
    }
  }

  int GetPinCount() override { return 1 + static_cast<int>(outputs_.size()); }
  base_classes_port::BasePin* GetPin(int index) override {
    if (index == 0) return &input_;
    return index < GetPinCount() ? outputs_[index - 1].get() : nullptr;
  }
  HRESULT SetDetecting(bool detecting) override {
    detecting_ = detecting;
    return S_OK;
  }
  bool IsDetecting() override { return detecting_; }

 private:
  class InputPin : public base_classes_port::BaseInputPin {
   public:
    explicit InputPin(FakeFilter* filter)
        : BaseInputPin("in", filter, &filter->lock_, nullptr, L""), owner_(filter) {}
    HRESULT CheckMediaType(const MediaType* type) override {
      if (owner_->recipe_.only_relaxed && owner_->detecting_) return S_FALSE;
      const auto& accepts = owner_->recipe_.accepts;
      bool accepted = accepts.empty() || std::ranges::any_of(accepts, [type](const MediaType& t) {
                        return t.subtype == type->subtype;
                      });
      return accepted ? S_OK : S_FALSE;
    }
    HRESULT CompleteConnect(IPin* partner) override {
      zenmo::Query<IAsyncReader>(partner);  // as a splitter does
      return BaseInputPin::CompleteConnect(partner);
    }

   private:
    FakeFilter* const owner_;
  };

  class OutputPin : public base_classes_port::BaseOutputPin {
   public:
    OutputPin(FakeFilter* filter, std::vector<MediaType> types)
        : BaseOutputPin("out", filter, &filter->lock_, nullptr, L""), types_(std::move(types)) {}
    HRESULT CheckMediaType(const MediaType* type) override {
      return std::ranges::find(types_, *type) != types_.end() ? S_OK : S_FALSE;
    }
    HRESULT GetMediaType(int position, MediaType* out) override {
      if (position >= static_cast<int>(types_.size())) return VFW_S_NO_MORE_ITEMS;
      *out = types_[position];
      return S_OK;
    }
    HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override {
      requested->count = 1;
      requested->size = 4096;
      AllocatorProperties actual;
      return allocator->SetProperties(requested, &actual);
    }

   private:
    const std::vector<MediaType> types_;
  };

  base::Lock lock_;
  const Recipe recipe_;
  InputPin input_;
  std::vector<std::unique_ptr<OutputPin>> outputs_;
  bool detecting_ = true;
};

FilterCandidate Candidate(Recipe recipe) {
  return [recipe]() -> scoped_refptr<IBaseFilter> { return zenmo::Make<FakeFilter>(recipe); };
}
const FilterCandidate kCannotBeMade = [] { return scoped_refptr<IBaseFilter>(); };

Recipe Splitter(std::vector<std::vector<MediaType>> outputs) { return {{}, std::move(outputs)}; }
Recipe Renderer(std::vector<MediaType> accepts) { return {std::move(accepts), {}}; }

// The name of the filter behind each output, from the source on.
std::vector<std::wstring> Chain(IFilterGraph* graph) {
  std::vector<std::wstring> names;
  scoped_refptr<IBaseFilter> filter;
  graph->FindFilterByName(kSourceFilter, filter.Receive());
  while (filter) {
    FilterInfo info;
    filter->QueryFilterInfo(&info);
    names.push_back(info.name);
    scoped_refptr<IPin> next;
    for (const auto& pin : EnumeratePins(filter.get(), HasDirection(PinDirection::kOutput))) {
      if (!next) pin->ConnectedTo(next.Receive());
    }
    PinInfo pin_info;
    if (next) next->QueryPinInfo(&pin_info);
    filter = pin_info.filter;
  }
  return names;
}

size_t FilterCount(IFilterGraph* graph) {
  scoped_refptr<IEnumFilters> filters;
  graph->EnumFilters(filters.Receive());
  scoped_refptr<IBaseFilter> filter;
  size_t count = 0;
  while (filters->Next(1, filter.Receive(), nullptr) == S_OK) ++count;
  return count;
}

class PlaybackGraphBuilderTest : public testing::Test {
 protected:
  HRESULT Build(FilterCandidates splitters, FilterCandidates decoders, FilterCandidates renderers,
                bool pitch = false) {
    builder_.emplace(FilterCandidateLists{[splitters] { return splitters; },
                                          [decoders] { return decoders; },
                                          [renderers] { return renderers; }});
    source_ = CreateMediaSourceFromStream(zenmo::Make<MemoryStream>("0123", 4).get());
    HRESULT result = builder_->Build(source_.get(), GetASPManager(), pitch);
    if (IFilterGraph* graph = builder_->graph()) {
      EXPECT_EQ(FilterCount(graph), Chain(graph).size()) << "a filter was left behind";
    }
    return result;
  }

  scoped_refptr<MediaSource> source_;
  std::optional<PlaybackGraphBuilder> builder_;
};

TEST_F(PlaybackGraphBuilderTest, ConnectsWhatEachTrackNeeds) {
  const Recipe decoder{{kCompressed}, {{kPcm}}};
  const Recipe refuses = Renderer({kVideo});
  const struct {
    const char* what;
    FilterCandidates splitters;
    FilterCandidates renderers;
    std::vector<std::wstring> chain;
  } cases[] = {
      {"PCM",
       {Candidate(Splitter({{kPcm}}))},
       {Candidate(Renderer({kPcm}))},
       {kSourceFilter, kMediaSplitter, kASPFilter, kAudioRenderer}},
      {"compressed sound",
       {Candidate(Splitter({{kCompressed}}))},
       {Candidate(Renderer({kPcm}))},
       {kSourceFilter, kMediaSplitter, kDecoder, kASPFilter, kAudioRenderer}},
      {"a splitter that refuses strict detection",
       {kCannotBeMade, Candidate({{}, {}}), Candidate({{}, {{kPcm}}, true})},
       {Candidate(Renderer({kPcm}))},
       {kSourceFilter, kMediaSplitter, kASPFilter, kAudioRenderer}},
      {"only the last renderer takes it",
       {Candidate(Splitter({{kPcm}}))},
       {kCannotBeMade, Candidate(refuses), Candidate(Renderer({kPcm}))},
       {kSourceFilter, kMediaSplitter, kASPFilter, kAudioRenderer}},
      {"two sound tracks",
       {Candidate(Splitter({{kCompressed}, {kPcm}}))},
       {Candidate(Renderer({kPcm}))},
       {kSourceFilter, kMediaSplitter, kDecoder, kStreamSelector, kASPFilter, kAudioRenderer}},
      {"one-bit sound for a renderer that takes it",
       {Candidate(Splitter({{kDsd, kPcm}}))},
       {Candidate(Renderer({kDsd, kPcm}))},
       {kSourceFilter, kMediaSplitter, kAudioRenderer}},
      {"one-bit sound for one that doesn't",
       {Candidate(Splitter({{kDsd, kPcm}}))},
       {Candidate(Renderer({kPcm}))},
       {kSourceFilter, kMediaSplitter, kASPFilter, kAudioRenderer}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_EQ(Build(c.splitters, {Candidate(decoder)}, c.renderers), S_OK);
    EXPECT_EQ(Chain(builder_->graph()), c.chain);
  }
}

TEST_F(PlaybackGraphBuilderTest, PutsThePitchFilterWhereThereAreSamples) {
  // The pitch filter takes it, the processing doesn't.
  MediaType without_rate = kPcm;
  without_rate.Format<WAVEFORMATEX>()->nSamplesPerSec = 0;
  const struct {
    const char* what;
    std::vector<MediaType> track;
    bool decodes;
  } cases[] = {{"PCM", {kPcm}, false},
               {"compressed sound", {kCompressed}, true},
               {"one-bit sound, which the renderer would take", {kDsd, kPcm}, false},
               {"a first chain that doesn't connect", {without_rate, kCompressed}, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_EQ(Build({Candidate(Splitter({c.track}))}, {Candidate({{kCompressed}, {{kPcm}}})},
                    {Candidate(Renderer({kDsd, kPcm}))}, /*pitch=*/true),
              S_OK);
    std::vector<std::wstring> chain{kSourceFilter, kMediaSplitter, kPitchFilter, kASPFilter,
                                    kAudioRenderer};
    if (c.decodes) chain.insert(chain.begin() + 2, kDecoder);
    EXPECT_EQ(Chain(builder_->graph()), chain);
  }
}

TEST_F(PlaybackGraphBuilderTest, SaysWhyItFailed) {
  std::vector<int> events;
  auto connection = MediaErrorReporter::GetInstance()->Connect(
      [&events](intptr_t, int event, uint32_t, int) { events.push_back(event); });
  const FilterCandidate plays = Candidate(Renderer({kPcm}));
  const struct {
    const char* what;
    Recipe splitter;
    FilterCandidates renderers;
    HRESULT result;
    std::vector<int> events;
  } cases[] = {
      {"no splitter", {{kPcm}, {{kPcm}}}, {plays}, VFW_E_UNKNOWN_FILE_TYPE, {}},
      {"no decoder", Splitter({{kCompressed}}), {plays}, VFW_E_UNKNOWN_FILE_TYPE, {}},
      {"no decoder for one of two tracks", Splitter({{kPcm}, {kCompressed}}), {plays}, E_FAIL, {}},
      {"three sound tracks",
       Splitter({{kPcm}, {kPcm}, {kPcm}}),
       {plays},
       VFW_E_UNSUPPORTED_AUDIO,
       {}},
      {"nothing to play", Splitter({{MediaType()}}), {plays}, E_FAIL, {}},
      {"no decoder for the pictures", Splitter({{kPcm}, {kVideo}}), {plays}, E_FAIL, {}},
      {"no renderer can be made", Splitter({{kPcm}}), {kCannotBeMade}, E_FAIL, {kNoAudioDevice}},
      {"no renderer connects", Splitter({{kPcm}}), {Candidate(Renderer({kVideo}))}, E_FAIL, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    events.clear();
    EXPECT_EQ(Build({Candidate(c.splitter)}, {}, c.renderers), c.result);
    EXPECT_EQ(events, c.events);
    EXPECT_EQ(builder_->graph(), nullptr);
  }
}

TEST_F(PlaybackGraphBuilderTest, ConnectsAnotherRenderer) {
  bool is_there = true;
  scoped_refptr<IBaseFilter> last_made;
  const FilterCandidate candidate = [&] {
    last_made = is_there ? Candidate(Renderer({kPcm}))() : nullptr;
    return last_made;
  };
  ASSERT_EQ(Build({Candidate(Splitter({{kPcm}}))}, {}, {candidate}), S_OK);
  const scoped_refptr<IBaseFilter> before = last_made;
  ASSERT_EQ(builder_->ReconnectAudioRenderer(), S_OK);
  EXPECT_EQ(builder_->Find<IBaseFilter>(kAudioRenderer), last_made);
  EXPECT_NE(last_made, before);
  EXPECT_THAT(Chain(builder_->graph()),
              ElementsAre(kSourceFilter, kMediaSplitter, kASPFilter, kAudioRenderer));
  is_there = false;
  EXPECT_EQ(builder_->ReconnectAudioRenderer(), E_FAIL);
  EXPECT_EQ(builder_->ReconnectAudioRenderer(), E_FAIL);
}

TEST_F(PlaybackGraphBuilderTest, ProcessesOneBitSoundWhenAnotherRendererTakesItAsPcm) {
  std::vector<MediaType> taken{kDsd, kPcm};
  const FilterCandidate candidate = [&taken] { return Candidate(Renderer(taken))(); };
  ASSERT_EQ(Build({Candidate(Splitter({{kDsd, kPcm}}))}, {}, {candidate}), S_OK);
  EXPECT_THAT(Chain(builder_->graph()), ElementsAre(kSourceFilter, kMediaSplitter, kAudioRenderer));
  taken = {kPcm};
  for (int change = 0; change < 2; ++change) {
    ASSERT_EQ(builder_->ReconnectAudioRenderer(), S_OK);
    EXPECT_THAT(Chain(builder_->graph()),
                ElementsAre(kSourceFilter, kMediaSplitter, kASPFilter, kAudioRenderer));
  }
}

TEST_F(PlaybackGraphBuilderTest, ReadsEachCandidateFromTheStart) {
  // The first one leaves the stream at its end.
  const FilterCandidate reads_all = [this]() -> scoped_refptr<IBaseFilter> {
    source_->stream()->Seek(4);
    return zenmo::Make<FakeFilter>(Recipe{{kPcm}, {}});
  };
  ASSERT_EQ(Build({reads_all, Candidate(Splitter({{kPcm}}))}, {}, {Candidate(Renderer({kPcm}))}),
            S_OK);
  int64_t position = -1;
  source_->stream()->GetPosition(&position);
  EXPECT_EQ(position, 0);
}

}  // namespace
}  // namespace playcore
