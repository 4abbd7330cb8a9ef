#include "tests/support/servers/icecast.h"

#include <stdexcept>

#include "platform/base/strings.h"
#include "tests/support/servers/tcp_connection.h"

namespace test {
namespace {

constexpr size_t kBurst = 65'535;

constexpr char kConfiguration[] = R"(<icecast>
  <hostname>127.0.0.1</hostname>
  <limits><burst-size>%zu</burst-size><source-timeout>60</source-timeout></limits>
  <authentication><source-password>secret</source-password></authentication>
  <listen-socket><port>%d</port><bind-address>127.0.0.1</bind-address></listen-socket>
  <paths><logdir>.</logdir><webroot>.</webroot><adminroot>.</adminroot></paths>
  <logging><errorlog>-</errorlog><accesslog>-</accesslog><loglevel>4</loglevel></logging>
</icecast>)";

}  // namespace

Icecast::Icecast() {
  const std::string text = base::StringPrintf(kConfiguration, kBurst, process_.port());
  process_.Start({"icecast2", "-c", process_.Write("icecast.xml", text)});
}

void Icecast::WaitForBurst(const std::string& mount) const {
  process_.WaitForLines("output", "Source creation complete", 1);
  auto listener = TcpConnection::Connect(process_.port());
  const size_t wanted = kBurst + 10'000;  // with the headers
  if (!listener || !listener->Send("GET " + mount + " HTTP/1.0\r\n\r\n") ||
      listener->Read(wanted).size() < wanted) {
    throw std::runtime_error("icecast doesn't send: " + process_.Read("output"));
  }
}

}  // namespace test
