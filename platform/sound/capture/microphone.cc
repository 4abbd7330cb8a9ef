/*
 * Turns the MICROPHONE setting into a list of microphones whose presence is asked anew at each
 * call. The constructor picks the first one and remembers whether ALSA's cards follow it;
 * GetPresent appends those cards and then whatever AddMicrophone has registered. That registry is
 * shared by the whole process and guarded by its own mutex.
 */
#include "platform/sound/capture/microphone.h"

#include <mutex>

#include "platform/base/at_exit.h"
#include "platform/base/encodings.h"
#include "platform/base/settings.h"
#include "platform/sound/capture/alsa_microphone.h"
#include "platform/sound/capture/file_microphone.h"
#include "platform/sound/capture/silent_microphone.h"

namespace sound {
namespace {

struct Added {
  std::mutex mutex;
  std::vector<std::shared_ptr<Microphone>> microphones;
};

Added& AddedByTests() {
  static Added* const added = base::DeleteLast(new Added);
  return *added;
}

}  // namespace

MicrophoneList::MicrophoneList() {
  const std::string setting = base::GetSetting("MICROPHONE", "");
  if (setting == "null") {
    first_ = std::make_shared<SilentMicrophone>();
  } else if (setting.starts_with("file:")) {
    first_ = std::make_shared<FileMicrophone>(base::FilePath::FromUTF8(setting.substr(5)));
  } else {
    // "alsa:hw:1" gives the id "hw:1". A bare "alsa:", an empty setting and an unknown one all
    // give "default".
    const bool names_device = setting.starts_with("alsa:") && setting != "alsa:";
    const std::string id = names_device ? setting.substr(5) : "default";
    first_ = NewAlsaMicrophone(id, base::UTF8ToWide(id));
    uses_alsa_ = true;
  }
}

std::vector<std::shared_ptr<Microphone>> MicrophoneList::GetPresent() const {
  std::vector<std::shared_ptr<Microphone>> present;
  if (first_->IsPresent()) present.push_back(first_);
  if (uses_alsa_) {
    for (auto& card : AlsaCardMicrophones()) present.push_back(std::move(card));
  }
  Added& added = AddedByTests();
  std::lock_guard hold(added.mutex);
  // These are asked under the lock, so their IsPresent must not add a microphone or drop a handle:
  // either would wait for the same mutex.
  for (const auto& microphone : added.microphones) {
    if (microphone->IsPresent()) present.push_back(microphone);
  }
  return present;
}

std::shared_ptr<void> AddMicrophone(std::shared_ptr<Microphone> microphone) {
  Added& added = AddedByTests();
  std::lock_guard hold(added.mutex);
  added.microphones.push_back(microphone);
  // The deleter holds a reference of its own, so the microphone lives at least as long as the
  // handle.
  return std::shared_ptr<void>(microphone.get(), [&added, microphone](void*) {
    std::lock_guard hold(added.mutex);
    std::erase(added.microphones, microphone);
  });
}

}  // namespace sound
