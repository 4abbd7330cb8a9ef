// What the readers of RAR and 7z archives read from, and how they fail.
#pragma once

#include <cstdint>
#include <string>

namespace unpack {

enum class Status {
  kOk = 0,
  kOutOfMemory = 1,
  kCannotOpen = 2,
  kWrongType = 3,
  kCorrupt = 4,
  kEncrypted = 7,
  kSplit = 8,  // the entry begins or goes on in another volume
  kOldCompression = 10,
  kNewCompression = 11,
  kUnsupported,
  kInputFailed,  // or aborted: the input knows why
};

// Unpacking asks for the abort after at most so many bytes.
inline constexpr int kPieceSize = 65536;

// An archive's bytes. Called on the thread that lists or unpacks.
class Input {
 public:
  virtual ~Input() = default;

  virtual int64_t size() const = 0;
  // All bytes or false. The range lies within the size.
  virtual bool ReadAt(int64_t position, void* buffer, int count) = 0;
  virtual bool IsAborted() = 0;
  // For the library that can only open the file itself.
  virtual std::string path() const = 0;

  bool Contains(int64_t position, int64_t count) const { return count <= size() - position; }
  // kCorrupt for a range that the archive claims and doesn't have.
  Status Read(int64_t position, void* buffer, int count) {
    if (!Contains(position, count)) return Status::kCorrupt;
    return ReadAt(position, buffer, count) ? Status::kOk : Status::kInputFailed;
  }
};

}  // namespace unpack
