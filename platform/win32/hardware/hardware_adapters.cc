#include "platform/win32/hardware/hardware_adapters.h"

#include <algorithm>
#include <filesystem>
#include <string>

#include "platform/base/encodings.h"
#include "platform/base/files.h"

std::vector<NetworkAdapter> SelectHardwareAdapters(std::vector<NetworkAdapter> adapters,
                                                   const base::FilePath& sysfs) {
  // Some tunnels have an address of zeros.
  std::erase_if(adapters, [](const NetworkAdapter& adapter) {
    return adapter.is_loopback() ||
           std::ranges::all_of(adapter.hardware_address, [](uint8_t byte) { return byte == 0; });
  });
  std::ranges::sort(adapters, {}, &NetworkAdapter::index);
  std::ranges::stable_partition(adapters, [&sysfs](const NetworkAdapter& adapter) {
    return base::PathExists(
        sysfs.Append(L"class/net/" + base::UTF8ToWide(adapter.name) + L"/device"));
  });
  return adapters;
}

bool IsPhysicalAdapter(const NetworkAdapter& adapter, const base::FilePath& sysfs) {
  constexpr std::string_view kEthernet = "1\n";
  const base::FilePath entry = sysfs.Append(L"class/net/" + base::UTF8ToWide(adapter.name));
  std::string type;
  if (!base::ReadFileToString(entry.Append(L"type"), &type) || type != kEthernet ||
      base::PathExists(entry.Append(L"wireless")) || base::PathExists(entry.Append(L"phy80211"))) {
    return false;
  }
  // The entry links to "../../devices/pci0000:00/0000:00:19.0/net/eth0" or the like.
  std::error_code error;
  const std::string buses = std::filesystem::read_symlink(entry.AsUTF8(), error).parent_path();
  return buses.find("/pci") != buses.npos && buses.find("/usb") == buses.npos;
}
