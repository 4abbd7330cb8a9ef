// The program, against servers on loopback.
#include <gmock/gmock.h>
#include <zlib.h>

#include <filesystem>

#include "common/data_folder.h"
#include "faultmail/dump_archive.h"
#include "platform/base/native_library.h"
#include "platform/base/path_service.h"
#include "tests/support/bytes.h"
#include "tests/support/media.h"
#include "tests/support/run_program.h"
#include "tests/support/servers/scripted_server.h"

namespace faultmail {
namespace {

using namespace std::string_literals;
using test::HttpAnswer;
using test::RandomBytes;
using test::RunProgram;
using test::ScriptedServer;

constexpr char kKey[] = "000102030405060708090a0b0c0d0e0f";
// The length matters: a reply to a report is read up to one byte less than the report has, here
// 99.
const std::string kReport =
    "1234567890 is how this report begins. It has just one hundred bytes, and zlib can shrink it"
    ".........";

// Runs the built program on a file that Send writes afresh each time, so a test can call Send
// repeatedly although the program deletes the file.
class Faultmail : public testing::Test {
 protected:
  void Use(uint16_t port) {
    const std::string host = "127.0.0.1:" + std::to_string(port);
    setenv("ZENMO_REPORT_SERVER", ("http://" + host).c_str(), 1);
    setenv("ZENMO_CRASH_STATISTICS_HOST", host.c_str(), 1);
  }

  // With the path of a file of these bytes behind the mode.
  int Send(std::vector<std::string> arguments, const std::string& bytes = kReport) {
    // The path goes in before the program does, while the mode is still first: {"/dmp", key}
    // becomes program, "/dmp", path, key.
    arguments.insert(arguments.begin() + 1, test::WriteFile("报告.dmp", bytes));
    arguments.insert(arguments.begin(), program_);
    return RunProgram(arguments);
  }

  bool FileIsLeft() const { return std::filesystem::exists(test::PathForMedia("报告.dmp")); }

  const std::string program_ = base::OwnModuleFolder().Append(L"faultmail").AsUTF8();
};

// The mode is in capitals here and in small letters elsewhere, as its case doesn't matter.
TEST_F(Faultmail, SendsAStackAsItIs) {
  ScriptedServer server(HttpAnswer(200, "17 ok"));
  Use(server.port());
  EXPECT_EQ(Send({"/STACK"}), 17);
  const test::HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.method + " " + request.target, "POST /BugReport.aspx");
  EXPECT_EQ(request.body, kReport);
  EXPECT_THAT(request.Header("User-Agent").value(), testing::MatchesRegex("Agent-?[0-9]+"));
  EXPECT_FALSE(FileIsLeft());
}

TEST_F(Faultmail, EndsWithTheNumberOfTheReply) {
  // 300 and -1 don't fit an exit code and end as 255. 4294967313 is 2^32 + 17, so plain narrowing
  // to 32 bits would pass it off as 17. A reply without a Content-Length counts for nothing, but
  // one that breaks off before its stated length still gives its 7. For the report "abc" only two
  // bytes of "1234" are read, hence 12.
  const struct {
    std::string answer;
    int exit_code;
    std::string report = kReport;
  } cases[] = {
      {HttpAnswer(200, "300"), 255},
      {HttpAnswer(200, "-1"), 255},
      {HttpAnswer(200, "4294967313"), 255},
      {HttpAnswer(299, " 8"), 8},
      {HttpAnswer(200, "ok"), 0},
      {HttpAnswer(200, ""), 0},
      {HttpAnswer(500, "17"), 0},
      {"HTTP/1.1 200 OK\r\n\r\n17", 0},
      {"HTTP/1.1 200 OK\r\nContent-Length: 99999999999\r\n\r\n7", 7},
      {HttpAnswer(200, "1234"), 12, "abc"},
      {"", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.answer);
    ScriptedServer server(c.answer);
    Use(server.port());
    EXPECT_EQ(Send({"/stack"}, c.report), c.exit_code);
    EXPECT_FALSE(FileIsLeft());
  }
}

TEST_F(Faultmail, SendsACompressedDumpWithItsKey) {
  ScriptedServer server(HttpAnswer(200, "3"));
  Use(server.port());
  // The zeros make 5100 bytes that shrink well, so the stream fits and is far longer than the key.
  const std::string dump = kReport + std::string(5000, '\0');
  EXPECT_EQ(Send({"/dmp", kKey}, dump), 3);
  const test::HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.target, "/DmpReport.aspx");

  std::string inflated(dump.size(), 'x');
  uLongf size = inflated.size();
  uLong used = request.body.size();
  // uncompress2 sets `used` to the input bytes that the stream took up, which is where the key
  // begins.
  ASSERT_EQ(uncompress2(reinterpret_cast<Bytef*>(inflated.data()), &size,
                        reinterpret_cast<const Bytef*>(request.body.data()), &used),
            Z_OK);
  EXPECT_EQ(inflated, dump);
  // The suffix s keeps the zero byte at the front, at which a plain C string would end.
  EXPECT_EQ(request.body.substr(used), "\0\1\2\3\4\5\6\7\10\11\12\13\14\15\16\17"s);
  EXPECT_FALSE(FileIsLeft());
}

