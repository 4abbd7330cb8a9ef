/*
 * Makes the files that tests read, in the folder that XDG_RUNTIME_DIR names, which must be set
 * before any call that takes a name. MakeMedia first tries a copy at the path that KeptClip works
 * out; failing that, it runs ffmpeg and leaves a copy there for later tests. Failures to make,
 * read or write a file are thrown.
 */
#include "tests/support/media.h"

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <stdexcept>

namespace test {
namespace {

// Where clips are kept for later tests; empty for one that can't be, since it shows a file of the
// test's own or a screen.
std::filesystem::path KeptClip(const std::string& name, const std::string& arguments) {
  const char* folder = getenv("ZENMO_TEST_CLIPS");
  if (!folder || !arguments.starts_with("-f lavfi") ||
      arguments.find(getenv("XDG_RUNTIME_DIR")) != std::string::npos) {
    return {};
  }
  // Other arguments give another hash and so another file, and a changed clip is never mistaken
  // for the old one.
  const size_t hash = std::hash<std::string>()(arguments);
  return std::filesystem::path(folder) / (std::to_string(hash) + "-" + name);
}

}  // namespace

std::string PathForMedia(const std::string& name) {
  return std::string(getenv("XDG_RUNTIME_DIR")) + "/" + name;
}

std::string MakeMedia(const std::string& name, const std::string& ffmpeg_arguments) {
  constexpr auto kOverwrite = std::filesystem::copy_options::overwrite_existing;
  const std::string path = PathForMedia(name);
  const std::filesystem::path kept = KeptClip(name, ffmpeg_arguments);
  std::error_code missing;
  // With an error code, a copy that isn't there yet throws nothing and leads on to ffmpeg.
  if (!kept.empty() && std::filesystem::copy_file(kept, path, kOverwrite, missing)) return path;

  const std::string command = "ffmpeg -nostdin -v error -y " + ffmpeg_arguments + " '" + path + "'";
  if (system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
  if (!kept.empty()) {
    // Test programs may run side by side. Each copies under its own process id, and the rename
    // then puts the whole file in place in one step.
    const std::string beside = kept.string() + "." + std::to_string(getpid());
    std::filesystem::copy_file(path, beside, kOverwrite);
    std::filesystem::rename(beside, kept);
  }
  return path;
}

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("can't read " + path);
  return std::string(std::istreambuf_iterator<char>(file), {});
}

std::string WriteFile(const std::string& name, const std::string& bytes) {
  const std::string path = PathForMedia(name);
  std::ofstream file(path, std::ios::binary);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  // Without the flush, a full disk might show only in the destructor, which reports nothing.
  if (!file.flush()) throw std::runtime_error("can't write " + path);
  return path;
}

}  // namespace test
