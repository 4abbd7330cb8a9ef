/*
 * Starts an Icecast server and holds a test back until it can be used. The constructor repeats
 * Start, with a new process each time, until one has settled. WaitForBurst is for the time after a
 * source has been started: it waits for the log to name one, then listens itself to see that data
 * flows.
 */
#include "tests/support/servers/icecast.h"

#include <stdexcept>
#include <thread>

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

// Its threads race as they start, and about once in a hundred times it crashes.
Icecast::Icecast() {
  for (int attempt = 1;; ++attempt) {
    try {
      Start();
      return;
    } catch (const std::runtime_error&) {
      // Three failures are passed over; the fourth reaches the test.
      if (attempt == 4) throw;
    }
  }
}

// Returns when the last of its threads has begun its work.
void Icecast::Start() {
  // Ends the process of a failed attempt, if there was one, before the next begins.
  process_.emplace();
  const std::string text = base::StringPrintf(kConfiguration, kBurst, process_->port());
  process_->Start({"icecast2", "-c", process_->Write("icecast.xml", text)});
  for (bool settled = false; !settled;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    // The log is read before the connection is tried, so a server that writes the line and then
    // crashes can still be found out in the same round.
    settled = process_->Read("output").find("checking master stream list") != std::string::npos;
    if (!TcpConnection::Connect(process_->port())) {
      throw std::runtime_error("icecast has ended: " + process_->Read("output"));
    }
  }
}

void Icecast::WaitForBurst(const std::string& mount) const {
  process_->WaitForLines("output", "Source creation complete", 1);
  auto listener = TcpConnection::Connect(process_->port());
  // 75,535 bytes, which leaves a whole burst even after the headers have taken their share.
  const size_t wanted = kBurst + 10'000;  // with the headers
  if (!listener || !listener->Send("GET " + mount + " HTTP/1.0\r\n\r\n") ||
      listener->Read(wanted).size() < wanted) {
    throw std::runtime_error("icecast doesn't send: " + process_->Read("output"));
  }
}

}  // namespace test
