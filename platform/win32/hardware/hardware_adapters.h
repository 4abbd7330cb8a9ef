// The network adapters by which a machine is recognised.
#pragma once

#include <vector>

#include "platform/base/file_path.h"
#include "platform/win32/adapters.h"

// Those of `adapters` that have a hardware address, without loopback; one that is switched
// off counts. Real devices come first, since a virtual adapter gets a new address at every
// boot; then the order is that of their index.
std::vector<NetworkAdapter> SelectHardwareAdapters(
    std::vector<NetworkAdapter> adapters, const base::FilePath& sysfs = base::FilePath(L"/sys"));

// Wired Ethernet on the PCI bus: not virtual, not wireless, and not behind USB.
bool IsPhysicalAdapter(const NetworkAdapter& adapter,
                       const base::FilePath& sysfs = base::FilePath(L"/sys"));
