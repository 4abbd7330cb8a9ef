// One local song that the service can share: a row of the host's song database.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/md5.h"
#include "platform/base/time.h"

// The two times are seconds since 1970.
struct ShareFileItem {
  int32_t share_file_type = 1;
  std::wstring file_source;
  std::wstring file_name;  // the whole path
  int32_t file_size = 0;
  base::MD5Digest md5{};  // zeros when the row has no hash
  base::TimeDelta duration;
  int32_t bit_rate = 0;  // bits a second
  std::wstring artist;
  std::wstring album;
  int64_t last_write_time = 0;
  int64_t file_hash_update_time = 0;  // of the last announcement
  bool is_updated_md5 = false;
  std::wstring song_name;
  std::wstring album_singer;
  int32_t channels = 0;
  std::wstring track_number = L"-1";
  std::wstring track_total = L"-1";
  int32_t sample_rate = 0;
  std::wstring format;
  std::wstring genre;
  std::wstring recorded_date;
  std::wstring album_image;
};

struct ShareFile : ShareFileItem {
  explicit ShareFile(int32_t id) : id(id) {}

  // Also sets the title.
  void SetFileName(std::wstring path);

  int32_t id;
  std::wstring file_name_pure;
  uint8_t calculated_duration_times = 0;
  uint8_t calculated_tag_times = 0;
  std::wstring file_title;  // the name without folders and extension
};

// Whether the file is there, and was last written in that second.
bool IsFileUnchanged(const std::wstring& path, int64_t last_write_time);
