// Files that the own client sends as forms.
#include <gmock/gmock.h>

#include "platform/base/encodings.h"
#include "tests/nettrans/own_http/http_host.h"
#include "tests/support/media.h"
#include "tests/support/servers/nginx.h"

namespace nettrans_testing {
namespace {

using zenmo_network::HttpUpload;

HttpUpload FileOf(const std::string& name, const std::string& bytes) {
  HttpUpload upload;
  upload.path = base::UTF8ToWide(test::WriteFile(name, bytes));
  return upload;
}

TEST(Upload, IsAFormWithItsFieldsBeforeTheFile) {
  ScriptedServer server(HttpAnswer(200, "thanks"));
  EXPECT_EQ(HttpHost().Fetch(
                server.Url(),
                {.get = false, .parameters = {{"a", "1"}}, .upload = FileOf("x.txt", "12345")}),
            (HttpOutcome{0, 200, "thanks"}));
  const HttpRequest request = server.WaitForRequests(1)[0];
  const std::string type = request.Header("Content-Type").value();
  // An assertion that ends the test, as the boundary below is cut out of this value.
  ASSERT_THAT(type, testing::MatchesRegex("multipart/form-data; boundary=----z7[0-9a-f]+"));
  const std::string boundary = type.substr(type.find('=') + 1);
  // The boundary occurs three times: before the field, before the file and at the end. The rest is
  // 2 bytes ahead of the first, 51 up to the second, 116 up to the third and 4 after it, 173 in
  // all.
  EXPECT_EQ(request.Header("Content-Length"), std::to_string(173 + 3 * boundary.size()));
  EXPECT_EQ(request.body,
            "--" + boundary + "\r\nContent-Disposition: form-data; name=\"a\"\r\n\r\n1\r\n--" +
                boundary + "\r\nContent-Disposition: form-data; name=\"file\"; filename=\"x.txt\"" +
                "\r\nContent-Type: application/octet-stream\r\n\r\n12345\r\n--" + boundary +
                "--\r\n");
}

TEST(Upload, OfAHundredMegabytesArrivesUnchanged) {
  ScriptedServer behind(HttpAnswer(200, ""));
  // Nginx reads a body when it hands the request on, so there is a server behind it. The body goes
  // to a file that the test can read, and the request passed on has neither the body nor its
  // length.
  const test::Nginx nginx(
      {.directives = "client_body_in_file_only on; proxy_pass_request_body off; "
                     "proxy_set_header Content-Length ''; location / { proxy_pass " +
                     behind.Url() + "; }"});
  // An odd size doesn't divide into blocks of a power of two, so a block that is lost, doubled or
  // swapped changes the bytes. It takes 101 pieces to pass 100 million: 100 of them make
  // 99,998,300.
  std::string piece(999'983, 0);
  base::RandBytes(piece.data(), piece.size());
  std::string bytes;
  while (bytes.size() < 100'000'000) bytes += piece;

  std::vector<int32_t> positions;
  HttpUpload upload = FileOf("large", bytes);
  upload.userData = &positions;
  upload.progress = [](void* positions, const wchar_t*, int32_t position) {
    static_cast<std::vector<int32_t>*>(positions)->push_back(position);
    return true;
  };
  ASSERT_EQ(HttpHost().FetchAndWait(nginx.Url(), {.get = false, .upload = upload}),
            (HttpOutcome{0, 200}));
  EXPECT_TRUE(std::ranges::is_sorted(positions));
  // Positions count the bytes of the file without the form around it, so the last one is the size
  // of the file.
  EXPECT_EQ(positions.back(), std::ssize(bytes));

  std::string form;
  ASSERT_TRUE(base::ReadFileToString(
      base::FilePath::FromUTF8(nginx.WaitForRequests(1)[0].body_file), &form));
  // Without fields the file is the first part, and its bytes begin right after the first blank
  // line.
  EXPECT_EQ(form.compare(form.find("\r\n\r\n") + 4, bytes.size(), bytes), 0);
}

TEST(Upload, EndsWithoutAFurtherAttemptWhenItsFileOrItsCallerFails) {
  ScriptedServer first(ScriptedServer::StaySilent);
  ScriptedServer second(HttpAnswer(200, ""), "127.0.0.9");
  // The list puts the silent server ahead of the URL's own host, which would be the next attempt.
  HttpHost host(ServersForHost({first.port()}));
  HttpUpload upload = FileOf("x.txt", "12345");
  // A body and a file exclude each other.
  EXPECT_EQ(host.Fetch(second.Url(), {.get = false, .body = "too", .upload = upload}).result, 12);

  HttpUpload missing = upload;
  missing.path += L".missing";
  // A file that can't be opened ends the request before a connection is made, as the count below
  // shows.
  EXPECT_EQ(host.Fetch(second.Url(), {.get = false, .upload = missing}).result, 9);
  EXPECT_EQ(first.connections(), 0);

  // Gives up at position 5, the end of the five bytes. By then the first server has a connection,
  // which has to end, and the second must not get one.
  upload.progress = [](void*, const wchar_t*, int32_t position) { return position < 5; };
  EXPECT_EQ(host.Fetch(second.Url(), {.get = false, .upload = upload}).result, 9);
  first.WaitForEnds(1);
  EXPECT_EQ(second.connections(), 0);
}

}  // namespace
}  // namespace nettrans_testing
