// What the plug-in's tests find around them: files, other processes, and a machine of their own.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/win32/child_process.h"
#include "tests/support/run_program.h"

namespace test {

// For tests that kill by name, or look for fixed names:
//
//   if (RanInProcessNamespace()) return;
//
// Runs the current test once more, in a process namespace where nothing else runs; there it
// says false. Where the system refuses one, the test is skipped, or fails if CI is set.
bool RanInProcessNamespace();

// A path in a folder that the current test has for itself.
std::string OwnPath(const std::string& name);
// Makes the folders on the way too, and gives the path back.
std::string Put(const std::string& path, const std::string& bytes);
// Waits until the file exists; false after a minute.
bool WaitForFile(const std::string& path);

// A copy of the program of main.cc under another name. It is ready when the constructor
// returns, and is killed by the destructor.
class StandIn {
 public:
  explicit StandIn(const std::string& name, std::vector<std::string> role = {"idle"});
  ~StandIn();

  const std::string& path() const { return path_; }
  pid_t id() const { return child_->id(); }
  bool IsRunning() { return !child_->Wait(base::TimeDelta()); }
  // Returns when it stands still.
  void Stop();
  // -1 when it still runs after a minute.
  int WaitForExitCode();

 private:
  const std::string path_;
  std::unique_ptr<ChildProcess> child_;
};

}  // namespace test
