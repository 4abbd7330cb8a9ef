// Drive letters, and the paths on them.
//
// D: is /dev/sr0, E: is /dev/sr1 and so on, unless the setting CD_DRIVES names others:
// "D=/dev/sr1;E=album.cue;F=disc.iso". Any thread may call.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/cdrom/drive.h"

namespace cdrom {

struct DrivePath {
  std::wstring root;  // "D:"
  std::wstring name;  // below the root; empty for the root itself
};

// Nothing unless the path begins with the letter of a drive and a colon. It touches no
// drive, and doesn't tell whether the name is there.
std::optional<DrivePath> FindDrive(const base::FilePath& path);

// "\\.\D:" for "D:".
std::wstring MakeDevicePath(const std::wstring& root);
// Doesn't wait for a disc. Null when the path is no drive's root, or may not be read.
std::unique_ptr<Drive> OpenDrive(const std::wstring& device_path);

// A root shows the file "TrackNN.cda" for each audio track, and nothing else.
std::vector<std::wstring> FilesOfRoot(const TableOfContents& table);
// The track behind such a file, whatever the case of its name; null when there is none.
const Track* FindTrackFile(const TableOfContents& table, const std::wstring& name);

// For tests: every drive that is opened from now on passes through `wrap`; null ends that.
using DriveWrapper = std::unique_ptr<Drive> (*)(std::unique_ptr<Drive>);
void SetDriveWrapperForTesting(DriveWrapper wrap);

}  // namespace cdrom
