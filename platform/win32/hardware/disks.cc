#include "platform/win32/hardware/disks.h"

#include <algorithm>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/strings.h"

namespace {

// Empty for a file that can't be read.
std::string ReadAttribute(const base::FilePath& file, size_t header_size = 0) {
  using namespace std::string_view_literals;
  std::string text;
  base::ReadFileToString(file, &text);
  return base::TrimString(text.erase(0, header_size), " \t\r\n\0"sv);
}

std::vector<base::FilePath> ListDrives(const base::FilePath& sysfs) {
  std::vector<base::FilePath> drives;
  base::FileEnumerator entries(sysfs.Append(L"block"), false, base::FileEnumerator::DIRECTORIES);
  for (base::FilePath entry; !(entry = entries.Next()).empty();) {
    if (base::PathExists(entry.Append(L"device")) &&
        ReadAttribute(entry.Append(L"removable")) != "1") {
      drives.push_back(entry);
    }
  }
  std::ranges::sort(drives);
  return drives;
}

}  // namespace

std::optional<std::string> QueryDiskSerial(size_t drive, const base::FilePath& sysfs) {
  constexpr struct {
    const wchar_t* file;
    size_t header_size;
  } kPlaces[] = {
      {L"serial", 0},           // virtio
      {L"device/serial", 0},    // NVMe and MMC
      {L"device/vpd_pg80", 4},  // SATA and SCSI
  };
  const std::vector<base::FilePath> drives = ListDrives(sysfs);
  if (drive >= drives.size()) return std::nullopt;
  for (const auto& place : kPlaces) {
    std::string serial = ReadAttribute(drives[drive].Append(place.file), place.header_size);
    if (!serial.empty()) return serial;
  }
  return std::nullopt;
}
