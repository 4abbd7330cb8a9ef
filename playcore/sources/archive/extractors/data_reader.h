// Readers of a known number of bytes. One thread at a time uses each.
#pragma once

#include <cstdint>
#include <string>

#include "playcore/sources/archive/extractors/errors.h"

namespace playcore {

// Goes forward only. A failure leaves the remaining count as it was.
class Data_Reader {
 public:
  Data_Reader() = default;
  Data_Reader(const Data_Reader&) = delete;
  Data_Reader& operator=(const Data_Reader&) = delete;
  virtual ~Data_Reader() = default;

  int64_t remaining() const { return remaining_; }

  // Up to `*count` bytes, fewer only at the end; `*count` becomes how many came.
  virtual ExtractError ReadAvail(void* buffer, int32_t* count);
  // Exactly so many bytes, or " truncated file".
  ExtractError Read(void* buffer, int32_t count);
  ExtractError Skip(int64_t count);

 protected:
  // The count is above 0, and so many bytes remain.
  virtual ExtractError RawRead(void* buffer, int32_t count) = 0;
  virtual ExtractError RawSkip(int64_t count) = 0;

  void set_remaining(int64_t remaining) { remaining_ = remaining; }

 private:
  int64_t remaining_ = 0;
};

// A file: goes anywhere.
class File_Reader : public Data_Reader {
 public:
  int64_t size() const { return size_; }
  int64_t position() const { return size_ - remaining(); }
  // UTF-8.
  const std::string& path() const { return path_; }

  // " truncated file" beyond the size.
  ExtractError Seek(int64_t position);
  ExtractError ReadAt(int64_t position, void* buffer, int32_t count);
  // For long work that doesn't read through this reader.
  virtual bool IsAborted() { return false; }

 protected:
  virtual ExtractError RawSeek(int64_t position) = 0;
  ExtractError RawSkip(int64_t count) override { return RawSeek(position() + count); }

  // The reader then stands at the file's start.
  void SetFile(std::string path, int64_t size);

 private:
  std::string path_;
  int64_t size_ = 0;
};

}  // namespace playcore
