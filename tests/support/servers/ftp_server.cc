/*
 * Runs a small Python server as a process of its own and learns from files what it does. The
 * script notes each command line in "commands" and its IPv6 port in "ipv6_port"; the methods here
 * wait for those lines to appear. What a test puts under "files" is what clients see.
 */
#include "tests/support/servers/ftp_server.h"

namespace test {
namespace {

// The four arguments must come in the order in which the constructor passes them, with an empty
// string for what isn't wanted. A command is noted before it is refused, so refused ones are in
// the log, too.
constexpr char kProgram[] = R"(
import sys
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import FTPServer

port, passive_address, refused, ipv6 = sys.argv[1:]

class Handler(FTPHandler):
    authorizer = DummyAuthorizer()
    banner = "A greeting that is too long for one line, so that the reply has to go on in another"
    masquerade_address = passive_address or None
    auth_failed_timeout = 0.001

    def pre_process_command(self, line, command, argument):
        with open("commands", "a", encoding="utf-8") as log:
            print(line, file=log)
        if command in refused.split():
            self.respond("502 Not here.")
        else:
            super().pre_process_command(line, command, argument)

Handler.authorizer.add_anonymous("files")
Handler.authorizer.add_user("localhost", "p@ss", "files")
with open("ipv6_port", "w") as file:
    try:
        print(FTPServer(("::1", 0), Handler).address[1] if ipv6 else 0, file=file)
    except OSError:
        print(0, file=file)
FTPServer(("127.0.0.1", int(port)), Handler).serve_forever()
)";

}  // namespace

FtpServer::FtpServer(const Options& options) {
  // The script's users are given the folder "files", which must exist when it starts, even if a
  // test puts nothing there.
  Put(".keep", "");
  process_.Start({"python3", "-X", "utf8", process_.Write("server.py", kProgram),
                  std::to_string(port()), options.passive_address, options.refused,
                  options.listens_on_ipv6 ? "yes" : ""});
}

int FtpServer::ipv6_port() const {
  return std::stoi(process_.WaitForLines("ipv6_port", "", 1).at(0));
}

std::string FtpServer::Url(const std::string& path) const {
  return "ftp://127.0.0.1:" + std::to_string(port()) + path;
}

std::vector<std::string> FtpServer::WaitForSessions(size_t count) const {
  // The first call only waits for the sessions to end; the second takes all the lines.
  process_.WaitForLines("commands", "QUIT", count);
  return process_.WaitForLines("commands", "", 0);
}

}  // namespace test
