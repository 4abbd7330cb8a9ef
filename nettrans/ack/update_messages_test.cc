/*
 * Checks the request text and the reading of replies, good, malformed and oversized. Requests are
 * compared with fixed text, so a change in order, encoding or signature shows. Replies are built
 * here, plain or compressed, and go through ParseUpdateReply; the last test passes them on to
 * ServersCache and limits the time and memory this may take.
 */
#include "nettrans/ack/update_messages.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <zlib.h>

#include <ctime>

#include "common/scramble.h"
#include "nettrans/ack/servers.h"
#include "nettrans/ack/servers_cache.h"
#include "nettrans/common/raw_deflate_writer.h"
#include "nettrans/testing/configuration_server.h"
#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::ParameterOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

const UpdateClient kClient{1010, "00112233445566778899AABBCCDDEEFF", std::string(32, 'a'), 12345};

std::string ZlibStream(const std::string& text) {
  // compressBound gives the worst case, and compress2 sets length to the bytes really used, to
  // which the result is cut.
  std::string stream(compressBound(text.size()), '\0');
  uLongf length = stream.size();
  compress2(reinterpret_cast<Bytef*>(stream.data()), &length,
            reinterpret_cast<const Bytef*>(text.data()), text.size(), Z_BEST_SPEED);
  return stream.substr(0, length);
}

TEST(UpdateRequest, IsSignedAndNamesEveryService) {
  const std::string body = BuildUpdateBody(kClient, {}, 1700000000);
  EXPECT_THAT(body, StartsWith("&appid=5477&clientver=1010&mid=857870592"
                               "&key=26b47b554f28ae5e807b7e0d7bdb9cd8&clienttime=1700000000"
                               R"(&plats={"0":"0","1":"0","10":"0","10000":"0",)"));
  EXPECT_THAT(body,
              EndsWith(R"("999":"0"}&url_host_map=[]&isp=0&area=0&p=0tbW0tI%3D&c=873121251)"));
  // One colon for each service, so 66 of them are named although none is known.
  EXPECT_EQ(std::ranges::count(ParameterOf(body, "plats"), ':'), 66);
}

TEST(UpdateRequest, TellsWhatIsKnown) {
  // The space and the slash show the encoding: a+b and 1%2F2 below.
  KnownLists known{"a b", "1/2"};
  known.services[8].version = 17;
  known.services[77].version = 5;  // no command uses it
  // Given out of order, but sent sorted by key. The version is above the int32_t range and must
  // not turn negative.
  known.url_hosts = {{"b/", {"b/", 4000000000}}, {"a", {"a", 1}}};
  const std::string body = BuildUpdateBody({4000000000, "no hash"}, known, 0);
  EXPECT_THAT(body, HasSubstr("&clientver=4000000000&mid=0&"));
  EXPECT_THAT(body, HasSubstr(R"("7":"0","8":17,"9":"0")"));
  EXPECT_THAT(body, HasSubstr(R"(&url_host_map=[{"host_key":"a","version":"1"},)"
                              R"({"host_key":"b/","version":"4000000000"}]&isp=a+b&area=1%2F2&)"));
}

TEST(UpdateReply, IsReadPlainOrPacked) {
  const std::string json =
      R"({"status":1,"isp":2,"area":3,"time":4000000000,"data":"Ymc=","url_host_map":"Ymc="})";
  for (const std::string& body : {json, RawDeflateWriter::Compress(json), ZlibStream(json)}) {
    const std::optional<UpdateReply> reply = ParseUpdateReply(body, 12345);
    ASSERT_TRUE(reply);
    EXPECT_EQ(std::tie(reply->status, reply->isp, reply->area, reply->time),
              std::tuple(1u, 2u, 3u, 4000000000u));
    // "Ymc=" holds two bytes that become "[]" at offset 12345, so this also checks that the offset
    // is used.
    EXPECT_EQ(reply->data, "[]");
    EXPECT_EQ(reply->url_host_map, "[]");
  }
}

TEST(UpdateReply, IsRefusedForAWrongType) {
  // An empty object is read as a rejection, and with status 0 the type of data doesn't matter.
  // 4294967296 is one more than a uint32_t holds. The stream cut to 6 bytes keeps its header but
  // not its end. The padded bodies are valid JSON, only 2 bytes over the 4 MiB limit.
  const struct {
    std::string body;
    bool is_read;
  } cases[] = {
      {"{}", true},
      {R"({"status":true,"data":null,"url_host_map":[]})", true},
      {R"({"status":0,"data":[]})", true},
      {R"({"status":1,"data":[]})", false},
      {R"({"status":"1"})", false},
      {R"({"status":1,"isp":-1})", false},
      {R"({"status":1,"time":4294967296})", false},
      {"[]", false},
      {"", false},
      {"<html>", false},
      {ZlibStream("{}").substr(0, 6), false},
      {"{}" + std::string(4 << 20, ' '), false},
      {ZlibStream("{}" + std::string(4 << 20, ' ')), false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ParseUpdateReply(c.body, 0).has_value(), c.is_read) << c.body.substr(0, 60);
  }
}

#ifndef ZENMO_SANITIZED  // it takes several times as much of both
// Anybody on the way can answer the request, which goes by plain HTTP.
TEST(UpdateReply, CostsLittleWhateverItUnfoldsTo) {
  const auto list_of = [](std::string_view element, size_t size) {
    // The leading 0 lets each element begin with a comma. With the closing bracket the list is no
    // longer than size, so one of 4 MiB still passes the limit.
    std::string list = "[0";
    while (list.size() + element.size() < size) list += element;
    return list + "]";
  };
  const auto with_data = [](std::string data) {
    // Offset 0, the same that the replies below are parsed with.
    zenmo::ApplyScrambleTable({reinterpret_cast<uint8_t*>(data.data()), data.size()}, 0);
    return R"({"status":1,"data":")" + base::Base64Encode(data) + "\"}";
  };
  // Base64 turns 3,000,000 bytes into 4,000,000 characters, which stays below the limit of
  // 4,194,304. These replies are therefore really parsed, while the one of 60 MB is refused during
  // unpacking.
  const struct {
    const char* what;
    std::string json;
  } cases[] = {
      {"60 MB of objects", list_of(",{}", 60 << 20)},
      {"as many objects as a reply may hold", list_of(",{}", 4 << 20)},
      {"the same, as the lists of a reply", with_data(list_of(",{}", 3'000'000))},
      {"small members", with_data(list_of(R"(,{"":0})", 3'000'000))},
      {"servers without names", with_data(R"([{"serverid":8,"list":[{"address":)" +
                                          list_of(R"(,{"host":""})", 3'000'000) + "}]}]")},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Processor time, so other work on the machine hardly matters. Compressing the input is
    // included.
    const std::clock_t start = std::clock();
    Servers servers;
    if (const auto reply = ParseUpdateReply(ZlibStream(c.json), 0)) {
      ServersCache(&servers).Apply(*reply);
    }
    EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
  }
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives the peak in KB, so this is 350 MiB. It covers the whole process, with the 60 MB
  // text made above.
  EXPECT_LT(usage.ru_maxrss, 350 << 10);
}
#endif

}  // namespace
}  // namespace zenmo_network::detail
