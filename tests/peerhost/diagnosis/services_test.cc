// The basic information, and the checks of the lyric, search and login services.
#include <gmock/gmock.h>
#include <stdlib.h>

#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "nettrans/testing/command_server.h"
#include "nettrans/testing/text_bytes.h"
#include "platform/base/md5.h"
#include "platform/base/strings.h"
#include "platform/win32/console_capture.h"
#include "tests/peerhost/diagnosis/diagnosis.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"

namespace transfer {
namespace {

using base::StringPrintf;
using nettrans_testing::CommandServer;
using nettrans_testing::TextFromHex;
using nettrans_testing::TextOf;
using test::ScriptedServer;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr char kDesKey[] = "0123456789ABCDEF";
constexpr char kDesVector[] = "1234567890ABCDEF";
constexpr char kDigest[] = "9e4f1a7c03d85b62f0a9c41e7b3d6058";

// Throws when the command fails.
std::string Shell(const std::string& command) {
  ConsoleCapture shell = ConsoleCapture::Launch({"sh", "-c", command}).value();
  const std::string output = shell.ReadToEnd();
  if (shell.process->exit_code() != 0) throw std::runtime_error(command + ": " + output);
  return output;
}

std::string DesEncrypted(const std::string& text) {
  const std::string cipher = Shell(StringPrintf(
      "printf %%s '%s' | openssl enc -des-cbc -provider legacy -provider default -K %s -iv %s",
      text.c_str(), kDesKey, kDesVector));
  return base::HexEncode(cipher.data(), cipher.size());
}

std::string Candidate(int id, int score, const char* key) {
  return StringPrintf(
      R"({"id":"%d","score":%d,"accesskey":"%s","uid":"1","singer":"a","song":"b","duration":1,"adjust":0})",
      id, score, key);
}

// The first datagram gets lost. All others are accepted.
class LoginServer : public CommandServer {
 public:
  LoginServer()
      : CommandServer([is_lost = true](const Request&) mutable {
          return std::exchange(is_lost, false) ? nettrans_testing::Bytes()
                                               : nettrans_testing::Bytes{1, 0};
        }) {}
};

TEST(BasicInformation, IsTheAddressAndWhatTwoProgramsPrint) {
  LoginServer login;
  StartedService service(ServerOf(1, login.item()));
  Diagnosis run = Diagnose(&service.host, DetectRequest(24));

  const std::string system = Shell("uname -a");
  const std::string routes = Shell("/bin/ip route show table all");
  const std::vector<std::string> nat_kinds = {"外A", "内A", "内B", "内C", "外B"};
  const std::string address = "公网IP，端口，网络类型：" +
                              zenmo::SockAddrToString(OwnPublicIp(&service.host)) + ":0 " +
                              nat_kinds.at(OwnNatType(&service.host));
  EXPECT_THAT(run.lines,
              ElementsAre("# ", "# 检测基本信息", "- 客户端版本1010", "- 独立检测工具中尝试登陆...",
                          "- 独立检测工具中登陆成功", "- " + address, "- " + system, "- " + routes,
                          "4/3", "# 检测基本信息 结束", "7/3"));
  EXPECT_EQ(run.results[4], address + system + routes);
  const std::string body = TextOf(login.WaitForRequests(1)[0].payload);
  EXPECT_EQ(body.size(), 42u);
  EXPECT_THAT(body, StartsWith(TextFromHex("01004C000000")));

  const std::string parent = "^PPid:.\\b" + std::to_string(service.process.id()) + "$";
  EXPECT_EQ(Shell("grep -ls '" + parent + "' /proc/[0-9]*/status; true"), "")
      << "no zombie is left";
  EXPECT_THAT(Diagnose(&service.host, DetectRequest(8)).lines, Not(Contains(HasSubstr("登陆"))));
}

class Services : public testing::Test {
 protected:
  struct Settings {
    Settings() {
      setenv("ZENMO_LOGIN_DES_KEY", kDesKey, 1);
      setenv("ZENMO_LOGIN_DES_VECTOR", kDesVector, 1);
    }
    ~Settings() {
      unsetenv("ZENMO_LOGIN_DES_KEY");
      unsetenv("ZENMO_LOGIN_DES_VECTOR");
    }
  };