TEST_F(Faultmail, SendsAZippedDumpAndNotesTheProgram) {
  // The other modes would make 17 of this reply; the exit code 0 below shows that /dmpw ignores
  // it.
  ScriptedServer server("HTTP/1.1 200 OK\r\nContent-Length: 99999999999\r\n\r\n17");
  Use(server.port());
  base::CreateDirectory(GetDataFolder());
  // The fifth field, "more", must appear nowhere. The others hold characters that the query has to
  // escape.
  EXPECT_EQ(Send({"/dmpw", "1010|libstdc++.so.6|A&b=c|peer host|more"}), 0);
  const test::HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.target,
            "/brokenFile.aspx?version=1010&flag=libstdc%2B%2B.so.6&hash=A%26b%3Dc&exe=peer%20host");
  // In a zip's local header the method is at offset 8, then come time and date, two bytes each.
  EXPECT_EQ(request.body.substr(8, 6), "\10\0\0\0\0\0"s) << "deflated, without time and date";
  // The fixed part of the header has 30 bytes, and the name follows it: two bytes for each Chinese
  // character and four for ".dmp".
  EXPECT_EQ(request.body.substr(30, 8), "\xB1\xA8\xB8\xE6.dmp");
  const std::string archive = test::WriteFile("got.zip", request.body);
  EXPECT_EQ(RunProgram({"sh", "-c", R"(unzip -p "$0" > "$0.out")", archive}), 0);
  EXPECT_EQ(test::ReadFile(archive + ".out"), kReport);

  EXPECT_EQ(test::ReadFile(GetDataFolder(L"zenmo.ini").AsUTF8()),
            "[Crash]\nLastCrashExe=peer host\n");
  EXPECT_FALSE(FileIsLeft());
  base::FilePath temporary;
  ASSERT_TRUE(base::PathService::Get(base::DIR_TEMP, &temporary));
  EXPECT_TRUE(std::filesystem::is_empty(temporary.AsUTF8()));
}

TEST(DumpArchive, HasThreeMebibytesAtMost) {
  // Noise doesn't deflate, so the archive is the noise plus a small overhead. `missing` is what
  // still fits under the limit. Were this first archive already too large, it would come back
  // empty, and `missing` would be 3145728 and fail the check.
  const std::string noise = RandomBytes(kLargestArchive - 2000);
  // Each further byte of noise makes the archive one byte longer.
  const size_t missing = kLargestArchive - MakeDumpArchive(L"a", noise).size();
  ASSERT_LT(missing, 2000u);
  EXPECT_EQ(MakeDumpArchive(L"a", RandomBytes(noise.size() + missing)).size(), 3'145'728u);
  EXPECT_EQ(MakeDumpArchive(L"a", RandomBytes(noise.size() + missing + 1)).size(), 0u);
}

TEST_F(Faultmail, SendsNothingForBadInput) {
  // The file stays where the arguments are refused before it is read: an unknown mode, a missing
  // argument or too few fields. A bad key or unsuitable contents are noticed only after it has
  // been read and deleted. `kKey + 1` skips the first digit, which leaves 31. The default bytes
  // are the report twice, which compress well enough, so that the key cases fail by their key
  // alone.
  const struct {
    const char* what;
    std::vector<std::string> arguments;
    bool leaves_file;
    std::string bytes = kReport + kReport;
  } cases[] = {
      {"another mode", {"/dump", kKey}, true},
      {"no key", {"/dmp"}, true},
      {"no report line", {"/dmpw"}, true},
      {"three fields", {"/dmpw", "1010|a|b"}, true},
      {"31 digits", {"/dmp", kKey + 1}, false},
      {"33 digits", {"/dmp", kKey + "0"s}, false},
      {"no digit", {"/dmp", "g"s + (kKey + 1)}, false},
      {"grows when compressed", {"/dmp", kKey}, false, RandomBytes(100)},
      {"shrinks to 16 bytes or less", {"/dmp", kKey}, false, std::string(100, 'a')},
      {"an empty stack", {"/stack"}, false, ""},
      {"an empty dump", {"/dmpw", "1|2|3|4|"}, false, ""},
      {"too large an archive", {"/dmpw", "1|2|3|4|"}, false, RandomBytes(kLargestArchive)},
  };
  ScriptedServer server(HttpAnswer(200, "17"));
  Use(server.port());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Send(c.arguments, c.bytes), 0);
    EXPECT_EQ(FileIsLeft(), c.leaves_file);
  }
  EXPECT_EQ(RunProgram({program_}), 0);
  EXPECT_EQ(RunProgram({program_, "/stack"}), 0);
  EXPECT_EQ(RunProgram({program_, "/stack", "/no/such/file"}), 0);
  // One server stands behind all the runs above, so this single check covers them all.
  EXPECT_EQ(server.connections(), 0);
}

TEST_F(Faultmail, DeletesTheFileWhenTheServerIsDeadButNotWhenNoneIsSet) {
  const test::ReservedPort dead;
  const struct {
    std::vector<std::string> arguments;
    std::string setting;
  } cases[] = {
      {{"/stack"}, "REPORT_SERVER"},
      {{"/dmp", kKey}, "REPORT_SERVER"},
      {{"/dmpw", "1|2|3|4|"}, "CRASH_STATISTICS_HOST"},
  };
  // Each round first sends to a port where nothing answers, which costs the file, and then without
  // the setting, which leaves it. Use sets both variables again, so what one round unsets doesn't
  // reach the next.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.arguments[0]);
    Use(dead.number());
    EXPECT_EQ(Send(c.arguments, kReport + kReport), 0);
    EXPECT_FALSE(FileIsLeft());

    unsetenv(("ZENMO_" + c.setting).c_str());
    // Google Test redirects the descriptor itself, so the output of the program that Send starts
    // is caught too.
    testing::internal::CaptureStderr();
    EXPECT_EQ(Send(c.arguments), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(c.setting));
    EXPECT_TRUE(FileIsLeft());
  }
}

}  // namespace
}  // namespace faultmail
