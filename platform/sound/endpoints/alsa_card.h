// The outputs of ALSA's cards, with no mixer, conversion or resampler before them.
#pragma once

#include "platform/sound/pcm_device.h"

namespace sound {

struct AlsaCardOutput {
  std::string id;  // "hw:CARD=PCH,DEV=0": it stays when the cards get other numbers
  std::wstring name;
};
// Each output of each card that is there now.
std::vector<AlsaCardOutput> ListAlsaCardOutputs();

// Each question opens the card, so one that is busy or gone takes no format and has no
// channels. One-bit audio goes as DSD_U8 or DSD_U32_BE, whichever it takes.
std::shared_ptr<PcmDevice> NewAlsaCard(const AlsaCardOutput& output);

}  // namespace sound
