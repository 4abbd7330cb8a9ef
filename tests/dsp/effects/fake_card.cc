#include "tests/dsp/effects/fake_card.h"

#define PIC  // ALSA's plug-ins are shared libraries
#include <alsa/asoundlib.h>
#include <alsa/control_external.h>

#include <algorithm>
#include <string>

#include "platform/base/native_library.h"

namespace {

enum Key { kVolume, kSwitch, kKeyCount };

FakeCard card;
constexpr unsigned kLevels[] = {SND_CTL_TLVT_DB_SCALE, 8, static_cast<unsigned>(-5000), 50};

int List(snd_ctl_ext_t*, unsigned key, snd_ctl_elem_id_t* id) {
  const char* kind = key == kVolume ? " Playback Volume" : " Playback Switch";
  snd_ctl_elem_id_set_interface(id, SND_CTL_ELEM_IFACE_MIXER);
  snd_ctl_elem_id_set_name(id, (std::string(card.name) + kind).c_str());
  return 0;
}

snd_ctl_ext_key_t Find(snd_ctl_ext_t*, const snd_ctl_elem_id_t* id) {
  return std::string_view(snd_ctl_elem_id_get_name(id)).ends_with("Volume") ? kVolume : kSwitch;
}

int Describe(snd_ctl_ext_t*, snd_ctl_ext_key_t key, int* type, unsigned* access, unsigned* count) {
  *type = key == kVolume ? SND_CTL_ELEM_TYPE_INTEGER : SND_CTL_ELEM_TYPE_BOOLEAN;
  *access = SND_CTL_EXT_ACCESS_READWRITE;
  if (key == kVolume && card.tells_levels) *access |= SND_CTL_EXT_ACCESS_TLV_READ;
  *count = key == kVolume ? 2 : 1;
  return 0;
}

int Range(snd_ctl_ext_t*, snd_ctl_ext_key_t, long* lowest, long* highest, long* step) {
  *lowest = 0;
  *highest = 100;
  *step = 1;
  return 0;
}

int Read(snd_ctl_ext_t*, snd_ctl_ext_key_t key, long* values) {
  if (key == kVolume) std::ranges::copy(card.steps, values);
  if (key == kSwitch) *values = card.on;
  return 0;
}

int Write(snd_ctl_ext_t*, snd_ctl_ext_key_t key, long* values) {
  if (key == kVolume) card.steps = {values[0], values[1]};
  if (key == kSwitch) card.on = *values != 0;
  return 1;
}

}  // namespace

ZENMO_EXPORT FakeCard* GetFakeCard() { return &card; }

#pragma GCC visibility push(default)
extern "C" {

SND_CTL_PLUGIN_DEFINE_FUNC(fake) {
  static snd_ctl_ext_callback_t callbacks;
  callbacks.close = [](snd_ctl_ext_t* control) { delete control; };
  callbacks.elem_count = [](snd_ctl_ext_t*) -> int { return kKeyCount; };
  callbacks.elem_list = &List;
  callbacks.find_elem = &Find;
  callbacks.get_attribute = &Describe;
  callbacks.get_integer_info = &Range;
  callbacks.read_integer = &Read;
  callbacks.write_integer = &Write;

  auto* control = new snd_ctl_ext_t{};
  control->version = SND_CTL_EXT_VERSION;
  control->poll_fd = -1;
  control->callback = &callbacks;
  control->tlv.p = kLevels;
  const int result = snd_ctl_ext_create(control, name, mode);
  *handlep = control->handle;
  return result;
}
SND_CTL_PLUGIN_SYMBOL(fake)

}  // extern "C"
#pragma GCC visibility pop
