// The servers that other tests rely on, as curl sees them.
#include <gmock/gmock.h>

#include "tests/support/media.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/servers/tinyproxy.h"

namespace test {
namespace {

std::string Curl(const std::string& arguments) {
  const std::string path = PathForMedia("curl.out");
  const std::string command = "curl -qsf --noproxy '' -x '' " + arguments + " >'" + path + "'";
  return system(command.c_str()) == 0 ? ReadFile(path) : "failed";
}

TEST(TestServers, NginxSpeaksTlsUnderTheNameOfItsCertificate) {
  const CertificateAuthority authority;
  const Nginx nginx({.addresses = {"127.0.0.2"}, .certificate = authority.Issue("localhost")});
  nginx.Put("a/b", "text");
  const std::string trust = "--cacert '" + authority.bundle_path() + "' ";
  const std::string host = "localhost:" + std::to_string(nginx.port());
  EXPECT_EQ(Curl(trust + "--connect-to ::127.0.0.2: https://" + host + "/a/b"), "text");
  EXPECT_EQ(nginx.WaitForRequests(1)[0].host, host);
  EXPECT_EQ(Curl(trust + nginx.Url("/a/b")), "failed");
}

TEST(TestServers, TinyproxyAsksForItsLogin) {
  ScriptedServer server(HttpAnswer(200, "text"));
  const Tinyproxy proxy("name", "secret");
  const std::string through = "-x 127.0.0.1:" + std::to_string(proxy.port()) + " ";
  EXPECT_EQ(Curl(through + "-U name:secret -d a=1 " + server.Url()), "text");
  EXPECT_EQ(server.WaitForRequests(1)[0].body, "a=1");
  EXPECT_THAT(proxy.WaitForRequests(1), testing::ElementsAre("POST " + server.Url() + " HTTP/1.1"));
  EXPECT_EQ(Curl(through + "-U name:wrong " + server.Url()), "failed");
}

}  // namespace
}  // namespace test
