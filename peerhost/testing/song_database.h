// The host's song database, made by the program sqlcipher.
#pragma once

#include <string>

#include "platform/base/file_path.h"

namespace transfer {

// Lies where the service looks for it, in place of an earlier one. All of it throws on a failure.
class SongDatabase {
 public:
  static constexpr char kDefaultKey[] = "3A9D02E1F5C86B4D0E7A19C3B52F8D60";
  // When the files of MakeSong were written.
  static constexpr int64_t kWriteTime = 1'600'000'000;

  // With the empty table ShareFileItems. Without a key it is a plain file.
  explicit SongDatabase(int page_size = 4096, std::string key = kDefaultKey);

  const base::FilePath& path() const { return path_; }
  std::string Bytes() const;
  void Run(const std::string& sql) const;
  // The program is killed behind these statements, and leaves its journal or log.
  void RunAndCrash(const std::string& sql) const;

  // An empty file beside the database.
  std::string MakeSong(const std::string& name) const;
  // Adds rows that are due, all for that file. The MD5 of each is its id as 32 decimal digits.
  void AddSongs(int first_id, int count, const std::string& file) const;
  // Like "FileSize=0".
  void Change(int id, const std::string& assignments) const;

 private:
  // Gives the program's wait status.
  int Feed(const std::string& script) const;

  const base::FilePath path_;
  const int page_size_;
  const std::string key_;
};

}  // namespace transfer
