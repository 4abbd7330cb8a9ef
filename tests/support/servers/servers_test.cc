// The servers that other tests rely on, as curl sees them.
#include <gmock/gmock.h>

#include <algorithm>

#include "tests/support/media.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/pipewire.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/servers/tinyproxy.h"

namespace test {
namespace {

// Gives the body, or "failed" when curl exits with an error, which -f extends to HTTP statuses
// from 400 up. -q ignores the user's curlrc, and the empty proxy options override the environment.
// A later -x in the arguments replaces the empty one.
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
  EXPECT_EQ(Curl(through + "-U name:secret -p " + server.Url()), "failed")
      << "a tunnel that isn't for HTTPS";
}

TEST(TestServers, PipeWirePlaysOnTheSinkThatIsNamed) {
  SKIP_WITHOUT_PIPEWIRE();
  const auto is_loud = [](const std::vector<int16_t>& samples) {
    // max needs at least one sample. PipeWire::Start guarantees that by waiting until both
    // recordings have some.
    return std::ranges::max(samples) > 1000;
  };
  PipeWire server;
  // The second round shows that the sinks work under the same names after a restart.
  for (int start = 1; start <= 2; ++start) {
    for (const PipeWire::Sink sink : {PipeWire::kStereo, PipeWire::kSurround}) {
      // For kSurround this also shows that the sound just played on kStereo didn't reach it, and
      // in the second round that Start has emptied the recordings.
      EXPECT_FALSE(is_loud(server.Heard(sink)));
      const std::string play =
          "timeout 20 ffmpeg -nostdin -v error -f lavfi -i sine=d=0.5 -f alsa '";
      EXPECT_EQ(system((play + server.Device(sink) + "'").c_str()), 0);
      EXPECT_TRUE(is_loud(server.Heard(sink)));
    }
    server.Stop();
    server.Start();
  }
}

}  // namespace
}  // namespace test
