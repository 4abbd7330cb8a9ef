/*
 * Keeps the process's one list of endpoints and lets one output at a time be open on each. Every
 * request for the list looks for devices again, adds an endpoint for each new device object and
 * updates the presence of all. Opening relies on that presence, so a device that has come back can
 * be opened only after the list has been requested again.
 */
#include "platform/sound/endpoints/endpoint.h"

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>

#include "platform/base/at_exit.h"
#include "platform/sound/endpoints/alsa_card.h"

namespace sound {
namespace {

class EndpointList {
 public:
  std::vector<Endpoint*> Update() {
    std::lock_guard hold(mutex_);
    const std::vector<std::shared_ptr<PcmDevice>> present = FindDevices();
    for (const auto& device : present) {
      // Devices are told apart by address, so a source has to return the same object each time, or
      // its device would get a second endpoint.
      if (std::ranges::count(endpoints_, device.get(), &Endpoint::device) == 0) {
        endpoints_.emplace_back(device, UnusedName(device->name()));
      }
    }
    std::vector<Endpoint*> all;
    for (Endpoint& endpoint : endpoints_) {
      endpoint.set_present(std::ranges::any_of(
          present, [&](const auto& device) { return device.get() == endpoint.device(); }));
      all.push_back(&endpoint);
    }
    return all;
  }

 private:
  std::vector<std::shared_ptr<PcmDevice>> FindDevices() {
    const SoundSetting& setting = GetSoundSetting();
    std::vector<std::shared_ptr<PcmDevice>> devices;
    if (!setting.uses_alsa) {
      devices.push_back(setting.device);
    } else {
      if (!setting.alsa_id.empty() && setting.alsa_id != "default") {
        devices.push_back(Card({setting.alsa_id, setting.device->name()}));
      }
      // If the card named in the setting is listed again under the same id, Card returns the same
      // object, and it stays one endpoint.
      for (const AlsaCardOutput& output : ListAlsaCardOutputs()) devices.push_back(Card(output));
    }
    for (auto& device : AddedPcmDevices()) devices.push_back(std::move(device));
    return devices;
  }

  // The same object when the card is back.
  std::shared_ptr<PcmDevice> Card(const AlsaCardOutput& output) {
    std::shared_ptr<PcmDevice>& card = cards_[output.id];
    if (!card) card = NewAlsaCard(output);
    return card;
  }

  // Hosts choose by name, and a machine may have two cards of a kind.
  std::wstring UnusedName(const std::wstring& wanted) const {
    std::wstring name = wanted;
    // Three devices called "USB" become "USB", "USB (2)" and "USB (3)".
    for (int number = 2; std::ranges::count(endpoints_, name, &Endpoint::name) > 0; ++number) {
      name = wanted + L" (" + std::to_wstring(number) + L")";
    }
    return name;
  }

  std::mutex mutex_;
  // A deque, because adding at its end leaves the existing elements where they are: callers keep
  // pointers to them.
  std::deque<Endpoint> endpoints_;
  std::map<std::string, std::shared_ptr<PcmDevice>> cards_;  // by ALSA's id
};

}  // namespace

std::shared_ptr<PcmOutput> Endpoint::Open(const PcmFormat& format, HRESULT* result) {
  *result = present_ ? kDeviceBusy : kDeviceLost;
  // The exchange lets just one of several simultaneous callers through. Presence is tested first,
  // so that a missing device doesn't leave the endpoint marked as open.
  if (!present_ || open_.exchange(true)) return nullptr;
  std::unique_ptr<PcmOutput> output = OpenOutput(device_.get(), format, result);
  if (!output) {
    open_ = false;
    return nullptr;
  }
  // The output is deleted before the mark is cleared, so the next caller finds the device closed
  // already.
  return {output.release(), [this](PcmOutput* closed) {
            delete closed;
            open_ = false;
          }};
}

std::vector<Endpoint*> GetEndpoints() {
  static EndpointList* const list = base::DeleteLast(new EndpointList);
  return list->Update();
}

}  // namespace sound
