#include "tests/support/media.h"

#include <stdlib.h>

#include <fstream>
#include <iterator>
#include <stdexcept>

namespace test {

std::string PathForMedia(const std::string& name) {
  return std::string(getenv("XDG_RUNTIME_DIR")) + "/" + name;
}

std::string MakeMedia(const std::string& name, const std::string& ffmpeg_arguments) {
  const std::string path = PathForMedia(name);
  const std::string command = "ffmpeg -nostdin -v error -y " + ffmpeg_arguments + " '" + path + "'";
  if (system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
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
  if (!file.flush()) throw std::runtime_error("can't write " + path);
  return path;
}

}  // namespace test
