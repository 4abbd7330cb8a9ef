// What benchmarks against other programs share: a folder for their files, and what the
// process has used.
#pragma once

#include <stdlib.h>
#include <sys/resource.h>
#include <unistd.h>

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

// Of all threads, and of the programs that have been run.
inline double ProcessorSeconds() {
  double seconds = 0;
  for (int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
    rusage usage;
    getrusage(who, &usage);
    seconds += usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
               (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
  }
  return seconds;
}

template <class Work>
double ProcessorSecondsOf(Work work) {
  const double before = ProcessorSeconds();
  work();
  return ProcessorSeconds() - before;
}

inline double ResidentMegabytes() {
  double size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident * sysconf(_SC_PAGESIZE) / 1e6;
}

}  // namespace bench
