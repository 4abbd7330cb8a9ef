#include "platform/win32/console_capture.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

namespace {

struct Pipe {
  bool Open() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    read_end = base::ScopedFD(ends[0]);
    write_end = base::ScopedFD(ends[1]);
    return true;
  }

  base::ScopedFD read_end;
  base::ScopedFD write_end;
};

}  // namespace

std::optional<ConsoleCapture> ConsoleCapture::Launch(const std::vector<std::string>& arguments) {
  Pipe in, out;
  if (!in.Open() || !out.Open()) return std::nullopt;
  auto process = ChildProcess::Start(
      arguments, ChildProcess::Console{.input = in.read_end.get(), .output = out.write_end.get()});
  if (!process) return std::nullopt;
  return ConsoleCapture{std::move(process), std::move(in.write_end), std::move(out.read_end)};
}

std::string ConsoleCapture::ReadToEnd() {
  input.reset();
  std::string bytes;
  char piece[1024];
  for (ssize_t count; (count = read(output.get(), piece, sizeof(piece))) != 0;) {
    if (count > 0) {
      bytes.append(piece, count);
    } else if (errno != EINTR) {
      break;
    }
  }
  output.reset();
  process->Wait();
  return bytes;
}
