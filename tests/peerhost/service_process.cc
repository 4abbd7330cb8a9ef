/*
 * Runs the service as a child process from a folder of its own, where the chosen core lies beside
 * it. The folder and the notice pipe must exist and the environment must be set before the fork,
 * since the child learns the paths from its environment. Notices go in through the pipe, and the
 * core's log file is read back by polling. Once the child's end has been collected, id_ is 0 and
 * the destructor leaves it alone.
 */
#include "tests/peerhost/service_process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <thread>

#include "platform/base/native_library.h"

namespace transfer {
namespace {

namespace fs = std::filesystem;

// XDG_RUNTIME_DIR has to be set. mkdtemp replaces the X's in place, so the string then holds the
// real name.
std::string MakeFolder(const char* core) {
  std::string folder = std::string(getenv("XDG_RUNTIME_DIR")) + "/service-XXXXXX";
  if (!mkdtemp(folder.data())) throw std::runtime_error("no folder for the service");
  const fs::path built = base::OwnModuleFolder().AsUTF8();
  fs::copy_file(built / "peerhost", folder + "/peerhost");
  // Whichever core is chosen, its copy gets the same name.
  fs::copy_file(built / core, folder + "/nettrans.so");
  return folder;
}

// Open at both ends, so that neither side waits for the other.
base::ScopedFD MakeFifo(const std::string& path) {
  mkfifo(path.c_str(), 0600);
  // On Linux, opening a FIFO for both directions doesn't block. O_CLOEXEC keeps this descriptor
  // out of the service.
  return base::ScopedFD(open(path.c_str(), O_RDWR | O_CLOEXEC));
}

}  // namespace

ServiceProcess::ServiceProcess(const std::string& script, const char* core)
    : folder_(MakeFolder(core)), notices_(MakeFifo(folder_ + "/core.notices")) {
  const std::string program = folder_ + "/peerhost";
  setenv("CORE_SCRIPT", script.c_str(), 1);
  setenv("CORE_LOG", (folder_ + "/core.log").c_str(), 1);
  setenv("CORE_NOTICES", (folder_ + "/core.notices").c_str(), 1);
  id_ = fork();
  if (id_ == 0) {
    execl(program.c_str(), program.c_str(), nullptr);
    // Reached only if execl fails. _exit skips the exit handlers copied from the test program.
    _exit(127);
  }
}

ServiceProcess::~ServiceProcess() {
  if (id_ == 0) return;
  kill(id_, SIGTERM);
  const std::optional<int> code = WaitForExitCode();
  // It dies of the signal when that comes before the program's first steps.
  EXPECT_TRUE(code == 0 || code == -SIGTERM)
      << "the service ended with " << testing::PrintToString(code);
  // Still running after the limit: kill it and collect it, so that no process is left over.
  if (code) return;
  kill(id_, SIGKILL);
  waitpid(id_, nullptr, 0);
}

std::unique_ptr<HostChannel> ServiceProcess::OpenSession() {
  auto session = ConnectToService(kLimit);
  if (!session) throw std::runtime_error("the service doesn't answer");
  return session;
}

std::optional<int> ServiceProcess::WaitForExitCode(base::TimeDelta limit) {
  const base::TimeTicks end = base::TimeTicks::Now() + limit;
  int status;
  while (waitpid(id_, &status, WNOHANG) == 0) {
    if (base::TimeTicks::Now() > end) return std::nullopt;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  // The system may give the number to another process now, so it mustn't be signalled again.
  id_ = 0;
  // A signal gives a negative number, so a death by SIGTERM is -15 and can't be confused with an
  // exit code.
  return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

void ServiceProcess::Raise(const std::string& notice) {
  std::string line = notice;
  // A newline ends a notice, so those inside the text have to go.
  std::erase(line, '\n');
  line += '\n';
  if (write(notices_.get(), line.data(), line.size()) != std::ssize(line)) {
    throw std::runtime_error("the notice wasn't written");
  }
}

std::string ServiceProcess::CoreLog() const {
  // Before the log exists this yields an empty string.
  std::ifstream log(folder_ + "/core.log");
  return std::string(std::istreambuf_iterator<char>(log), {});
}

std::string ServiceProcess::AwaitCoreLog(const std::string& text, int times) const {
  const base::TimeTicks end = base::TimeTicks::Now() + kLimit;
  for (;;) {
    const std::string log = CoreLog();
    int found = 0;
    // Moving on by one also counts overlapping matches: "aa" is found twice in "aaa".
    for (size_t at = 0; (at = log.find(text, at)) != std::string::npos; ++at) ++found;
    if (found >= times) return log;
    if (base::TimeTicks::Now() > end) throw std::runtime_error("no " + text + " in:\n" + log);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

}  // namespace transfer
