/*
 * Leads from a path to an open drive: the path gives a letter, the letter a device or image, and
 * that is opened. The setting is asked for at each lookup, so no table of drives is kept here; the
 * only shared state is the atomic test hook. Apart from that, audio tracks are matched with the
 * file names a root shows.
 */
#include "platform/cdrom/drive_paths.h"

#include <atomic>

#include "platform/base/settings.h"
#include "platform/base/strings.h"
#include "platform/cdrom/system_drive.h"

namespace cdrom {
namespace {

constexpr std::wstring_view kDevicePrefix = L"//./";  // as FilePath spells it

std::atomic<DriveWrapper> wrapper_for_testing{nullptr};

// Empty when the letter, an upper-case one, stands for nothing.
base::FilePath DeviceOf(wchar_t letter) {
  const std::string setting = base::GetSetting("CD_DRIVES", "");
  // The defaults begin at D, so Z: would be /dev/sr22. Any setting replaces them all: with
  // "E=album.cue", D: stands for nothing.
  if (setting.empty() && letter >= L'D') {
    return base::FilePath(L"/dev/sr" + std::to_wstring(letter - L'D'));
  }
  for (const std::string& entry : base::SplitString(setting, ';')) {
    // The first equals sign divides the entry, so a path may contain others, but no semicolon.
    const size_t equals = entry.find('=');
    if (equals == entry.npos) continue;
    const std::string key = base::ToUpperASCII(base::TrimWhitespace(entry.substr(0, equals)));
    if (key.size() == 1 && key[0] == letter) {
      return base::FilePath::FromUTF8(base::TrimWhitespace(entry.substr(equals + 1)));
    }
  }
  return {};
}

std::wstring FileOf(const Track& track) {
  return base::StringPrintf(L"Track%02d.cda", track.number);
}

}  // namespace

std::optional<DrivePath> FindDrive(const base::FilePath& path) {
  std::wstring_view text = path.value();
  if (text.starts_with(kDevicePrefix)) text.remove_prefix(kDevicePrefix.size());
  // "D:" and "D:/x" pass; "D:emo" doesn't, as a slash must follow the colon.
  if (text.size() < 2 || text[1] != L':' || (text.size() > 2 && text[2] != L'/')) return {};
  const std::wstring root = base::ToUpperASCII(text.substr(0, 2));
  // The range is checked first because DeviceOf counts from the letter. A letter without a device
  // gives an empty path, for which stat fails.
  if (root[0] < L'A' || root[0] > L'Z' || !CanBeDrive(DeviceOf(root[0]))) return {};
  return DrivePath{root, std::wstring(text.size() > 2 ? text.substr(3) : L"")};
}

std::wstring MakeDevicePath(const std::wstring& root) { return L"\\\\.\\" + root; }

std::unique_ptr<Drive> OpenDrive(const std::wstring& device_path) {
  const std::optional<DrivePath> path = FindDrive(base::FilePath(device_path));
  if (!path || !path->name.empty()) return nullptr;
  std::unique_ptr<Drive> drive = OpenSystemDrive(DeviceOf(path->root[0]));
  // Loaded once, so that the pointer tested is also the one called.
  const DriveWrapper wrap = wrapper_for_testing;
  return drive && wrap ? wrap(std::move(drive)) : std::move(drive);
}

std::vector<std::wstring> FilesOfRoot(const TableOfContents& table) {
  std::vector<std::wstring> files;
  for (const Track& track : table) {
    if (track.is_audio) files.push_back(FileOf(track));
  }
  return files;
}

const Track* FindTrackFile(const TableOfContents& table, const std::wstring& name) {
  for (const Track& track : table) {
    // Compares whole names, so "track01.CDA" matches and "Track1.cda" doesn't. The result points
    // into the caller's table and lives no longer than that.
    if (track.is_audio && base::EqualsIgnoreCase(name, FileOf(track))) return &track;
  }
  return nullptr;
}

void SetDriveWrapperForTesting(DriveWrapper wrap) { wrapper_for_testing = wrap; }

}  // namespace cdrom
