/*
 * Makes devices from ALSA names and lists the cards that streams can share. A device holds only
 * names until Open, which sends the id through ALSA's converter, opens a PCM and hands it over to
 * a new output. The default device wraps such a device and a silent one, and two atomic flags
 * decide between them, so that threads may open it at the same time.
 */
#include "platform/sound/alsa/alsa_device.h"

#include <algorithm>
#include <atomic>

#include "platform/base/encodings.h"
#include "platform/base/logging.h"
#include "platform/sound/alsa/alsa_output.h"
#include "platform/sound/alsa/quiet_alsa.h"
#include "platform/sound/silent_device.h"

namespace sound {
namespace {

class AlsaDevice : public PcmDevice {
 public:
  AlsaDevice(const std::string& id, const std::wstring& name) : id_(id), name_(name) {}

  std::wstring name() const override { return name_; }

  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    // Sets `result` on failure too, so the early return leaves the reason for the caller.
    AlsaPcm pcm = OpenAlsaPcm(ConvertingAlsaId(id_), 0, result);
    if (!pcm) return nullptr;
    const AlsaSetup setup{AlsaFormat(format), format.channels, format.sample_rate, format.silence(),
                          format.speaker_mask()};
    return NewAlsaOutput(std::move(pcm), setup, /*is_shared=*/true, result);
  }

 private:
  const std::string id_;
  const std::wstring name_;
};

class AlsaOrSilentDevice : public PcmDevice {
 public:
  std::wstring name() const override { return alsa_.name(); }

  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    std::unique_ptr<PcmOutput> output = alsa_.Open(format, result);
    // A busy device exists, so it counts as well, though this call returns null. The flag is never
    // cleared.
    if (output || *result == kDeviceBusy) was_there_ = true;
    if (was_there_) return output;
    // exchange returns the old value, so of several threads that arrive together just one writes
    // the warning.
    if (!told_of_silence_.exchange(true)) {
      LOG(WARNING) << "There is no sound device: playing in silence";
    }
    return silence_.Open(format, result);
  }

 private:
  AlsaDevice alsa_{"default", L"Default"};
  SilentDevice silence_;
  std::atomic<bool> was_there_{false};
  std::atomic<bool> told_of_silence_{false};
};

}  // namespace

// The quotes keep a comma in the id from splitting it into two arguments: `plughw:0,0` becomes
// `plug:"plughw:0,0"`. Quotes inside are escaped, so `plug:"card"` becomes `plug:"plug:\"card\""`.
std::string ConvertingAlsaId(const std::string& id) {
  std::string quoted;
  for (const char c : id) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return "plug:\"" + quoted + "\"";
}

std::shared_ptr<PcmDevice> NewAlsaDevice(const std::string& id, const std::wstring& name) {
  return std::make_shared<AlsaDevice>(id, name);
}

std::shared_ptr<PcmDevice> NewAlsaOrSilentDevice() {
  return std::make_shared<AlsaOrSilentDevice>();
}

std::vector<std::shared_ptr<PcmDevice>> FurtherAlsaDevices() {
  std::vector<std::shared_ptr<PcmDevice>> devices;
  for (const SharedAlsaDevice& card : ListSharedAlsaDevices("Output")) {
    devices.push_back(NewAlsaDevice(card.id, card.name));
  }
  return devices;
}

std::vector<SharedAlsaDevice> ListSharedAlsaDevices(const std::string& direction) {
  const QuietAlsa quiet;
  std::vector<SharedAlsaDevice> devices;
  void** hints = nullptr;
  // No list has been allocated then, so there is nothing to free.
  if (snd_device_name_hint(-1, "pcm", &hints) < 0) return devices;
  // ALSA returns a string that the caller must free, or null when the hint lacks the key, which
  // becomes empty text here.
  auto text = [](const void* hint, const char* key) {
    char* value = snd_device_name_get_hint(hint, key);
    const std::string copy = value ? value : "";
    free(value);
    return copy;
  };
  for (void** hint = hints; *hint; ++hint) {
    const std::string id = text(*hint, "NAME");
    const std::string only = text(*hint, "IOID");  // empty for both directions
    // A card has many names in this list, one for each way to reach it. Only its sysdefault entry
    // passes, so it turns up once.
    if (!id.starts_with("sysdefault:") || (!only.empty() && only != direction)) continue;
    std::string name = text(*hint, "DESC");
    // Keeps the first line: "Shared\nDefault Audio Device" becomes "Shared". Without a line break
    // find returns npos, the largest size, and the name stays whole.
    name.resize(std::min(name.size(), name.find('\n')));
    devices.push_back({id, base::UTF8ToWide(name)});
  }
  snd_device_name_free_hint(hints);
  return devices;
}

}  // namespace sound
