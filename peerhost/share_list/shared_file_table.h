// Where the shared songs lie, by their hashes.
#pragma once

#include <map>
#include <vector>

#include "peerhost/share_list/share_file.h"

// For one thread.
class SharedFileTable {
 public:
  struct Entry {
    std::wstring path;
    int64_t size = 0;
    int64_t last_write_time = 0;
  };

  // Of several files with one hash the first counts.
  void Replace(const std::vector<ShareFile>& files);
  // An empty path and size 0 for an unknown hash, and for a file that has changed or gone.
  Entry Locate(const base::MD5Digest& hash) const;

 private:
  // Not hashed: the database may hold any keys, also many that begin alike.
  std::map<base::MD5Digest, Entry> entries_;
};
