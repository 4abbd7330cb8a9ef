/*
 * Runs Xvfb as a child process and points this process's environment at it. The constructor blocks
 * until the server has written its display number; Screenshot and Do then reach it through outside
 * programs that inherit DISPLAY. The destructor ends the server and sends later windows off
 * screen.
 */
#include "platform/shared/testing/x_server.h"

#include <fcntl.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <sstream>
#include <stdexcept>

#include "platform/base/files.h"
#include "tests/support/media.h"

namespace test {
namespace {

std::string IdOf(HWND window) { return std::to_string(reinterpret_cast<uintptr_t>(window)); }

}  // namespace

XServer::XServer(const std::string& options) {
  // It picks a free display, and writes the number to its output when it is ready.
  const std::string command =
      "exec Xvfb -displayfd 1 -screen 0 1920x1080x24 -nolisten tcp -noreset -extension GLX " +
      options + " 2>/dev/null";
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe for Xvfb");
  const base::ScopedFD output(ends[0]);
  process_ = fork();
  if (process_ == 0) {
    // The kernel ends the server when the thread that forked it ends, so a test that crashes
    // leaves none behind. The setting outlasts both execs.
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    // The copy lacks O_CLOEXEC, so it stays open in Xvfb while the pipe's own ends close.
    dup2(ends[1], STDOUT_FILENO);
    execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
    _exit(127);
  }
  // With this end still open here, the read below would wait forever if Xvfb ended without a
  // number.
  close(ends[1]);
  std::string display = ":";
  for (char c; read(output.get(), &c, 1) == 1 && c != '\n';) display += c;
  // An output of "99" and a newline has given ":99"; a bare colon means that the pipe closed
  // first.
  if (display == ":") {
    Kill();
    throw std::runtime_error("Xvfb doesn't start");
  }
  setenv("DISPLAY", display.c_str(), 1);
  setenv("ZENMO_SCREEN", "x11", 1);
}

XServer::~XServer() {
  Kill();
  setenv("ZENMO_SCREEN", "null", 1);
  CanHoldNativeWindow(nullptr);  // which notices that it has gone
}

void XServer::Kill() {
  // A failed fork leaves -1, and kill(-1) would signal every process within reach. A second Kill
  // stops here too.
  if (process_ <= 0) return;
  // Its number may go to another test's server.
  unsetenv("DISPLAY");
  kill(process_, SIGTERM);
  waitpid(process_, nullptr, 0);
  process_ = -1;
}

Picture XServer::Screenshot(HWND window) const {
  // Otherwise a picture from an earlier call could be taken for this one.
  unlink(PathForMedia("screenshot.ppm").c_str());
  std::istringstream file(
      ReadFile(MakeMedia("screenshot.ppm", "-f x11grab -draw_mouse 0 -window_id " + IdOf(window) +
                                               " -i \"$DISPLAY\" -frames:v 1 -pix_fmt rgb24")));
  Picture picture;
  std::string magic, largest_value;
  file >> magic >> picture.width >> picture.height >> largest_value;
  // Just one byte parts the header from the pixels; skipping white space would also eat pixel
  // bytes that look like it.
  file.ignore();
  for (uint8_t rgb[3]; file.read(reinterpret_cast<char*>(rgb), 3);) {
    picture.pixels.push_back(rgb[0] << 16 | rgb[1] << 8 | rgb[2]);
  }
  return picture;
}

bool XServer::Do(std::string command, HWND window) const {
  // Ends because an id is all digits and brings in no new "%w".
  for (size_t at; (at = command.find("%w")) != command.npos;) command.replace(at, 2, IdOf(window));
  return system(("xdotool " + command).c_str()) == 0;
}

}  // namespace test
