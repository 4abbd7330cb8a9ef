/*
 * Lists the playback devices of ALSA's cards and opens them without any conversion. Every question
 * about a format and every real opening go through the same search for a setup, so what Accepts
 * promises is what Open tries. The device is opened afresh each time and nothing about it is
 * remembered between calls. One-bit audio that the card takes only in 32-bit words is played
 * through a DsdWordOutput, which packs it.
 */
#include "platform/sound/endpoints/alsa_card.h"

#include <algorithm>
#include <optional>

#include "platform/base/encodings.h"
#include "platform/sound/alsa/alsa_output.h"
#include "platform/sound/endpoints/dsd_word_output.h"

namespace sound {
namespace {

// A plug-in without a card behind it claims thousands.
constexpr unsigned kMostChannels = 32;

// Null when the device can't be asked.
snd_pcm_hw_params_t* AllParameters(snd_pcm_t* pcm, snd_pcm_hw_params_t* room) {
  // A null device is let through to here on purpose: callers needn't check whether opening worked,
  // as the answer is then simply no format and no channels.
  return pcm && snd_pcm_hw_params_any(pcm, room) >= 0 ? room : nullptr;
}

// Each choice narrows the next ones: a card may have its widest samples in stereo only.
bool Takes(snd_pcm_t* pcm, const AlsaSetup& setup) {
  const QuietAlsa quiet;
  snd_pcm_hw_params_t* choices;
  snd_pcm_hw_params_alloca(&choices);
  // Only the local set of choices is narrowed and the device stays unconfigured. So FindSetup can
  // ask twice, and Open can go on with the same handle.
  return AllParameters(pcm, choices) &&
         snd_pcm_hw_params_set_access(pcm, choices, SND_PCM_ACCESS_RW_INTERLEAVED) >= 0 &&
         snd_pcm_hw_params_set_format(pcm, choices, setup.format) >= 0 &&
         snd_pcm_hw_params_set_channels(pcm, choices, setup.channels) >= 0 &&
         snd_pcm_hw_params_set_rate(pcm, choices, setup.rate, 0) >= 0;
}

std::optional<AlsaSetup> FindSetup(snd_pcm_t* pcm, const PcmFormat& format) {
  AlsaSetup setup{format.is_one_bit() ? SND_PCM_FORMAT_DSD_U8 : AlsaFormat(format), format.channels,
                  format.frame_rate(), format.silence(), format.speaker_mask()};
  if (Takes(pcm, setup)) return setup;
  // Words hold four bytes of one channel, so the rate must divide by four: 352,800 byte frames a
  // second become 88,200 word frames.
  if (!format.is_one_bit() || setup.rate % DsdWordOutput::kWordBytes != 0) return std::nullopt;
  setup.format = SND_PCM_FORMAT_DSD_U32_BE;
  setup.rate /= DsdWordOutput::kWordBytes;
  return Takes(pcm, setup) ? std::optional(setup) : std::nullopt;
}

class AlsaCard : public PcmDevice {
 public:
  explicit AlsaCard(const AlsaCardOutput& output) : output_(output) {}

  std::wstring name() const override { return output_.name; }

  int channels() const override {
    HRESULT result;
    const AlsaPcm pcm = OpenPcm(&result);
    const QuietAlsa quiet;
    snd_pcm_hw_params_t* choices;
    snd_pcm_hw_params_alloca(&choices);
    unsigned most = 0;
    if (AllParameters(pcm.get(), choices)) snd_pcm_hw_params_get_channels_max(choices, &most);
    // Stays 0 when the card can't be opened or asked.
    return static_cast<int>(std::min(most, kMostChannels));
  }

  bool Accepts(const PcmFormat& format, bool, bool) const override {
    HRESULT result;
    return FindSetup(OpenPcm(&result).get(), format).has_value();
  }

  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    AlsaPcm pcm = OpenPcm(result);
    if (!pcm) return nullptr;
    const std::optional<AlsaSetup> setup = FindSetup(pcm.get(), format);
    if (!setup) {
      *result = E_INVALIDARG;
      return nullptr;
    }
    auto output = NewAlsaOutput(std::move(pcm), *setup, /*is_shared=*/false, result);
    // The output runs at the word rate, while the caller still counts frames of one byte per
    // channel. The wrapper translates between the two.
    if (!output || setup->format != SND_PCM_FORMAT_DSD_U32_BE) return output;
    return std::make_unique<DsdWordOutput>(std::move(output), format.channels);
  }

 private:
  // A song that fades out on the card's shareable device keeps even a question out.
  AlsaPcm OpenPcm(HRESULT* result) const {
    constexpr int kAsItIs =
        SND_PCM_NO_AUTO_RESAMPLE | SND_PCM_NO_AUTO_CHANNELS | SND_PCM_NO_AUTO_FORMAT;
    AlsaPcm pcm = OpenAlsaPcm(output_.id, kAsItIs, result);
    // Tried once more, and only if the device was busy and something made room. Otherwise the
    // first result stands, and the caller sees it.
    if (*result != kDeviceBusy || !MakeRoomOnDevices()) return pcm;
    return OpenAlsaPcm(output_.id, kAsItIs, result);
  }

  const AlsaCardOutput output_;
};

void ListOutputs(snd_ctl_t* control, std::vector<AlsaCardOutput>* outputs) {
  snd_ctl_card_info_t* card;
  snd_ctl_card_info_alloca(&card);
  if (snd_ctl_card_info(control, card) < 0) return;
  const std::string card_id = snd_ctl_card_info_get_id(card);
  const std::string card_name = snd_ctl_card_info_get_name(card);

  snd_pcm_info_t* info;
  snd_pcm_info_alloca(&info);
  // ALSA counts on from the number it is given: -1 asks for the first device, and -1 comes back
  // after the last.
  for (int device = -1; snd_ctl_pcm_next_device(control, &device) >= 0 && device >= 0;) {
    snd_pcm_info_set_device(info, device);
    snd_pcm_info_set_subdevice(info, 0);
    snd_pcm_info_set_stream(info, SND_PCM_STREAM_PLAYBACK);
    if (snd_ctl_pcm_info(control, info) < 0) continue;  // an input
    // The id names the card by its text id and not by its number, which may change when another
    // card is unplugged.
    outputs->push_back({"hw:CARD=" + card_id + ",DEV=" + std::to_string(device),
                        base::UTF8ToWide(card_name + ", " + snd_pcm_info_get_name(info))});
  }
}

}  // namespace

// ALSA's hints name these devices only where its configuration says so: the cards are asked.
std::vector<AlsaCardOutput> ListAlsaCardOutputs() {
  const QuietAlsa quiet;
  std::vector<AlsaCardOutput> outputs;
  for (int card = -1; snd_card_next(&card) >= 0 && card >= 0;) {
    snd_ctl_t* control = nullptr;
    // A card that can't be opened, perhaps because it has just gone, is left out and the rest are
    // still listed.
    if (snd_ctl_open(&control, ("hw:" + std::to_string(card)).c_str(), 0) < 0) continue;
    ListOutputs(control, &outputs);
    snd_ctl_close(control);
  }
  return outputs;
}

std::shared_ptr<PcmDevice> NewAlsaCard(const AlsaCardOutput& output) {
  return std::make_shared<AlsaCard>(output);
}

}  // namespace sound
