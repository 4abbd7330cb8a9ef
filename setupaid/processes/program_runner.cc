#include "setupaid/processes/program_runner.h"

#include <cerrno>
#include <string>

#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "setupaid/include/setupaid.h"

namespace setupaid {
namespace {

std::vector<std::wstring> SplitCommand(std::wstring_view command) {
  std::vector<std::wstring> words;
  bool in_word = false;
  bool in_quotes = false;
  for (size_t i = 0; i < command.size(); ++i) {
    if (!in_quotes && (command[i] == L' ' || command[i] == L'\t')) {
      in_word = false;
      continue;
    }
    if (!in_word) words.emplace_back();
    in_word = true;
    if (command[i] == L'"') {
      in_quotes = !in_quotes;
    } else {
      if (command.substr(i).starts_with(L"\\\"")) ++i;
      words.back() += command[i];
    }
  }
  return words;
}

std::vector<std::string> ArgumentsOf(std::wstring_view command) {
  std::vector<std::string> arguments;
  for (const std::wstring& word : SplitCommand(command)) {
    const bool is_program = arguments.empty();
    arguments.push_back(base::WideToFileName(is_program ? base::ModuleFileName(word) : word));
  }
  return arguments;
}

}  // namespace

ProgramRunner::Outcome ProgramRunner::RunHidden(std::wstring_view command, WaitLimit limit) {
  const std::vector<std::string> arguments = ArgumentsOf(command);
  std::unique_ptr<ChildProcess> child = ChildProcess::Start(arguments);
  if (child) return Finish(std::move(child), limit);
  return {errno == ENOENT || errno == ENOTDIR ? kStatusNoSuchProgram : kStatusCannotStart};
}

int ProgramRunner::Start(std::wstring_view command) {
  std::unique_ptr<ChildProcess> child = ChildProcess::Start(ArgumentsOf(command));
  if (!child) return 0;
  open_[++last_handle_] = std::move(child);
  return last_handle_;
}

ProgramRunner::Outcome ProgramRunner::WaitAndClose(int handle, WaitLimit limit) {
  auto entry = open_.extract(handle);
  return entry ? Finish(std::move(entry.mapped()), limit) : Outcome{kStatusBadHandle};
}

void ProgramRunner::CollectEnded() {
  for (const auto& [handle, child] : open_) child->Wait(base::TimeDelta());
  std::erase_if(left_running_, [](const auto& child) { return child->Wait(base::TimeDelta()); });
}

ProgramRunner::Outcome ProgramRunner::Finish(std::unique_ptr<ChildProcess> child, WaitLimit limit) {
  if (child->Wait(limit)) return {kStatusEnded, *child->exit_code()};
  left_running_.push_back(std::move(child));
  return {kStatusTimeout, kStillActive};
}

}  // namespace setupaid
