#include <gmock/gmock.h>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/test_session.h"

namespace transfer {
namespace {

using testing::ElementsAre;
using zenmo_network::CommandCompletion;

std::string Text(const void* data, int32_t length) {
  return std::string(static_cast<const char*>(data), length);
}

// Refuses every command with 7, unless it is told to hold their completions.
struct Network : zenmo_network::SilentNetwork {
  uint64_t NewSerialID() override { return ++serials; }
  NetworkError ResolveHost(const std::string& host,
                           zenmo_network::ResolveCompletion completion) override {
    log.Add("resolve", host);
    completion(0xC800007F);
    return NetworkError::kOk;
  }
  NetworkError SendCommand(int32_t filter, int32_t command, uint64_t, const void* data,
                           int32_t length, int32_t limit, CommandCompletion completion) override {
    log.Add("command", filter, command, command == 168 ? "report" : Text(data, length), limit);
    if (holds) held.push_back(completion);
    return holds ? NetworkError::kOk : NetworkError::kNotRunning;
  }
  NetworkError NonblockingHttpByCommand(int32_t filter, int32_t command, bool get, uint64_t,
                                        const void* data, int32_t length, int32_t limit,
                                        CommandCompletion) override {
    log.Add("http", filter, command, get, Text(data, length), limit);
    return NetworkError::kNotRunning;
  }
  NetworkError NonblockingHttpWithHostPort(int32_t port, bool get, bool keep_alive, uint64_t,
                                           const void* data, int32_t length, int32_t limit,
                                           const std::string& host, CommandCompletion) override {
    log.Add("http", host, port, get, keep_alive, Text(data, length), limit);
    return NetworkError::kNotRunning;
  }
  NetworkError SendCommandWithSerial(int32_t filter, int32_t command, const void* data,
                                     int32_t length, uint64_t, int32_t limit,
                                     int32_t attempt) override {
    log.Add("once", filter, command, Text(data, length), limit, attempt);
    return NetworkError::kNotRunning;
  }
  NetworkError SendCommandToAddress(uint32_t ip, uint16_t port, int32_t command, const void* data,
                                    int32_t length, uint64_t, int32_t limit,
                                    int32_t attempt) override {
    log.Add("to", ip, port, command, Text(data, length), limit, attempt);
    return NetworkError::kNotRunning;
  }
  NetworkError PostToFirstServer(int32_t filter, int32_t command, const void* data, int32_t length,
                                 uint32_t*, int32_t*) override {
    log.Add("post", filter, command, Text(data, length));
    return NetworkError::kNotRunning;
  }

