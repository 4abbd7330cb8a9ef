// A text log in UTF-8 that is written in large pieces.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/files.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

// One thread at a time. What is still buffered is written at the end.
class LogFile {
 public:
  // Goes on behind what the file holds; a new file is for the user's eyes only. Lines
  // for a file that can't be opened are dropped.
  explicit LogFile(const base::FilePath& path);
  LogFile(const LogFile&) = delete;
  LogFile& operator=(const LogFile&) = delete;
  ~LogFile();

  bool is_open() const { return file_.is_valid(); }
  base::TimeDelta age() const { return base::TimeTicks::Now() - opened_; }

  // "<tag>:<text>" and CR LF.
  void WriteLine(std::string_view tag, std::string_view text);

 private:
  void Flush();

  const base::ScopedFD file_;
  const base::TimeTicks opened_ = base::TimeTicks::Now();
  std::string buffer_;
};

}  // namespace zenmo_network::detail
