#include "nettrans/common/log_file.h"

#include <fcntl.h>

namespace zenmo_network::detail {
namespace {

constexpr size_t kFullBuffer = 32768;

}  // namespace

LogFile::LogFile(const base::FilePath& path)
    : file_(open(path.AsUTF8().c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600)) {}

LogFile::~LogFile() { Flush(); }

void LogFile::WriteLine(std::string_view tag, std::string_view text) {
  if (!is_open()) return;
  buffer_.append(tag).append(":").append(text).append("\r\n");
  if (buffer_.size() > kFullBuffer) Flush();
}

void LogFile::Flush() {
  if (is_open()) base::WriteFully(file_.get(), buffer_.data(), buffer_.size());
  buffer_.clear();
}

}  // namespace zenmo_network::detail
