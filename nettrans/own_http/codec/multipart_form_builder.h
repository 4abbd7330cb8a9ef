// The body of a form: its fields, and perhaps a file that is read as it is sent.
#pragma once

#include <span>
#include <string>

#include "nettrans/include/http_upload.h"
#include "nettrans/include/network_callbacks.h"
#include "platform/base/files.h"

namespace zenmo_network::detail {

// Without a file the body is "a=1&b=2", with one it is multipart. Names and values
// of fields are sent as they are. For one thread at a time.
class MultipartFormBuilder {
 public:
  explicit MultipartFormBuilder(HttpPairs fields) : fields_(std::move(fields)) {}

  // False for what is no regular file that can be read, or has 2 GiB or more. An
  // offset behind the end sends an empty file.
  bool SetFile(const HttpUpload& upload);
  bool has_file() const { return file_.is_valid(); }

  // Fixes the body, before the first Read. Content-Type and Content-Length.
  HttpPairs BuildHeaders();

  bool HasMore() const { return read_ < size(); }
  // The next bytes, and how many. 0 while there is more means that the file fails.
  size_t Read(std::span<uint8_t> buffer);

  // So many more of the bytes read have left. Both call the progress callback, the
  // first only for bytes of the file, and are false when it wants no more.
  bool OnSent(size_t count);
  bool ReportProgress() const;

 private:
  int64_t size() const {
    return std::ssize(before_file_) + upload_.length + std::ssize(after_file_);
  }
  int32_t FileBytesSent() const;

  const HttpPairs fields_;
  HttpUpload upload_{L"", 0, 0, ""};  // with offset and length inside the file
  base::ScopedFD file_;
  std::string before_file_;
  std::string after_file_;
  int64_t read_ = 0;
  int64_t sent_ = 0;
};

}  // namespace zenmo_network::detail
