#include "peerhost/share_list/share_file.h"

#include "platform/base/files.h"

void ShareFile::SetFileName(std::wstring path) {
  file_name = std::move(path);
  file_title = base::FilePath(file_name).BaseName().RemoveExtension().value();
}

bool IsFileUnchanged(const std::wstring& path, int64_t last_write_time) {
  base::FileInfo info;
  return base::GetFileInfo(base::FilePath(path), &info) &&
         info.last_modified.ToTimeT() == last_write_time;
}
