#include "playcore/formats/dsd/super_cd_splitter.h"

#include "platform/graph/pcm_type.h"
#include "playcore/formats/dsd/super_cd_container.h"
#include "playcore/include/dsd_media_type.h"

namespace playcore {
namespace {

constexpr SplitterFormat kFormat = {"SuperCDSplitter", "SuperCDSplitterOutputPin", GUID_NULL,
                                    MakeContainer<SuperCDContainer>};

class SuperCDOutputPin : public BaseSplitterOutputPin {
 public:
  SuperCDOutputPin(std::vector<MediaType> types, BaseSplitter* filter, base::Lock* lock)
      : BaseSplitterOutputPin(std::move(types), kFormat.pin_name, filter, lock,
                              SuperCDDecoder::kStreamNumber, nullptr) {}

  // The partner's choice of type decides what the packets hold.
  HRESULT CompleteConnect(IPin* partner) override {
    const HRESULT result = BaseSplitterOutputPin::CompleteConnect(partner);
    if (SUCCEEDED(result) && container()) {
      container()->set_dsd_output(current_type().subtype == MEDIASUBTYPE_DSD);
    }
    return result;
  }

  // Of the file, also when its samples leave as PCM.
  HRESULT GetBitRate(int32_t* bits_per_second) override {
    if (!bits_per_second || !container()) return E_POINTER;
    *bits_per_second = container()->bitRate;
    return S_OK;
  }

 private:
  // Null once the source is disconnected: whoever holds the pin may still ask it.
  SuperCDContainer* container() const {
    return static_cast<SuperCDContainer*>(splitter()->container());
  }
};

// More than two channels say where they sound. The sub-format is that of PCM
// for one-bit samples too.
void NameSpeakers(MediaType* type) {
  const WORD channels = type->Format<WAVEFORMATEX>()->nChannels;
  if (channels < 3 || channels > 6) return;
  *type = WithSpeakers(*type, SpeakerMask(channels));
  type->Format<WAVEFORMATEXTENSIBLE>()->SubFormat = KSDATAFORMAT_SUBTYPE_IEEE_FLOAT;
}

}  // namespace

SuperCDSplitter::SuperCDSplitter(IUnknown* outer, HRESULT* result)
    : StreamSplitter(kFormat, outer, result) {}

zenmo::Unknown* SuperCDSplitter::CreateInstance(IUnknown* outer, HRESULT* result) {
  return new SuperCDSplitter(outer, result);
}

HRESULT SuperCDSplitter::CreateOutputPins() {
  std::vector<scoped_refptr<Track>> tracks;
  if (!container()->GetTracks(tracks)) return kUnrecognised;
  std::vector<MediaType> types;
  for (const auto& track : tracks) {
    types.push_back(track->media_types.front());
    NameSpeakers(&types.back());
  }
  AddOutputPin(std::make_unique<SuperCDOutputPin>(std::move(types), this, lock()));
  return S_OK;
}

}  // namespace playcore
