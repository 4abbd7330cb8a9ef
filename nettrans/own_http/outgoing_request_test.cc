#include "nettrans/own_http/outgoing_request.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>

#include "common/request_options.h"
#include "nettrans/common/send_type.h"
#include "nettrans/testing/text_bytes.h"
#include "platform/base/encodings.h"
#include "tests/support/media.h"

namespace zenmo_network::detail {
namespace {

using namespace nettrans_testing;
using testing::HasSubstr;

const zenmo::SocketAddress kServer = {zenmo::StringToSockAddr("127.0.0.1"), 81};

// All bytes of the request, or "refused".
std::string OnTheWire(OutgoingRequest request) {
  request.destination = kServer;
  std::optional<PreparedRequest> prepared = PrepareRequest(request);
  if (!prepared) return "refused";
  while (prepared->form && prepared->form->HasMore()) {
    uint8_t block[7];
    prepared->bytes.append(block, block + prepared->form->Read(block));
  }
  return prepared->bytes;
}

HttpCaller AskingFor(zenmo::RequestOptions::Values values) {
  const auto options = zenmo::Make<zenmo::RequestOptions>();
  options->Copy(std::move(values));
  return {.receiver = options};
}

TEST(OutgoingRequest, IsWrittenAsServersExpect) {
  const std::string direct = " HTTP/1.1\r\nConnection: close\r\nContent-Type: */*\r\n";
  const std::string host = "Host: 127.0.0.1:81\r\n";
  const std::string empty = direct + "Content-Length: 0\r\n" + host;
  const ProxySettings proxy = {kHttpProxy, kServer, "u", ""};
  const std::string long_value(3000, 'v');
  const struct {
    const char* what;
    OutgoingRequest request;
    std::string bytes;
  } cases[] = {
      {"a body",
       {.body = BytesOf("ab")},
       "POST /" + direct + "Content-Length: 2\r\n" + host + "\r\nab"},
      {"a GET with pairs and a body",
       {.send_type = kHttpGet,
        .uri = "/a?x=1",
        .parameters = {{"y", "a b"}},
        .body = BytesOf("\1\xAB")},
       "GET /a?x=1&y=a+b&content=01AB" + empty + "\r\n"},
      {"pairs beside a body",
       {.parameters = {{"a", "&"}}, .body = BytesOf("b")},
       "POST /?a=%26" + direct + "Content-Length: 1\r\n" + host + "\r\nb"},
      {"a form",
       {.parameters = {{"a", "1"}, {"b", "&"}}},
       "POST / HTTP/1.1\r\nConnection: close\r\nContent-Type: application/x-www-form-urlencoded\r\n"
       "Content-Length: 7\r\n" +
           host + "\r\na=1&b=&"},
      {"headers",
       {.send_type = kKeepAlive,
        .host_name = "name",
        .headers = {{"X-Long", long_value},
                    {"HOST", "h"},
                    {"content-type", "t"},
                    {"Content-Length", "9"}}},
       "POST / HTTP/1.1\r\nConnection: keep-alive\r\nContent-Type: t\r\nContent-Length: 0\r\n"
       "Host: h\r\nX-Long: " +
           long_value + "\r\n\r\n"},
      {"through a proxy",
       {.proxy = proxy, .uri = "/a", .host_name = "name:82"},
       "POST http://name:82/a HTTP/1.1\r\nProxy-Connection: close\r\nContent-Type: */*\r\n"
       "Content-Length: 0\r\nHost: name:82\r\nProxy-Authorization: Basic dTo=\r\n\r\n"},
      {"an open range",
       {.caller = AskingFor({.range_start = 5, .capital_range_unit = true})},
       "POST /" + empty + "Range: Bytes=5-\r\n\r\n"},
      {"a range at the end of 31 bits",
       {.caller = AskingFor({.range_start = INT32_MAX, .range_length = 2})},
       "POST /" + empty + "Range: bytes=2147483647-2147483648\r\n\r\n"},
      {"a forged line", {.headers = {{"A", "b\r\nC: d"}}}, "refused"},
      {"a forged request line", {.uri = "/\nGET /"}, "refused"},
  };
  for (const auto& c : cases) EXPECT_EQ(OnTheWire(c.request), c.bytes) << c.what;
}

TEST(OutgoingRequest, NeedsAServerAlsoBehindAProxy) {
  OutgoingRequest request{.proxy = ProxySettings{kHttpProxy, kServer}};
  EXPECT_FALSE(PrepareRequest(request));
  request.host_name = "name";
  EXPECT_TRUE(PrepareRequest(request));
}

TEST(OutgoingRequest, SendsThePartOfAFileThatThereIs) {
  const std::wstring path = base::UTF8ToWide(test::WriteFile("a\"\r\n.txt", "01234"));
  const struct {
    int32_t offset;
    int32_t length;
    std::string data;
  } cases[] = {{-3, -1, "01234"}, {1, 2, "12"}, {3, INT32_MAX, "34"}, {5, 1, ""}, {6, -1, ""}};
  for (const auto& c : cases) {
    const std::string bytes = OnTheWire({.upload = HttpUpload{path, c.offset, c.length, "a/b"}});
    EXPECT_THAT(bytes, HasSubstr("filename=\"a%22%0D%0A.txt\"\r\nContent-Type: a/b\r\n\r\n" +
                                 c.data + "\r\n------z7"));
    const size_t body_size = bytes.size() - bytes.find("\r\n\r\n") - 4;
    EXPECT_THAT(bytes, HasSubstr("Content-Length: " + std::to_string(body_size) + "\r\n"));
  }
}

TEST(OutgoingRequest, RefusesAFileThatCantBeSent) {
  std::filesystem::resize_file(test::WriteFile("huge", ""), 1u << 31);
  mkfifo(test::PathForMedia("pipe").c_str(), 0600);
  for (const char* name : {"missing", ".", "pipe", "huge"}) {
    const OutgoingRequest request{.upload = HttpUpload{base::UTF8ToWide(test::PathForMedia(name))}};
    EXPECT_EQ(OnTheWire(request), "refused") << name;
    EXPECT_TRUE(request.caller.ticket->upload_failed) << name;
  }
}

}  // namespace
}  // namespace zenmo_network::detail
