// The texts by which the service tells machines apart.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/win32/adapters.h"
#include "platform/win32/hardware/processor_id.h"

// Each text is read once and kept; those of the adapters once there is an adapter. From
// any thread.
class HardwareInfo {
 public:
  // Where it asks; tests make up a machine.
  struct Machine {
    std::function<std::optional<std::string>()> processor_id = &GetProcessorId;
    std::function<std::vector<NetworkAdapter>()> adapters = &GetNetworkAdapters;
    base::FilePath sysfs{L"/sys"};
  };

  // Of the real machine.
  static HardwareInfo* Instance();

  HardwareInfo() = default;
  explicit HardwareInfo(Machine machine) : machine_(std::move(machine)) {}

  // "000306A9-00100800-7F9AE3BF-BFEBFBFF", or "Unknown".
  std::wstring GetCpuInfo();
  // Of the first disk, as kind A and kind B of disk_serial.h. Either may be empty.
  std::wstring GetDiskSerial();
  std::wstring GetDiskSerialForId();
  // "001122334455"; empty without an adapter.
  std::wstring GetFirstMac();
  // "00-11-22-33-44-55,66-77-88-99-AA-BB", of 16 adapters at most.
  std::wstring GetMacList();

 private:
  const std::string& ReportedSerial();
  const std::vector<NetworkAdapter>& Adapters();

  const Machine machine_;
  std::mutex mutex_;
  std::wstring cpu_info_;
  std::optional<std::string> reported_serial_;
  std::vector<NetworkAdapter> adapters_;
};
