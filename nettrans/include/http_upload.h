// A file, or a part of one, that an HTTP request sends as the form field "file".
#pragma once

#include <cstdint>
#include <string>

namespace zenmo_network {

// A request copies it. A file that can't be read, or has 2 GiB or more, ends the
// request with kHttpFailed.
struct HttpUpload {
  // On the core's HTTP thread, as bytes leave and while they wait, with the position
  // in the file that has been reached. False ends the request with kHttpFailed.
  using ProgressFn = bool (*)(void* user_data, const wchar_t* path, int32_t position);

  std::wstring path;  // empty for no file
  int32_t offset = 0;
  int32_t length = -1;      // negative: to the end
  std::string contentType;  // empty: "application/octet-stream"
  ProgressFn progress = nullptr;
  void* userData = nullptr;
};

}  // namespace zenmo_network
