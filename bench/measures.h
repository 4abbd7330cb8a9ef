// What benchmarks share: a folder for their files, and what the
// process has used.
#pragma once

#include <stdlib.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>

namespace bench {

// In a folder that goes with the program.
inline std::string ScratchPath(const std::string& name) {
  static const struct Folder {
    std::string path = std::filesystem::temp_directory_path() / "zenmo-bench-XXXXXX";
    Folder() {
      if (!mkdtemp(path.data())) abort();
    }
    ~Folder() { std::filesystem::remove_all(path); }
  } folder;
  return folder.path + "/" + name;
}

// Ends the benchmark when ffmpeg fails.
inline void RunFfmpeg(const std::string& arguments) {
  if (system(("ffmpeg -nostdin -v error -y " + arguments).c_str()) != 0) abort();
}

// RUSAGE_SELF for all threads, RUSAGE_CHILDREN for the programs that have been run.
inline double ProcessorSeconds(int who) {
  rusage usage;
  getrusage(who, &usage);
  return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
         (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// Of both together.
inline double ProcessorSeconds() {
  return ProcessorSeconds(RUSAGE_SELF) + ProcessorSeconds(RUSAGE_CHILDREN);
}

template <class Work>
double ProcessorSecondsOf(Work work) {
  const double before = ProcessorSeconds();
  work();
  return ProcessorSeconds() - before;
}

// Of the process with that id, or of this one.
inline int64_t ResidentBytes(pid_t process = getpid()) {
  int64_t size = 0, resident = 0;
  std::ifstream("/proc/" + std::to_string(process) + "/statm") >> size >> resident;
  return resident * getpagesize();
}

inline double ResidentMegabytes() { return ResidentBytes() / 1e6; }

}  // namespace bench
