#include "peerhost/identity/hardware_info.h"

#include <algorithm>

#include "peerhost/identity/disk_serial.h"
#include "platform/base/at_exit.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/win32/hardware/disks.h"
#include "platform/win32/hardware/hardware_adapters.h"

namespace {

constexpr size_t kMacSize = 6;
constexpr size_t kMostAdapters = 16;

std::wstring FormatMac(std::vector<uint8_t> address, const char* separator) {
  address.resize(kMacSize);
  std::string text;
  for (uint8_t byte : address) text += (text.empty() ? "" : separator) + base::HexEncode(&byte, 1);
  return base::UTF8ToWide(text);
}

}  // namespace

HardwareInfo* HardwareInfo::Instance() { return base::LazyInstance<HardwareInfo>::Get(); }

std::wstring HardwareInfo::GetCpuInfo() {
  std::lock_guard hold(mutex_);
  if (cpu_info_.empty()) cpu_info_ = base::UTF8ToWide(machine_.processor_id().value_or("Unknown"));
  return cpu_info_;
}

std::wstring HardwareInfo::GetDiskSerial() {
  std::lock_guard hold(mutex_);
  return DecodeSerialKindA(ReportedSerial());
}

std::wstring HardwareInfo::GetDiskSerialForId() {
  std::lock_guard hold(mutex_);
  return DecodeSerialKindB(ReportedSerial());
}

std::wstring HardwareInfo::GetFirstMac() {
  std::lock_guard hold(mutex_);
  const std::vector<NetworkAdapter>& adapters = Adapters();
  return adapters.empty() ? L"" : FormatMac(adapters[0].hardware_address, "");
}

std::wstring HardwareInfo::GetMacList() {
  std::lock_guard hold(mutex_);
  const std::vector<NetworkAdapter>& adapters = Adapters();
  std::wstring list;
  for (size_t i = 0; i < std::min(adapters.size(), kMostAdapters); ++i) {
    list += (i == 0 ? L"" : L",") + FormatMac(adapters[i].hardware_address, "-");
  }
  return list;
}

const std::string& HardwareInfo::ReportedSerial() {
  if (!reported_serial_) reported_serial_ = QueryDiskSerial(0, machine_.sysfs).value_or("");
  return *reported_serial_;
}

const std::vector<NetworkAdapter>& HardwareInfo::Adapters() {
  if (adapters_.empty()) adapters_ = SelectHardwareAdapters(machine_.adapters(), machine_.sysfs);
  return adapters_;
}
