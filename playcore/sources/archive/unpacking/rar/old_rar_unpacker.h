// Unpacks versions 20 to 29 of RAR's compression, through libunarr.
#pragma once

#include <memory>
#include <string>

#include "playcore/sources/archive/unpacking/rar/rar_headers.h"
#include "playcore/sources/archive/unpacking/unpacker.h"

struct ar_archive_s;
struct ar_stream_s;

namespace unpack {

// The library opens the file by its path; the input is only asked for the abort.
class OldRarUnpacker : public Unpacker {
 public:
  // Both outlive the unpacker.
  OldRarUnpacker(Input* input, const RarHeaders* headers);

  // Gives a wide name to the entries whose header has a coded one.
  static void DecodeNames(const std::string& path, RarHeaders* headers);

 private:
  // The library's view of one file, without the entries at the hidden positions.
  struct File {
    explicit File(const std::string& path, const std::vector<int64_t>& hidden = {});
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File();

    ar_stream_s* OpenWithout(const std::string& path, const std::vector<int64_t>& hidden);

    void* view = nullptr;
    size_t view_size = 0;
    ar_stream_s* stream = nullptr;
    ar_archive_s* archive = nullptr;  // null when the file doesn't open
  };

  Status OpenAt(size_t entry) override;
  Status StepTo(size_t entry) override;
  Status Decode(void* buffer, int count) override;
  int64_t SizeOf(size_t entry) const override;

  const std::vector<RarEntry>& entries_;
  // Stored entries between solid ones, at which the library would drop its dictionary.
  std::vector<int64_t> hidden_;
  std::unique_ptr<File> file_;
};

}  // namespace unpack
