// Stands in for the UPnP helper. It answers with the TCP port 8081 and the UDP port 8080,
// writes its process id and its arguments into the file "called" beside it, and ends as the
// file "script" there says: with that exit code, or for "hang" only after two minutes.
#include <fcntl.h>
#include <unistd.h>

#include <string>

#include "platform/base/files.h"
#include "platform/base/path_service.h"

int main(int argc, char** argv) {
  // Nobody who reads the test's output should wait for this process.
  close(STDOUT_FILENO);
  close(STDERR_FILENO);
  base::FilePath folder;
  base::FilePath runtime;
  base::PathService::Get(base::DIR_EXE, &folder);
  base::PathService::Get(base::DIR_RUNTIME, &runtime);
  std::string script;
  base::ReadFileToString(folder.Append(L"script"), &script);

  const base::FilePath ports = runtime.Append(L"DODOzA_UDP_TCP_PORT");
  if (std::string bytes; base::ReadFileToString(ports, &bytes) && bytes == std::string(4, '\0')) {
    const base::ScopedFD file(open(ports.AsUTF8().c_str(), O_WRONLY));
    base::WriteFully(file.get(), "\x91\x1F\x90\x1F", 4);
  }

  std::string call = std::to_string(getpid());
  for (int i = 1; i < argc; ++i) call += std::string(" ") + argv[i];
  base::ReplaceFile(folder.Append(L"called"), call);
  if (script == "hang") sleep(120);
  _exit(atoi(script.c_str()));
}
