// A session as its host sees it.
#include <gmock/gmock.h>
#include <signal.h>
#include <stdlib.h>

#include <regex>

#include "tests/peerhost/service_process.h"

namespace transfer {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// "CC {...}" for CommunicationControl, "TC {...}" for TransportControl. Without its
// number, which the reports of counters move on.
std::string Next(HostChannel* session) {
  // Reports of counters are passed over. When nothing else comes within the limit, the text
  // "nothing" takes the message's place, so a comparison fails with readable output.
  const auto message = session->NextButCounters(kLimit);
  if (!message) return "nothing";
  const char* kind = message->type == IPC::kCommunicationControl ? "CC "
                     : message->type == IPC::kTransportControl   ? "TC "
                                                                 : "? ";
  // For example {"ipcSendId":"3","type":8} in a transport control message becomes TC {"type":8}.
  return kind + std::regex_replace(message->text, std::regex(R"("ipcSendId":"\d+",)"), "");
}

std::vector<std::string> Next(HostChannel* session, int count) {
  std::vector<std::string> messages;
  while (count-- > 0) messages.push_back(Next(session));
  // There are always as many entries as were asked for; each one that didn't come reads "nothing".
  return messages;
}

TEST(Greeting, TellsWhatIsReady) {
  // Each part of the greeting depends on the core's state. Without "started" there is neither a
  // status nor an address, and without "p2pReady" no type 8. An "alive" of 1 becomes status 1 and
  // "suspended 1" in the log, while 2 becomes status 0 and "suspended 0".
  const struct {
    const char* what;
    const char* script;
    std::vector<std::string> answers;
    const char* core_log;
  } cases[] = {
      {"all is well",
       R"({"started":true,"alive":2,"p2pReady":true})",
       {R"(CC {"status":0,"type":51})", R"(CC {"ip":-939524086,"port":7001,"type":5})",
        R"(TC {"type":8})"},
       "suspended 0"},
      {"the network is down",
       R"({"started":true,"alive":1})",
       {R"(CC {"status":1,"type":51})", R"(CC {"ip":-939524086,"port":7001,"type":5})"},
       "suspended 1"},
      {"the core hasn't started",
       R"({"alive":2,"p2pReady":true})",
       {R"(TC {"type":8})"},
       "version 1010"},
      {"only the network is there",
       R"({"started":true,"results":{"CreateKeyManagerInstance":-2147467263,
           "CreateP2PInstance":-2147467263,"CreateUploaderInstance":-2147467263}})",
       {R"(CC {"status":0,"type":51})", R"(CC {"ip":-939524086,"port":7001,"type":5})"},
       "version 1010"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ServiceProcess service(c.script);
    const auto session = service.OpenSession();
    session->Send(IPC::kCommunicationControl, R"({"type":1,"ipcSendId":"4"})");
    EXPECT_EQ(Next(session.get(), c.answers.size()), c.answers);
    // A gap shows that nothing else was said.
    session->Send(IPC::kTransportControl, R"({"type":1,"ipcSendId":"6"})");
    // 6 after 4 leaves out 5, which the service reports with type 99. Any further answer to the
    // greeting would turn up here in its place.
    EXPECT_THAT(Next(session.get()), HasSubstr(R"("type":99)"));
    EXPECT_THAT(service.CoreLog(), HasSubstr(c.core_log));
  }
}

