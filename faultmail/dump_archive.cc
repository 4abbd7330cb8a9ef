/*
 * Writes a dump as the one entry of a zip file in a temporary folder of its own, reads that file
 * back into memory and removes the folder.
 */
#include "faultmail/dump_archive.h"

#include <minizip/zip.h>
#include <stdlib.h>

#include <climits>

#include "common/gbk.h"
#include "platform/base/files.h"
#include "platform/base/path_service.h"

namespace faultmail {
namespace {

bool WriteArchive(const base::FilePath& path, const std::string& name, std::string_view bytes) {
  // minizip takes the length as an unsigned int, so the cast below would cut a larger size.
  if (bytes.size() > UINT_MAX) return false;
  const zipFile archive = zipOpen64(path.AsUTF8().c_str(), APPEND_STATUS_CREATE);
  if (!archive) return false;
  // The date is 0 only without a zip_fileinfo; a zeroed one gives 0x20.
  const bool written =
      zipOpenNewFileInZip(archive, name.c_str(), nullptr, nullptr, 0, nullptr, 0, nullptr,
                          Z_DEFLATED, Z_DEFAULT_COMPRESSION) == ZIP_OK &&
      zipWriteInFileInZip(archive, bytes.data(), static_cast<unsigned>(bytes.size())) == ZIP_OK &&
      zipCloseFileInZip(archive) == ZIP_OK;
  // The archive is closed after a failed step too, which frees the handle. Closing also writes the
  // central directory, so its result counts as well.
  return zipClose(archive, nullptr) == ZIP_OK && written;
}

// Two runs at once must not meet each other's archive. Empty on a failure.
base::FilePath MakeOwnFolder() {
  base::FilePath temporary;
  if (!base::PathService::Get(base::DIR_TEMP, &temporary)) return {};
  std::string name = temporary.Append(L"faultmail-XXXXXX").AsUTF8();
  // mkdtemp replaces the six X in place, so `name` then holds the folder that was made.
  return mkdtemp(name.data()) ? base::FilePath::FromUTF8(name) : base::FilePath();
}

}  // namespace

std::string MakeDumpArchive(std::wstring_view entry_name, std::string_view dump) {
  const base::FilePath folder = MakeOwnFolder();
  if (folder.empty()) return {};
  const base::FilePath path = folder.Append(L"dmp.zip");
  std::string archive;
  if (WriteArchive(path, zenmo::ToGbk(entry_name), dump)) {
    base::ReadFileToString(path, &archive, kLargestArchive);
  }
  // Recursive, and done whether or not an archive was written.
  base::DeleteFile(folder, true);
  return archive;
}

}  // namespace faultmail
