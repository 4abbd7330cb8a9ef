#include "peerhost/share_list/shared_file_table.h"

void SharedFileTable::Replace(const std::vector<ShareFile>& files) {
  entries_.clear();
  for (const ShareFile& file : files) {
    // The size is unsigned, as the servers are told it.
    entries_.try_emplace(file.md5, Entry{file.file_name, static_cast<uint32_t>(file.file_size),
                                         file.last_write_time});
  }
}

SharedFileTable::Entry SharedFileTable::Locate(const base::MD5Digest& hash) const {
  const auto found = entries_.find(hash);
  if (found == entries_.end()) return {};
  const Entry& entry = found->second;
  return IsFileUnchanged(entry.path, entry.last_write_time) ? entry : Entry();
}