  static ScriptedServer::Then Answer(const test::HttpRequest& request,
                                     test::TcpConnection& client) {
    const std::string path = request.target.substr(0, request.target.find('?'));
    if (path == "/silent") return ScriptedServer::StaySilent(request, client);
    std::string body;
    if (path == "/lyrics") {
      body = R"({"proposal":"7","status":200,"info":"","keyword":"","candidates":[)" +
             Candidate(7, 60, "A+B&c d") + "," + Candidate(8, 90, "best") + "," +
             Candidate(9, 75, "other") + "]}";
    }
    if (path == "/broken") body = R"({"proposal":"0","status":500})";
    client.Send(test::HttpAnswer(path == "/missing" ? 404 : 200, body));
    return ScriptedServer::kKeepOpen;
  }

  std::string Request(const char* lyrics, const char* songs, const char* login = "/login") {
    return DetectRequest(2, {{"zenmo_service.lyric_service_song_name", "晴 天"},
                             {"zenmo_service.lyric_service_song_hash", "AB12"},
                             {"zenmo_service.lyric_service_song_duration", 269000},
                             {"zenmo_service.lyric_service_search_url", web_.Url(lyrics)},
                             {"zenmo_service.lyric_service_download_url", web_.Url("/download")},
                             {"zenmo_service.song_search_url", web_.Url(songs)},
                             {"zenmo_service.song_search_keyword", "a&b %s"},
                             {"zenmo_service.http_login_url", web_.Url(login)},
                             {"zenmo_service.app_id", 1001},
                             {"zenmo_service.app_key", app_key_},
                             {"zenmo_service.public_key", public_key_}});
  }

  void MakeKeys() {
    Shell("openssl genrsa -out " + private_key_ + " 1024");
    public_key_ = DesEncrypted(
        Shell("openssl pkey -pubout -outform DER -in " + private_key_ + " | base64 -w0"));
    app_key_ = DesEncrypted("the app key");
  }

  // The bodies of both logins of one account.
  void ExpectLogins(uint32_t user, const std::string& digest, const std::string& http,
                    const std::string& udp) {
    SCOPED_TRACE(http);
    const TestHost::Answer body{*base::JSONReader::Read(http)->AsDictionary(), http, {}};
    const std::string time = body.String("clienttime");
    EXPECT_NEAR(std::stoll(time), base::Time::Now().ToInternalValue(), 120e6);
    EXPECT_EQ(body.Integer("appid"), 1001);
    EXPECT_EQ(body.Integer("clientver"), 1010);
    EXPECT_EQ(body.String("username"), std::to_string(user));
    EXPECT_EQ(body.String("key"), base::MD5String("1001the app key1010" + time));
    std::string inner = R"({"clienttime":")" + time + R"(","pwd":")" + digest + R"("})";
    inner.resize(128);
    EXPECT_EQ(Shell("openssl pkeyutl -decrypt -pkeyopt rsa_padding_mode:none -inkey " +
                    private_key_ + " -in " + test::WriteFile("p", TextFromHex(body.String("p")))),
              inner);

    ASSERT_EQ(udp.size(), 76 + digest.size());
    EXPECT_EQ(udp.substr(0, 6), Raw<uint16_t>(1) + Raw(user));
    EXPECT_EQ(udp.substr(12, 3), OwnNatType(host_) + TextFromHex("0002"));
    EXPECT_THAT(udp.substr(21),
                StartsWith(Raw<uint32_t>(1010) + digest + '\0' + TextFromHex(body.String("mid")) +
                           Raw<uint16_t>(3398) + std::string(16, '\0')));
  }

