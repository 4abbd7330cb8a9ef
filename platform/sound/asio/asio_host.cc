/*
 * Keeps one table of named ASIO drivers for the process and passes the host's calls to the one
 * that is loaded. Sound endpoints enter the table when names are listed or a driver is added;
 * loading only searches it. Init, start and stop answer ASE_NotPresent while nothing is loaded.
 */
#include "platform/sound/asio/asio_host.h"

#include <algorithm>
#include <functional>
#include <mutex>

#include "platform/base/at_exit.h"
#include "platform/base/encodings.h"
#include "platform/sound/asio/endpoint_driver.h"

namespace {

constexpr size_t kLongestName = 31;

// `length` must be at least 3. At 31, a longer name keeps 28 characters before the dots.
std::wstring Cut(const std::wstring& name, size_t length) {
  return name.size() <= length ? name : name.substr(0, length - 3) + L"...";
}

struct Drivers {
  // The endpoints are then the older table, and outlive their drivers.
  Drivers() { AddNewEndpoints(); }

  struct Entry {
    std::string name;
    // Runs at each loading: an endpoint gets a new driver, while an added driver is the same
    // object each time.
    std::function<std::shared_ptr<AsioDriver>()> load;
  };

  void Add(const std::wstring& wanted, std::function<std::shared_ptr<AsioDriver>()> load) {
    std::string name = base::WideToUTF8(Cut(wanted, kLongestName));
    // Names must differ, since drivers are found by name. The second of a kind ends in " (2)", and
    // its own part is cut to 27 characters to leave room for that.
    for (int number = 2; std::ranges::count(entries, name, &Entry::name) > 0; ++number) {
      const std::wstring suffix = L" (" + std::to_wstring(number) + L")";
      name = base::WideToUTF8(Cut(wanted, kLongestName - suffix.size()) + suffix);
    }
    entries.push_back({name, std::move(load)});
  }

  void AddNewEndpoints() {
    const std::vector<sound::Endpoint*> all = sound::GetEndpoints();
    // Goes on where the last call stopped, which relies on new endpoints joining the list at its
    // end.
    for (; endpoints < all.size(); ++endpoints) {
      sound::Endpoint* endpoint = all[endpoints];
      Add(endpoint->name(),
          [endpoint] { return std::make_shared<sound::EndpointDriver>(endpoint); });
    }
  }

  std::mutex mutex;
  std::vector<Entry> entries;
  size_t endpoints = 0;  // those that have an entry
  std::shared_ptr<AsioDriver> loaded;
};

Drivers& AllDrivers() {
  static Drivers* const drivers = base::DeleteLast(new Drivers);
  return *drivers;
}

AsioDriver* Loaded() { return AllDrivers().loaded.get(); }

}  // namespace

std::vector<std::string> GetAsioDriverNames() {
  Drivers& drivers = AllDrivers();
  std::lock_guard hold(drivers.mutex);
  drivers.AddNewEndpoints();
  std::vector<std::string> names;
  for (const Drivers::Entry& entry : drivers.entries) names.push_back(entry.name);
  return names;
}

AsioDriver* LoadAsioDriver(const std::string& name) {
  Drivers& drivers = AllDrivers();
  std::lock_guard hold(drivers.mutex);
  const auto entry = std::ranges::find(drivers.entries, name, &Drivers::Entry::name);
  // An unknown name also unloads the current driver. A new driver is made before the old one is
  // let go.
  drivers.loaded = entry == drivers.entries.end() ? nullptr : entry->load();
  return drivers.loaded.get();
}

void ReleaseAsioDriver() { AllDrivers().loaded = nullptr; }

ASIOError ASIOInit(const ASIODriverInfo*) {
  return Loaded() && Loaded()->init() ? ASE_OK : ASE_NotPresent;
}

ASIOError ASIOStart() { return Loaded() ? Loaded()->start() : ASE_NotPresent; }

ASIOError ASIOStop() { return Loaded() ? Loaded()->stop() : ASE_NotPresent; }

int AddAsioDriver(const std::wstring& name, std::shared_ptr<AsioDriver> driver) {
  Drivers& drivers = AllDrivers();
  std::lock_guard hold(drivers.mutex);
  drivers.AddNewEndpoints();
  // The entry shares ownership, so the driver outlasts its release by the host.
  drivers.Add(name, [driver] { return driver; });
  // The index matches the list of GetAsioDriverNames and stays valid, since entries are only
  // appended.
  return static_cast<int>(drivers.entries.size()) - 1;
}
