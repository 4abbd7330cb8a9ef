/*
 * Runs a server program as a child process in a temporary folder, where tests write its files and
 * read its output. Start prepares the arguments, forks, and polls until the server is up or has
 * exited. When the tests run as root the child becomes an unprivileged user, so the folder and
 * what Write puts there are handed to that user. process_ is above 0 only while there is a child
 * to end, which lets Stop be called at any time.
 */
#include "tests/support/servers/server_process.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "platform/base/strings.h"
#include "tests/support/servers/tcp_connection.h"
#include "tests/support/waiting.h"

namespace test {
namespace {

namespace fs = std::filesystem;

constexpr uid_t kNobody = 65534;  // and the group of that name

// Does nothing unless the tests run as root, as only then does the server run as another user.
void GiveToServer(const fs::path& path) {
  if (geteuid() == 0 && chown(path.c_str(), kNobody, kNobody) != 0) {
    throw std::runtime_error("can't give away " + path.string());
  }
}

// A normal user's PATH lacks the folder that servers lie in.
std::string FindProgram(const std::string& name) {
  for (const char* folder : {"/usr/sbin", "/usr/bin"}) {
    const fs::path path = fs::path(folder) / name;
    if (fs::exists(path)) return path;
  }
  throw std::runtime_error(name + " isn't installed: see tests/packages.txt");
}

// Between fork and exec: system calls only. The C library's setuid would look for
// the parent's other threads.
[[noreturn]] void BecomeServer(const char* folder, char* const arguments[]) {
  // The user changes last, because without root's rights the process could no longer change its
  // groups.
  if (geteuid() == 0 && (syscall(SYS_setgroups, 0, nullptr) != 0 ||
                         syscall(SYS_setgid, kNobody) != 0 || syscall(SYS_setuid, kNobody) != 0)) {
    _exit(126);
  }
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // after the change of user, which clears it
  if (chdir(folder) != 0) _exit(126);
  // Appends, so after a restart the file still holds the earlier run's lines. The copies that dup2
  // makes stay open across execv, while this descriptor closes.
  const int output = open("output", O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
  dup2(output, STDOUT_FILENO);
  dup2(output, STDERR_FILENO);
  execv(arguments[0], arguments);
  // Reached only when execv fails. _exit skips the exit handlers and the buffered output that the
  // child has copied from the parent.
  _exit(127);
}

}  // namespace

ServerProcess::ServerProcess() : folder_(fs::temp_directory_path() / "zenmo-server-XXXXXX") {
  if (!mkdtemp(folder_.data())) throw std::runtime_error("no folder for a server");
  GiveToServer(folder_);
}

ServerProcess::~ServerProcess() {
  Stop();
  // Takes the error instead of an exception, which must not leave a destructor.
  std::error_code ignored;
  fs::remove_all(folder_, ignored);
}

std::string ServerProcess::Write(const std::string& name, std::string_view bytes) const {
  const fs::path path = PathOf(name);
  fs::create_directories(path.parent_path());
  std::ofstream file(path, std::ios::binary);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  if (!file.flush()) throw std::runtime_error("can't write " + path.string());
  // Walks up from the file: for "www/a/b" it gives away www/a/b, www/a and then www, so that the
  // server can also use folders that were just made.
  for (fs::path part = name; !part.empty(); part = part.parent_path()) GiveToServer(PathOf(part));
  return path;
}

std::string ServerProcess::Read(const std::string& name) const {
  std::string bytes;
  base::ReadFileToString(base::FilePath::FromUTF8(PathOf(name)), &bytes);
  return bytes;
}

void ServerProcess::Start(std::vector<std::string> command, const std::string& ip) {
  Start(std::move(command), [&] { return TcpConnection::Connect(port(), ip).has_value(); });
}

void ServerProcess::Start(std::vector<std::string> command, const std::function<bool()>& is_up) {
  command[0] = FindProgram(command[0]);
  // Built before the fork, because the child may not allocate. The pointers lead into the words of
  // command, which must stay unchanged until then.
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  process_ = fork();
  if (process_ == 0) BecomeServer(folder_.c_str(), arguments.data());
  const bool settled = Eventually([&] {
    // With WNOHANG the result is 0 while the child runs. Anything else means that it is gone, and
    // clearing process_ keeps Stop from killing an unrelated process that got the same id.
    if (process_ > 0 && waitpid(process_, nullptr, WNOHANG) != 0) process_ = 0;
    return process_ <= 0 || is_up();
  });
  // After a timeout the child may still run. process_ keeps its id, so that Stop or the destructor
  // ends it.
  if (!settled || process_ <= 0)
    throw std::runtime_error(command[0] + " didn't start: " + Read("output"));
}

void ServerProcess::Stop() {
  if (process_ <= 0) return;
  kill(process_, SIGKILL);
  waitpid(process_, nullptr, 0);
  process_ = 0;
}

std::vector<std::string> ServerProcess::WaitForLines(const std::string& name, std::string_view text,
                                                     size_t count) const {
  std::vector<std::string> lines;
  const bool found = Eventually([&] {
    lines = base::SplitString(Read(name), '\n');
    if (!lines.empty()) lines.pop_back();  // not whole yet, or empty
    // An empty text is found in every line, which is how a caller asks for all of them.
    std::erase_if(lines, [&](const std::string& line) { return line.find(text) == line.npos; });
    return lines.size() >= count;
  });
  if (!found) throw std::runtime_error("too few lines in " + name + ":\n" + Read(name));
  return lines;
}

}  // namespace test
