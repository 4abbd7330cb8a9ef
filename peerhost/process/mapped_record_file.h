// A record of 176 bytes that outlives the process, whatever ends it. Others see it
// change by mapping the same file.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/base/file_path.h"

class MappedRecordFile {
 public:
  static constexpr size_t kSize = 176;

  MappedRecordFile() = default;
  MappedRecordFile(const MappedRecordFile&) = delete;
  MappedRecordFile& operator=(const MappedRecordFile&) = delete;
  ~MappedRecordFile() { Close(); }

  // Makes the file and its folder when they are missing, and clears a record of
  // another format. False when the file can't be mapped in full.
  bool Open(const base::FilePath& path);
  // Returns when the record is on the disk.
  void Flush();
  void Close();

  // Null unless open. The first 2 bytes are the format's.
  uint8_t* record() const { return view_; }
  // As it was found; empty unless open.
  const std::string& previous_record() const { return previous_; }

 private:
  uint8_t* view_ = nullptr;
  std::string previous_;
};
