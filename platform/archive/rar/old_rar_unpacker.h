// Unpacks versions 20 to 29 of RAR's compression, through libunarr.
#pragma once

#include <memory>
#include <string>

#include "platform/archive/rar/rar_headers.h"
#include "platform/archive/unpacker.h"

struct ar_archive_s;
struct ar_stream_s;

namespace unpack {

// The library opens the file by its path; the input is only asked for the abort.
class OldRarUnpacker : public Unpacker {
 public:
  // Both outlive the unpacker.
  OldRarUnpacker(Input* input, const RarHeaders* headers)
      : Unpacker(input), entries_(headers->entries) {}

  // Gives a wide name to the entries whose header has a coded one.
  static void DecodeNames(const std::string& path, RarHeaders* headers);

 private:
  // The library's view of one file.
  struct File {
    explicit File(const std::string& path);
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File();

    ar_stream_s* const stream;
    ar_archive_s* const archive;  // null when the file doesn't open
  };

  Status OpenAt(size_t entry) override;
  Status StepTo(size_t entry) override;
  Status Decode(void* buffer, int count) override;
  int64_t SizeOf(size_t entry) const override;

  const std::vector<RarEntry>& entries_;
  std::unique_ptr<File> file_;
};

}  // namespace unpack