  const Settings settings_;
  const std::string private_key_ = test::PathForMedia("login.pem");
  std::string app_key_, public_key_;
  ScriptedServer web_{&Answer};
  LoginServer login_;
  StartedService service_{ServerOf(1, login_.item())};
  TestHost* const host_ = &service_.host;
};

TEST_F(Services, AllAnswer) {
  MakeKeys();
  Diagnosis run = Diagnose(host_, Request("/lyrics", "/songs"));
  ASSERT_EQ(run.lines.size(), 2u + 21 + 3);
  EXPECT_EQ(run.lines[23], "1/3");
  const auto table = base::JSONReader::Read(run.results[1]);
  EXPECT_EQ(table->AsDictionary()->Find("contents")->AsList()->size(), 21u);
  EXPECT_THAT(
      run.results[1],
      EndsWith(
          R"json("test":"用户11236519登录(UDP)"}],"testid":1,"testname":"检测Zenmo服务"})json"));
  EXPECT_THAT(run.lines, Not(Contains(testing::AnyOf(HasSubstr(kDigest), HasSubstr("app key")))));

  const std::vector<test::HttpRequest> http = web_.WaitForRequests(12);
  EXPECT_EQ(
      http[0].target,
      "/lyrics?ver=1&man=yes&client=pc&keyword=%E6%99%B4%20%E5%A4%A9&duration=269000&hash=AB12");
  EXPECT_EQ(http[1].target,
            "/download?ver=1&client=pc&id=7&accesskey=A+B%26c%20d&fmt=krc&charset=utf8");
  EXPECT_EQ(http[2].target,
            "/songs?keyword=a%26b%20%25s&page=1&pagesize=40&filter=0&bitrate=0&isfuzzy=0&tag=em"
            "&inputtype=0&platform=PcFilter&userid=0&clientver=0&iscorrection=0");
  EXPECT_EQ(run.lines[2],
            "- 搜索歌词成功,song_name=晴 天,song_hash=AB12,song_duration=269000,request_url=" +
                web_.Url(http[0].target));
  EXPECT_EQ(run.lines[4], "- 歌曲搜索成功,keyword=a&b %s,request_url=" + web_.Url(http[2].target));
  EXPECT_EQ(run.lines[5], "- 用户1001登录(HTTP)成功");

  // A busy machine may lose more than the one datagram.
  std::vector<std::string> udp;
  for (const auto& request : login_.WaitForRequests(10)) {
    if (udp.empty() || udp.back() != TextOf(request.payload))
      udp.push_back(TextOf(request.payload));
  }
  ASSERT_EQ(udp.size(), 9u);
  ExpectLogins(1001, "", http[3].body, udp[0]);
  for (uint32_t i = 0; i < 8; ++i)
    ExpectLogins(11236512 + i, kDigest, http[4 + i].body, udp[1 + i]);
}

TEST_F(Services, EachFailureIsTold) {
  const Diagnosis run = Diagnose(host_, Request("/broken", "/missing"));
  ASSERT_EQ(run.lines.size(), 2u + 20 + 3) << "no lyric is downloaded";
  EXPECT_THAT(
      run.lines[2],
      StartsWith("- 搜索歌词失败,err_msg={歌词服务响应异常,content.Status=500},song_name="));
  EXPECT_THAT(
      run.lines[3],
      StartsWith("- 歌曲搜索失败,err_msg={http请求失败,err_code=0,status_code=404},keyword="));
  EXPECT_EQ(run.lines[4],
            "- 用户1001登录(HTTP)失败,err_msg={http请求失败,err_code=-1,status_code=0}");
  EXPECT_EQ(run.lines[22], "1/2");
}

TEST_F(Services, AStopEndsTheLoginsAndKeepsTheRowsSoFar) {
  MakeKeys();
  host_->Send(CC::kStartDetect, Request("/empty", "/songs", "/silent"));
  EXPECT_THAT(web_.WaitForRequests(4)[1].target, HasSubstr("&id=0&accesskey=&"));
  host_->Send(CC::kStopDetect);
  EXPECT_THAT(AwaitDiagnosis(host_).lines,
              ElementsAre("# ", "# 检测Zenmo服务", StartsWith("- 搜索歌词成功"),
                          StartsWith("- 下载歌词成功"), StartsWith("- 歌曲搜索成功"), "1/3",
                          "# 检测Zenmo服务 结束", "6/3"));
  EXPECT_TRUE(login_.WaitForRequests(0).empty());
}

}  // namespace
}  // namespace transfer