  CallLog log;
  // These belong to "listener".
  uint64_t serials = 0;
  bool holds = false;
  std::vector<CommandCompletion> held;
};

TEST(ServerRequests, PassTheirMembersOnOrAreDropped) {
  const auto network = zenmo::Make<Network>();
  TestSession session({network});
  const std::string refused = R"({"result":7,"serialID":"-5","type":75})";
  ExpectExchanges(
      session.host(), network->log,
      {
          {C::kDNSQuery,
           R"({"serialID":"-5","domain":"a"})",
           {"resolve a"},
           {R"({"ip":-939523969,"result":0,"serialID":"-5","type":65})"}},
          {C::kDNSQuery, R"({"serialID":"-5","domain":""})", {}},
          {C::kDNSQuery, R"({"serialID":"12abc","domain":"a"})", {}},

          {C::kHttpRequestByCommand,
           R"({"serialID":"-5","msTimeout":-1})",
           {"http 0 0 1 body -1"},
           {refused}},
          {C::kHttpRequestByCommand,
           R"({"serialID":"-5","msTimeout":9,"filterID":1,"commandID":2,"getMethod":false})",
           {"http 1 2 0 body 9"},
           {refused}},
          {C::kHttpRequestByCommand, R"({"serialID":"-5","msTimeout":-2})", {}},

          {C::kHttpRequestWithHostPort,
           R"({"serialID":"-5","msTimeout":9,"host":"h"})",
           {"http h 0 0 0 body 9"},
           {refused}},
          {C::kHttpRequestWithHostPort,
           R"({"serialID":"-5","msTimeout":9,"host":"h","port":8,"keepAlive":true})",
           {"http h 8 0 1 body 9"},
           {refused}},
          {C::kHttpRequestWithHostPort, R"({"serialID":"-5","msTimeout":9})", {}},

          {C::kPostToCommandServer,
           R"({"serialID":"-5","filterID":1,"commandID":2,"returnHost":true})",
           {"post 1 2 body"},
           {R"({"ip":0,"port":0,"serialID":"-5","type":74})"}},
          {C::kPostToCommandServer,
           R"({"serialID":"-5","filterID":1,"commandID":2})",
           {"post 1 2 body"}},
          {C::kPostToCommandServer,
           R"({"filterID":1,"commandID":2,"returnHost":true})",
           {"post 1 2 body"}},
          {C::kPostToCommandServer, R"({"filterID":-1,"commandID":2})", {}},

          {C::kServerCommand,
           R"({"serialID":"-5","filterID":1,"commandID":2,"msTimeout":9})",
           {"command 1 2 body 9"},
           {refused}},
          {C::kServerCommand,
           R"({"serialID":"-5","filterID":1,"commandID":2,"tryCount":3})",
           {},
           {R"({"result":5,"serialID":"-5","type":75})"}},
          {C::kServerCommand, R"({"serialID":"-5","filterID":1,"commandID":2})", {}},
          {C::kServerCommand,
           R"({"serialID":"-5","filterID":1,"commandID":"2","msTimeout":9})",
           {}},

          {C::kServerCommandWithSerial,
           R"({"serialID":"-5","filterID":1,"commandID":2,"msTimeout":9,"retryTimes":3})",
           {"once 1 2 body 9 3"}},
          {C::kServerCommandWithSerial,
           R"({"serialID":"-5","filterID":1,"commandID":2,"msTimeout":9})",
           {}},
          {C::kCommandToHost,
           R"({"serialID":"-5","commandID":2,"msTimeout":9,"host":-939523969,"port":8,"retryTimes":3})",
           {"to 3355443327 8 2 body 9 3"}},
          {C::kCommandToHost, R"({"commandID":2,"msTimeout":9})", {}},

          {TC::kIpcStatistics,
           R"({"serialID":"-5","userID":7})",
           {"command 7 168 report 0"},
           {refused}},
          {TC::kIpcStatistics, R"({"userID":7})", {}},
          {C::kNoOperation, R"({"serialID":"-5"})", {}},
      });
}

TEST(ServerRequests, AnswerEachOnceAlsoUnderTheSameHostSerial) {
  const auto network = zenmo::Make<Network>();
  network->holds = true;
  TestSession session({network});
  TestHost& host = session.host();
  for (int i = 0; i < 2; ++i) {
    host.Send(C::kServerCommand, R"({"serialID":"5","filterID":1,"commandID":2,"msTimeout":9})");
  }
  host.Rest();
  CommandCompletion first, second;
  session.Run([&] { first = network->held.at(0), second = network->held.at(1); });

  const int64_t before = (base::TimeTicks::Now() - base::TimeTicks()).InMicroseconds();
  second(2, zenmo::NetworkError::kOk, reinterpret_cast<const uint8_t*>("two"), 3);
  const TestHost::Answer answer = host.Await(C::kSyncReply);
  EXPECT_EQ(answer.text, R"({"result":0,"serialID":"5","type":75})");
  EXPECT_EQ(answer.body, "two");
  EXPECT_GE(std::stoll(answer.String("stat_RecvTick")), before);

  // The observer of replies takes the other pair, and the completion finds none.
  session.Tell(&ServerRequests::AsyncReply, 26, 1, CoreAnswer());
  first(1, zenmo::NetworkError::kTimedOut, nullptr, 0);
  session.Tell(&ServerRequests::AsyncReply, 26, 1, CoreAnswer());
  EXPECT_THAT(host.Rest(), ElementsAre(R"({"commandID":26,"result":0,"serialID":"5","type":75})",
                                       R"({"commandID":26,"result":0,"serialID":"1","type":76})"));
}

}  // namespace
}  // namespace transfer
