#include "setupaid/machine/identifiers.h"

#include <span>

#include "common/storage_serial.h"
#include "platform/base/encodings.h"
#include "platform/base/strings.h"
#include "platform/win32/hardware/disks.h"
#include "platform/win32/hardware/hardware_adapters.h"

namespace setupaid {
namespace {

std::wstring FormatMac(std::span<const uint8_t> address) {
  std::wstring text;
  for (const uint8_t byte : address) {
    text += base::StringPrintf(text.empty() ? L"%02X" : L"-%02X", byte);
  }
  return text;
}

// The highest bit doesn't count.
bool IsPrintable(char c) { return ((c - ' ') & 0x7F) <= '~' - ' '; }

std::string DecodeStorageSerial(std::string_view reported) {
  return base::TrimString(zenmo::DecodeHexSerial(reported, &IsPrintable), zenmo::kSerialSpace);
}

}  // namespace

std::wstring GetAdapterMacList(std::vector<NetworkAdapter> adapters, const base::FilePath& sysfs) {
  constexpr size_t kMostAdapters = 16;
  constexpr size_t kLongestList = 1023;
  adapters = SelectHardwareAdapters(std::move(adapters), sysfs);
  if (adapters.size() > kMostAdapters) adapters.resize(kMostAdapters);
  std::wstring list;
  for (const NetworkAdapter& adapter : adapters) {
    if (!list.empty()) list += L',';
    list += FormatMac(adapter.hardware_address);
  }
  return list.substr(0, kLongestList);
}

std::wstring GetPhysicalMac(std::vector<NetworkAdapter> adapters, const base::FilePath& sysfs) {
  constexpr size_t kMacSize = 6;
  for (const NetworkAdapter& adapter : SelectHardwareAdapters(std::move(adapters), sysfs)) {
    if (adapter.hardware_address.size() >= kMacSize && IsPhysicalAdapter(adapter, sysfs)) {
      return FormatMac({adapter.hardware_address.data(), kMacSize});
    }
  }
  return {};
}

std::wstring GetDiskSerial(const base::FilePath& sysfs) {
  constexpr size_t kMostDrives = 16;
  constexpr size_t kLongestSerial = 20;
  for (size_t drive = 0; drive < kMostDrives; ++drive) {
    const std::optional<std::string> reported = QueryDiskSerial(drive, sysfs);
    if (!reported) continue;
    std::string serial = DecodeStorageSerial(*reported).substr(0, kLongestSerial);
    if (serial.size() % 2 != 0) serial.pop_back();
    return base::TrimString(base::SysNativeMBToWide(zenmo::SwapPairs(serial)), L" ");
  }
  return {};
}

}  // namespace setupaid
