#include "nettrans/own_http/codec/multipart_form_builder.h"

#include <algorithm>
#include <ctime>

#include "nettrans/common/http_url.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/regular_file.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

std::string MakeBoundary(const std::wstring& path) {
  uint32_t sum = 0;
  for (char16_t unit : base::WideToUTF16(path)) sum += unit;
  return base::StringPrintf("----z7%x",
                            static_cast<uint32_t>(time(nullptr)) + (sum << 24) + (sum >> 8));
}

// Without its folder, and without what would end the quotes or the line.
std::string FileNameOf(const std::wstring& path) {
  std::string name;
  for (char c : base::FilePath(path).BaseName().AsUTF8()) {
    name += c == '"' || c == '\r' || c == '\n' ? '%' + base::HexEncode(&c, 1) : std::string(1, c);
  }
  return name;
}

size_t CopyFrom(const std::string& text, int64_t position, std::span<uint8_t> buffer) {
  return text.copy(reinterpret_cast<char*>(buffer.data()), buffer.size(), position);
}

}  // namespace

bool MultipartFormBuilder::SetFile(const HttpUpload& upload) {
  base::ScopedFD file = base::OpenRegularFile(base::FilePath(upload.path));
  const int64_t file_size = base::SizeOf(file);
  if (!file.is_valid() || file_size > INT32_MAX) return false;
  const auto size = static_cast<int32_t>(file_size);
  file_ = std::move(file);
  upload_ = upload;
  upload_.offset = std::max(upload.offset, 0);
  if (upload_.offset > size) {
    upload_.offset = upload_.length = 0;
  } else if (upload.length < 0 || upload.length > size - upload_.offset) {
    upload_.length = size - upload_.offset;
  }
  if (upload_.contentType.empty()) upload_.contentType = "application/octet-stream";
  return true;
}

HttpPairs MultipartFormBuilder::BuildHeaders() {
  std::string type = "application/x-www-form-urlencoded";
  if (has_file()) {
    const std::string boundary = MakeBoundary(upload_.path);
    const std::string part = "--" + boundary + "\r\nContent-Disposition: form-data; name=\"";
    for (const auto& [name, value] : fields_) {
      before_file_ += part + name + "\"\r\n\r\n" + value + "\r\n";
    }
    before_file_ += part + "file\"; filename=\"" + FileNameOf(upload_.path) + "\"\r\n";
    before_file_ += "Content-Type: " + upload_.contentType + "\r\n\r\n";
    after_file_ = "\r\n--" + boundary + "--\r\n";
    type = "multipart/form-data; boundary=" + boundary;
  } else {
    before_file_ = JoinFields(fields_);
  }
  return {{"Content-Type", type}, {"Content-Length", std::to_string(size())}};
}

size_t MultipartFormBuilder::Read(std::span<uint8_t> buffer) {
  const int64_t in_file = read_ - std::ssize(before_file_);
  size_t count;
  if (in_file < 0) {
    count = CopyFrom(before_file_, read_, buffer);
  } else if (in_file < upload_.length) {
    const size_t wanted = std::min<size_t>(buffer.size(), upload_.length - in_file);
    count = std::max<int64_t>(
        base::ReadFullyAt(file_.get(), buffer.data(), wanted, upload_.offset + in_file), 0);
  } else {
    count = CopyFrom(after_file_, in_file - upload_.length, buffer);
  }
  read_ += count;
  return count;
}

bool MultipartFormBuilder::OnSent(size_t count) {
  const int32_t before = FileBytesSent();
  sent_ += count;
  return FileBytesSent() == before || ReportProgress();
}

bool MultipartFormBuilder::ReportProgress() const {
  return !upload_.progress ||
         upload_.progress(upload_.userData, upload_.path.c_str(), upload_.offset + FileBytesSent());
}

int32_t MultipartFormBuilder::FileBytesSent() const {
  return static_cast<int32_t>(
      std::clamp<int64_t>(sent_ - std::ssize(before_file_), 0, upload_.length));
}

}  // namespace zenmo_network::detail
