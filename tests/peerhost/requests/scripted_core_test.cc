// What the real core can't show: keys, missing objects, crashes.
#include <gmock/gmock.h>
#include <signal.h>
#include <stdlib.h>

#include "platform/base/strings.h"
#include "tests/peerhost/requests/started_service.h"

namespace transfer {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

constexpr char kOnlyTheNetwork[] = R"({"results":{"CreateKeyManagerInstance":-2147467263,
    "CreateP2PInstance":-2147467263,"CreateUploaderInstance":-2147467263}})";

TEST(Keys, ThatAreMissingReachEverySessionWhenTheCoreReportsThem) {
  ServiceProcess service(R"({"keys":{"7":"AB01"},"results":{"CreateP2PInstance":-2147467263,
                                                            "CreateUploaderInstance":-2147467263}})");
  TestHost host(service.OpenSession());
  TestHost second(service.OpenSession());
  host.Send(CC::kInitialise, R"({"userID":1001})");
  host.Send(TC::kQueryKey, R"({"keyid":7})");
  EXPECT_EQ(host.Await(TC::kKeyInfo).text,
            R"({"alloc":false,"key":"AB01","keyid":7,"succeeded":1,"type":94})");
  host.Send(TC::kQueryKey, R"({"keyid":8})");
  EXPECT_THAT(host.Rest(), IsEmpty());
  EXPECT_THAT(second.Rest(), IsEmpty());
  EXPECT_THAT(service.CoreLog(),
              HasSubstr(R"(command 161 "key 8" filter 1001 serial 1 limit -1 attempt 0)"));

  service.Raise(R"({"reply 162":{}})");
  service.Raise(R"({"key":{"id":8,"bytes":"CD02"}})");
  for (TestHost* each : {&host, &second}) {
    EXPECT_EQ(each->Await(TC::kKeyInfo).text,
              R"({"alloc":false,"key":"CD02","keyid":8,"succeeded":1,"type":94})");
  }
  EXPECT_THAT(service.CoreLog(), HasSubstr("key reply"));
}

// Every member that a request of these topics may have, all with one value.
std::string AllMembers(const std::string& serial, const std::string& value) {
  std::string members = R"({"serialID":)" + serial;
  for (const std::string& name : base::SplitString(
           std::string("domain msTimeout filterID commandID getMethod host port keepAlive "
                       "returnHost tryCount retryTimes TransmissionType url headers queries "
                       "isGetMethod blockReply uploadFile uploadFileContentType download_task_id "
                       "userID clientVersion sendCount recvCount hash report_time duration_of_stat "
                       "url_host http_port https_port checkConnectivity count userId userToken "
                       "vipType vipToken enable area_code check_server_port keyid command"),
           ' ')) {
    members += ",\"" + name + "\":" + value;
  }
  // Nothing may leave the machine.
  return members + R"(,"check_server_ip":"127.0.0.1"})";
}

void SendEveryTypeInEveryShape(TestHost* host) {
  std::vector<MessageId> ids;
  for (int type : {64, 66, 67, 68, 70, 71, 72, 73, 78, 95, 96, 97, 123}) ids.push_back(C{type});
  for (int type : {1, 80, 109, 110, 111, 112, 113, 116, 119, 132}) ids.push_back(CC{type});
  for (int type : {88, 93, 104, 105, 106, 107, 108, 115, 117, 118, 120, 121, 122, 127, 129, 131,
                   134, 135, 136}) {
    ids.push_back(TC{type});
  }
  for (MessageId id : ids) {
    host->Send(id);
    // As an address the integer is 127.0.0.128.
    for (const char* value :
         {"null", "true", "-2147483521", "1e300", R"("a..b")", "[1]", R"({"a":1})"}) {
      host->Send(id, AllMembers(R"("5")", value));
      host->Send(id, AllMembers(value, value), "body");
    }
  }
}

TEST(WrongMembers, LeaveTheSessionWorking) {
  for (const auto& [script, core] : {std::pair{kOnlyTheNetwork, "scripted_nettrans.so"},
                                     {"{}", "scripted_nettrans.so"},
                                     {"", "nettrans.so"}}) {
    SCOPED_TRACE(std::string(core) + script);
    ServiceProcess service(script, core);
    TestHost host(service.OpenSession());
    if (*script == '\0') {
      SendEveryTypeInEveryShape(&host);  // also before the start
      StartCore(&host);
    }
    SendEveryTypeInEveryShape(&host);
    host.Send(CC::kQueryHostMap, R"({"serialID":"6"})");
    while (host.Await(CC::kHostMap).String("serialID") != "6") {
    }
    host.Leave();
    EXPECT_EQ(service.WaitForExitCode(), 0);
  }
}

TEST(CrashTest, NeedsItsSetting) {
  {
    ServiceProcess service;
    TestHost host(service.OpenSession());
    host.Send(TC::kExceptionTest, R"({"command":1})");
    EXPECT_NO_THROW(host.Rest());
  }
  setenv("ZENMO_CRASH_TEST", "1", 1);
  for (const auto& [command, signal] :
       {std::pair{1, SIGSEGV}, {2, SIGABRT}, {4, SIGABRT}, {5, SIGILL}}) {
    SCOPED_TRACE(command);
    ServiceProcess service;
    TestHost host(service.OpenSession());
    host.Send(TC::kExceptionTest, R"({"command":3})");
    EXPECT_NO_THROW(host.Rest());
    host.Send(TC::kExceptionTest, base::StringPrintf(R"({"command":%d})", command));
    EXPECT_EQ(service.WaitForExitCode(kLimit * 2), -signal);
  }
  unsetenv("ZENMO_CRASH_TEST");
}

}  // namespace
}  // namespace transfer
