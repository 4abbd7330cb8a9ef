// The course of a diagnosis, its checks of web sites and the cloud, and how it is stopped.
#include <gmock/gmock.h>

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "tests/peerhost/diagnosis/diagnosis.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/scripted_server.h"

namespace transfer {
namespace {

using test::ScriptedServer;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class Diagnosing : public testing::Test {
 protected:
  StartedService service_;
  TestHost* const host_ = &service_.host;
};

TEST_F(Diagnosing, AnyAnswerShowsThatAWebSiteIsReachable) {
  const test::Nginx nginx;
  const test::ReservedPort closed;
  const std::string missing = nginx.Url("/missing");
  const std::string dead = "http://127.0.0.1:" + std::to_string(closed.number()) + "/";
  Diagnosis run = Diagnose(host_, DetectRequest(1, {{"www.url_list", UrlList({missing, dead})}}));
  EXPECT_THAT(run.lines,
              ElementsAre("# 检测 WWW 访问", "- 访问网站" + missing + " 成功",
                          "- 访问网站" + dead + " 失败", "0/3", "# 检测 WWW 访问 结束", "7/3"));
  EXPECT_EQ(run.results[0], R"({"contents":[{"result":"成功","test":")" + missing +
                                R"("},{"result":"失败","test":")" + dead +
                                R"("}],"testid":0,"testname":"检测 WWW 访问"})");
  EXPECT_EQ(run.results[7], "");
}

TEST_F(Diagnosing, AWebSiteGetsThreeAttempts) {
  ScriptedServer late([](const test::HttpRequest& request, test::TcpConnection& client) {
    client.Send(request.connection == 3 ? test::HttpAnswer(200, "", "Connection: close\r\n")
                                        : "no HTTP");
    return ScriptedServer::kClose;
  });
  // Another host, since the core also tries the port at which a host has last answered.
  ScriptedServer broken("no HTTP", "127.0.0.2");
  const Diagnosis run =
      Diagnose(host_, DetectRequest(1, {{"www.url_list", UrlList({broken.Url(), late.Url()})}}));
  EXPECT_THAT(run.lines, Contains("- 访问网站" + late.Url() + " 成功"));
  EXPECT_EQ(broken.connections(), 3);
}

TEST_F(Diagnosing, AMessageWithoutARequiredMemberStartsNothing) {
  for (const char* path : {"www", "www.url_list", "cloud_download", "zenmo_service", "p2p"}) {
    host_->Send(CC::kStartDetect, DetectRequest(1, {{path, 5}}));
  }
  EXPECT_THAT(Diagnose(host_, DetectRequest(16)).lines, ElementsAre("7/3"));
  EXPECT_THAT(host_->Rest(), Not(Contains(HasSubstr("DetectType"))));
}

TEST_F(Diagnosing, WithoutFlagsAllChecksRunInTheirOrder) {
  base::ListValue sites;
  sites.Append("no object");
  sites.Append(base::DictionaryValue());
  Diagnosis run = Diagnose(host_, DetectRequest(0, {{"www.url_list", sites}}));
  EXPECT_THAT(run.lines, Contains("- 访问网站 失败").Times(1));
  EXPECT_THAT(run.lines, Contains("- 独立检测工具中登陆失败"));
  std::erase_if(run.lines, [](const std::string& line) { return line.starts_with("- "); });
  EXPECT_THAT(run.lines,
              ElementsAre("# 检测 WWW 访问", "0/2", "# 检测 WWW 访问 结束",        //
                          "# 检测 云下载", "3/2", "# 检测云下载 结束",             //
                          "# ", "# 检测基本信息", "4/3", "# 检测基本信息 结束",    //
                          "# ", "# 检测 P2P 下载", "2/2", "# 检测 P2P 下载 结束",  //
                          "# ", "# 检测Zenmo服务", "1/2", "# 检测Zenmo服务 结束", "7/3"));

  EXPECT_THAT(Diagnose(host_, DetectRequest(1)).lines,
              ElementsAre("# 检测 WWW 访问",
                          R"(# 检测 WWW 访问 失败,配置项"WWW_DETECT_URL_COUNT"为0)", "7/3"));
}

