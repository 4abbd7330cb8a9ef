// The texts by which the report servers know a machine; empty where it has no such part.
// Their oddities stay, since the servers compare them with older ones.
#pragma once

#include <string>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/win32/adapters.h"

namespace setupaid {

// Of the first 16 adapters: "00-11-22-33-44-55,66-77-88-99-AA-BB".
std::wstring GetAdapterMacList(std::vector<NetworkAdapter> adapters = GetNetworkAdapters(),
                               const base::FilePath& sysfs = base::FilePath(L"/sys"));
// Of the first wired adapter on the PCI bus.
std::wstring GetPhysicalMac(std::vector<NetworkAdapter> adapters = GetNetworkAdapters(),
                            const base::FilePath& sysfs = base::FilePath(L"/sys"));

// Of the first drive that tells one: at most 20 bytes, with those of each pair swapped. A
// last single byte is lost.
std::wstring GetDiskSerial(const base::FilePath& sysfs = base::FilePath(L"/sys"));

}  // namespace setupaid
