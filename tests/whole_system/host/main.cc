// whole_host ARGUMENT...: loads the host that lies beside it, runs it (see whole_host.cc), unloads
// it with all that it has loaded, and prints a line "left: ..." for everything that stays.
#include <sys/prctl.h>
#include <sys/wait.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <thread>

#include "platform/base/native_library.h"

namespace {

namespace fs = std::filesystem;
using Things = std::set<std::string>;

void AddThreads(Things* things) {
  for (const fs::path& task : fs::directory_iterator("/proc/self/task")) {
    std::string name;
    std::getline(std::ifstream(task / "comm"), name);
    things->insert("thread " + task.filename().string() + " " + name);
  }
}

// Temporary files without a name show only here.
void AddOpenFiles(Things* things) {
  for (const fs::path& descriptor : fs::directory_iterator("/proc/self/fd")) {
    std::error_code closed;
    const std::string target = fs::read_symlink(descriptor, closed);
    if (!target.starts_with("/proc/")) things->insert("open " + target);
  }
}

void AddOwnLibraries(Things* things) {
  const std::string folder = base::OwnModuleFolder().AsUTF8() + "/";
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    const size_t at = line.find(folder);
    if (at != line.npos) things->insert("library " + line.substr(at + folder.size()));
  }
}

Things TakeStock() {
  Things things;
  AddThreads(&things);
  AddOpenFiles(&things);
  AddOwnLibraries(&things);
  if (siginfo_t child; waitid(P_ALL, 0, &child, WEXITED | WNOHANG | WNOWAIT) == 0) {
    things.insert("a child process");
  }
  return things;
}

// The system lists a thread for a moment after it was joined.
Things WhatIsNew(const Things& before) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  for (;;) {
    Things added = TakeStock();
    for (const std::string& thing : before) added.erase(thing);
    const bool has_thread =
        std::ranges::any_of(added, [](const auto& thing) { return thing.starts_with("thread"); });
    if (!has_thread || std::chrono::steady_clock::now() > end) return added;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

}  // namespace

int main(int argc, char** argv) {
  prctl(PR_SET_CHILD_SUBREAPER, 1);  // what the service leaves running becomes our child
  std::thread([] {}).join();         // with the first thread a sanitizer starts one of its own
  const Things before = TakeStock();
  bool worked = false;
  {
    const base::ScopedNativeLibrary host(base::OwnModuleFolder().Append(L"whole_host_module.so"));
    auto* run = host.Get<bool(int, char**)>("RunHost");
    worked = run && run(argc, argv);
  }
  for (const std::string& thing : WhatIsNew(before)) printf("left: %s\n", thing.c_str());
  return worked ? 0 : 1;
}