TEST_F(Diagnosing, TheCloudHasToDeliverTheWholeFile) {
  const test::Nginx nginx;
  nginx.Put("song", std::string(5'000'000, 's'));
  ScriptedServer cut("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\nhalf");
  const auto download = [&](const std::string& url) {
    return Diagnose(host_, DetectRequest(32, {{"cloud_download.url", url}}));
  };
  Diagnosis run = download(nginx.Url("/song"));
  EXPECT_THAT(run.lines,
              ElementsAre("# 检测 云下载", "- 歌曲云下载成功", "3/3", "# 检测云下载 结束", "7/3"));
  EXPECT_EQ(
      run.results[3],
      R"({"contents":[{"result":"成功","test":"歌曲云下载"}],"testid":3,"testname":"检测 云下载"})");
  for (const std::string& url : {nginx.Url("/missing"), cut.Url()}) {
    EXPECT_THAT(download(url).lines,
                ElementsAre("# 检测 云下载", "- 歌曲云下载失败", "3/2", "# 检测云下载 结束", "7/3"))
        << url;
  }
}

// The parameter is the flag of the check that waits for a server, which needs minutes.
class SlowServer : public Diagnosing, public testing::WithParamInterface<int> {
 protected:
  static ScriptedServer::Then Drip(const test::HttpRequest&, test::TcpConnection& client) {
    client.Send("HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\n");
    while (client.Send("x")) std::this_thread::sleep_for(std::chrono::seconds(1));
    return ScriptedServer::kClose;
  }

  SlowServer() {
    host_->Send(CC::kStartDetect,
                DetectRequest(GetParam() | 8, {{"www.url_list", UrlList({slow_.Url()})},
                                               {"cloud_download.url", slow_.Url()}}));
    slow_.WaitForRequests(1);
  }

  ScriptedServer slow_{&Drip};
  const std::string heading_ = GetParam() == 1 ? "# 检测 WWW 访问" : "# 检测 云下载";
};

TEST_P(SlowServer, DoesNotHoldUpAStop) {
  host_->Send(CC::kStartDetect, DetectRequest(16, {{"p2p", 5}}));  // leaves the run alone
  EXPECT_EQ(host_->Await(CC::kDetectLog).String("log"), heading_.substr(2));
  EXPECT_THAT(host_->Rest(), Not(Contains(HasSubstr("DetectType"))));

  const base::TimeTicks start = base::TimeTicks::Now();
  host_->Send(CC::kStopDetect);
  EXPECT_THAT(AwaitDiagnosis(host_).lines, ElementsAre("6/3"));
  RecordProperty("stop_ms", (base::TimeTicks::Now() - start).InMilliseconds());
}

TEST_P(SlowServer, DoesNotHoldUpTheNextRunWhichTheOldNoticeLeavesAlone) {
  const test::Nginx nginx;
  const std::string url = nginx.Url();
  EXPECT_THAT(Diagnose(host_, DetectRequest(1, {{"www.url_list", UrlList({url})}})).lines,
              ElementsAre(heading_, "6/3"));
  EXPECT_THAT(AwaitDiagnosis(host_).lines,
              ElementsAre("# 检测 WWW 访问", "- 访问网站" + url + " 成功", "0/3",
                          "# 检测 WWW 访问 结束", "7/3"));
}

TEST_P(SlowServer, DoesNotKeepTheServiceFromEndingWithItsHost) {
  const base::TimeTicks start = base::TimeTicks::Now();
  host_->Leave();
  EXPECT_EQ(service_.process.WaitForExitCode(), 0);
  RecordProperty("exit_ms", (base::TimeTicks::Now() - start).InMilliseconds());
}

INSTANTIATE_TEST_SUITE_P(WwwAndCloud, SlowServer, testing::Values(1, 32));

}  // namespace
}  // namespace transfer
