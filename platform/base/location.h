// Where a task was posted from. Logs and some replies name it.
#pragma once

#include <source_location>

namespace tracked_objects {

class Location {
 public:
  Location(const char* function, const char* file, int line)
      : function_(function), file_(file), line_(line) {}
  // Here, under a full name that the host may look at:
  //   runner->PostTask("lyric::internal::LyricLoader::DownLyric", task);
  Location(const char* function, const std::source_location& here = std::source_location::current())
      : Location(function, here.file_name(), static_cast<int>(here.line())) {}

  const char* function_name() const { return function_; }
  const char* file_name() const { return file_; }
  int line_number() const { return line_; }

 private:
  // Literals, or other text that outlives the task.
  const char* function_;
  const char* file_;
  int line_;
};

}  // namespace tracked_objects

#define FROM_HERE ::tracked_objects::Location(__func__, __FILE__, __LINE__)
