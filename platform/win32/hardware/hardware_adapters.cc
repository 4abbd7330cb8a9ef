#include "platform/win32/hardware/hardware_adapters.h"

#include <algorithm>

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
