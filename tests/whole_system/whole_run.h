// One run of the host in host/, and all that is expected of it.
#pragma once

#include <filesystem>
#include <string>

namespace test {

struct Outcome {
  int exit_code;
  std::string output;  // standard output and error
};
// By the shell. After five minutes it is ended.
Outcome RunCommand(const std::string& command);

// `folder` has the host and the deliverables.
void ExpectThatAllWorkTogether(const std::filesystem::path& folder);

}  // namespace test
