#include "peerhost/testing/song_database.h"

#include <stdio.h>
#include <sys/wait.h>
#include <utime.h>

#include <stdexcept>

#include "common/data_folder.h"
#include "platform/base/files.h"
#include "platform/base/strings.h"

namespace transfer {

SongDatabase::SongDatabase(int page_size, std::string key)
    : path_(GetDataFolder(L"RURozodA3.db")), page_size_(page_size), key_(std::move(key)) {
  base::CreateDirectory(path_.DirName());
  base::DeleteFile(path_);
  // Not in the order of the service's query.
  std::string columns = "id integer PRIMARY KEY NOT NULL, MD5 char(32)";
  for (const char* name :
       {"FileName", "FileNamePure", "FileSource", "Artist", "Album", "SongName", "AlbumSinger",
        "TrackNumber", "TrackTotal", "Format", "Genre", "RecordedDate", "AlbumImg"}) {
    columns += std::string(", ") + name + " nvarchar(260) NOT NULL DEFAULT ''";
  }
  for (const char* name : {"FileSize", "ShareFileType", "Duration", "CalcuDurationTimes",
                           "CalcuTagTimes", "BitRate", "LastWriteTime", "FileHashUpdateTime",
                           "CreateTime", "IsUpdatedMD5", "Channels", "SampleRate"}) {
    columns += std::string(", ") + name + " integer NOT NULL DEFAULT 0";
  }
  Run("CREATE TABLE ShareFileItems(" + columns + ")");
}

std::string SongDatabase::Bytes() const {
  std::string bytes;
  base::ReadFileToString(path_, &bytes);
  return bytes;
}

void SongDatabase::Run(const std::string& sql) const {
  if (Feed(sql + ";") != 0) throw std::runtime_error("sqlcipher failed: " + sql);
}

void SongDatabase::RunAndCrash(const std::string& sql) const {
  const int status = Feed(sql + ";\n.system kill -KILL $PPID");
  if (!WIFSIGNALED(status)) throw std::runtime_error("sqlcipher failed: " + sql);
}

int SongDatabase::Feed(const std::string& script) const {
  FILE* const program =
      popen(("exec sqlcipher -bail '" + path_.AsUTF8() + "' >/dev/null").c_str(), "we");
  if (!program) throw std::runtime_error("sqlcipher didn't start");
  if (!key_.empty()) {
    fprintf(program, "PRAGMA key='%s'; PRAGMA cipher_page_size=%d;\n", key_.c_str(), page_size_);
  }
  fprintf(program, "PRAGMA synchronous=OFF;\n%s\n", script.c_str());
  return pclose(program);
}

std::string SongDatabase::MakeSong(const std::string& name) const {
  const base::FilePath file = path_.DirName().Append(base::FilePath::FromUTF8(name));
  const utimbuf times{kWriteTime, kWriteTime};
  if (!base::ReplaceFile(file, "") || utime(file.AsUTF8().c_str(), &times) != 0) {
    throw std::runtime_error("no file " + name);
  }
  return file.AsUTF8();
}

void SongDatabase::AddSongs(int first_id, int count, const std::string& file) const {
  Run(base::StringPrintf(
      "WITH RECURSIVE ids(id) AS (SELECT %d UNION ALL SELECT id + 1 FROM ids LIMIT %d) "
      "INSERT INTO ShareFileItems(id, MD5, FileName, FileSize, Duration, BitRate, LastWriteTime, "
      "IsUpdatedMD5) SELECT id, printf('%%032d', abs(id)), '%s', 4194304, 215500, 320000, %ld, 1 "
      "FROM ids",
      first_id, count, file.c_str(), kWriteTime));
}

void SongDatabase::Change(int id, const std::string& assignments) const {
  Run("UPDATE ShareFileItems SET " + assignments + " WHERE id=" + std::to_string(id));
}

}  // namespace transfer
