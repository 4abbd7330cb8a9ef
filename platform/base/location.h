// Where a task was posted from. Logs and some replies name it.
#pragma once

namespace tracked_objects {

class Location {
 public:
  // The function may be told by a full name, which the host may look at:
  //   runner->PostTask("lyric::internal::LyricLoader::DownLyric", task);
  Location(const char* function, const char* file = __builtin_FILE(), int line = __builtin_LINE())
      : function_(function), file_(file), line_(line) {}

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
