// Sends one crash report, and deletes it whether that worked or not. Only without a server to
// send it to, the file stays.
//
//   faultmail /stack FILE                       the file as it is
//   faultmail /dmp FILE KEY                     compressed, with a key of 32 hexadecimal digits
//   faultmail /dmpw FILE VERSION|FLAG|HASH|EXE| in a zip archive
//
// The exit code is the number that the server's reply begins with, else 0; after /dmpw it is 0.
#include <signal.h>

#include "faultmail/reports.h"
#include "platform/base/files.h"
#include "platform/base/strings.h"

namespace {

int SendReport(int argc, char** argv) {
  if (argc < 3) return 0;
  const std::string_view mode = argv[1];
  const base::FilePath file = base::FilePath::FromUTF8(argv[2]);
  if (!base::PathExists(file)) return 0;
  if (base::EqualsIgnoreCase(mode, "/stack")) return faultmail::SendStack(file);
  if (argc < 4) return 0;
  if (base::EqualsIgnoreCase(mode, "/dmp")) return faultmail::SendCompressedDump(file, argv[3]);
  if (base::EqualsIgnoreCase(mode, "/dmpw")) faultmail::SendZippedDump(file, argv[3]);
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  signal(SIGPIPE, SIG_IGN);  // the server may go, and so may whoever reads standard error
  const int number = SendReport(argc, argv);
  // Cut to the eight bits of an exit code, it could pass for another number.
  return number >= 0 && number <= 255 ? number : 255;
}