TEST(MessageNumbers, AreCheckedForGaps) {
  struct Sent {
    IPC::MessageType kind;
    const char* json;
  };
  // The expected number goes on from the last one received, not from the one that was due. After
  // 4, a 6 is one gap and the 7 behind it none. A message that isn't looked at leaves the count
  // alone: after the ignored 9s, 5 still follows 4.
  const struct {
    const char* what;
    std::vector<Sent> messages;  // behind a greeting with number 4
    int gaps;
  } cases[] = {
      {"every kind counts",
       {{IPC::kCommunicationControl, R"({"type":2,"ipcSendId":"5"})"},
        {IPC::kCommunicate, R"({"type":2,"ipcSendId":"6"})"},
        {IPC::kTransportControl, R"({"type":2,"ipcSendId":"7"})"},
        {IPC::kTransport, R"({"type":2,"ipcSendId":"8"})"},
        {IPC::kCloudUploadControl, R"({"type":2,"ipcSendId":"9"})"}},
       0},
      {"a gap is told once",
       {{IPC::kTransportControl, R"({"type":2,"ipcSendId":"6"})"},
        {IPC::kTransportControl, R"({"type":2,"ipcSendId":"7"})"}},
       1},
      {"no number counts as 0",
       {{IPC::kTransportControl, R"({"type":2})"},
        {IPC::kTransportControl, R"({"type":2,"ipcSendId":"1"})"},
        {IPC::kTransportControl, R"({"type":2,"ipcSendId":"2x"})"},
        {IPC::kTransportControl, R"({"type":2,"ipcSendId":"1"})"}},
       2},
      {"without a type it isn't looked at",
       {{IPC::kTransportControl, R"({"ipcSendId":"9"})"},
        {IPC::kTransportControl, R"({"type":0,"ipcSendId":"9"})"},
        {IPC::kP2PDownloadTestControl, R"({"type":2,"ipcSendId":"9"})"},
        {IPC::kTransportControl, R"({"type":2,"ipcSendId":"5"})"}},
       0},
  };
  // With only "p2pReady" set, a greeting has a single answer, type 8, which the loop below uses as
  // its end mark.
  ServiceProcess service(R"({"p2pReady":true})");
  const auto session = service.OpenSession();
  const std::string greeting = R"({"type":1,"ipcSendId":"4"})";
  session->Send(IPC::kCommunicationControl, greeting);
  EXPECT_THAT(Next(session.get()), HasSubstr(R"("type":8)"));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    for (const Sent& message : c.messages) session->Send(message.kind, message.json);
    // This greeting does two jobs. It sets the count back to 4 for the next case, without being a
    // gap itself, and its answer comes behind all reports of gaps and so ends the counting.
    session->Send(IPC::kCommunicationControl, greeting);
    int gaps = 0;
    while (Next(session.get()).find(R"("type":99)") != std::string::npos) ++gaps;
    EXPECT_EQ(gaps, c.gaps);
  }
}

TEST(Initialisation, ConfiguresAndStartsTheCore) {
  ServiceProcess service(R"({"notices":[0,1,2]})");
  const auto session = service.OpenSession();
  session->Send(IPC::kCommunicationControl,
                R"({"type":18,"ipcSendId":"1","userID":42,"port":"no number"})");
  // What the core then tells goes to every session.
  EXPECT_THAT(Next(session.get(), 7),
              ElementsAre(HasSubstr(R"("status":0,"type":51)"), HasSubstr(R"("type":5)"),
                          HasSubstr(R"("status":1,"type":51)"), HasSubstr(R"("type":5)"),
                          HasSubstr(R"("status":2,"type":51)"), HasSubstr(R"("type":5)"),
                          HasSubstr(R"("type":8)")));
  const std::string folder = getenv("XDG_DATA_HOME") + std::string("/zenmo_kelo");
  // The two log lines are compared as one text, so the start has to follow directly on the
  // configuration.
  EXPECT_THAT(service.CoreLog(), HasSubstr("config " + folder + " 7000 42 policy\nstart\n"));
}

TEST(Initialisation, StartsTheRealCore) {
  ServiceProcess service("", "nettrans.so");
  const auto session = service.OpenSession();
  session->Send(IPC::kCommunicationControl, R"({"type":18,"ipcSendId":"1","port":27100})");
  // It takes a moment, and a greeting says nothing until then.
  std::optional<HostChannel::Received> status;
  // Each round greets again and waits 20 ms for an answer. A closed session also ends the loop,
  // and the assertion below then fails.
  while (!status && !session->is_closed()) {
    session->Send(IPC::kCommunicationControl, R"({"type":1})");
    status = session->NextButCounters(base::TimeDelta::FromMilliseconds(20));
  }
  ASSERT_TRUE(status);
  EXPECT_THAT(status->text, HasSubstr(R"("status":0,"type":51)"));
  // Only the first three digits are compared, so the core may settle on a port near 27100, such as
  // 27101.
  EXPECT_THAT(Next(session.get()), HasSubstr(R"("port":271)"));
  kill(service.id(), SIGTERM);
  // Stricter than the destructor, which also accepts a death by SIGTERM. As the end is collected
  // here, the destructor has nothing left to do.
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

}  // namespace
}  // namespace transfer
