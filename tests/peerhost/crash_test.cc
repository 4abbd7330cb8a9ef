// What a crash of the service leaves behind, read by gdb and unzip.
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>

#include "common/data_folder.h"
#include "platform/base/md5.h"
#include "platform/base/native_library.h"
#include "platform/win32/child_process.h"
#include "tests/peerhost/service_process.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"

namespace transfer {
namespace {

namespace fs = std::filesystem;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

constexpr char kWrite[] = R"("kind":"write")";
constexpr char kCountedOnce[] = R"({"crash_1010":{"Count":1}})";
constexpr char kHeapText[] = "text on the heap";
#ifdef ZENMO_SANITIZED
constexpr size_t kLargestDump = 5'000'000;  // a sanitizer's data fills 256 KiB of each stack
#else
constexpr size_t kLargestDump = 1'000'000;
#endif

std::string DataPath(const wchar_t* name) { return GetDataFolder(name).AsUTF8(); }
std::string Counts() { return test::ReadFile(DataPath(L"zmservice_crash.json")); }
fs::path Built(const char* name) { return fs::path(base::OwnModuleFolder().AsUTF8()) / name; }

void WriteDataFile(const wchar_t* name, const std::string& text) {
  base::CreateDirectory(GetDataFolder());
  base::ReplaceFile(GetDataFolder(name), text);
}

std::vector<fs::path> Dumps() {
  std::vector<fs::path> dumps;
  for (const auto& entry : fs::directory_iterator(DataPath(L""))) {
    if (entry.path().extension() == ".dmp") dumps.push_back(entry.path());
  }
  return dumps;
}

std::string HashOf(const fs::path& dump) { return dump.filename().string().substr(7, 32); }

std::string OutputOf(std::vector<std::string> command) {
  const std::string output = test::PathForMedia("output");
  command.insert(command.begin(), {"sh", "-c", R"("$@" > "$0" 2>&1)", output});
  ChildProcess::Start(command)->Wait();
  return test::ReadFile(output);
}

class Crash : public testing::Test {
 protected:
  Crash() { base::DeleteFile(GetDataFolder(), true); }
  ~Crash() override { unsetenv("ZENMO_CRASH_STATISTICS_HOST"); }

  // A service whose core will fault as faults.h tells.
  void Start(const std::string& fault) {
    session_.reset();
    service_.emplace(R"({"fault":{)" + fault + "}}");
    session_ = service_->OpenSession();
    fs::create_symlink(Built("faultmail"), service_->folder() + "/faultmail");
  }

  // The signal of which the service dies.
  int Fault() {
    session_->Send(IPC::kCommunicationControl, R"({"type":18,"ipcSendId":"1"})");
    return -service_->WaitForExitCode(kLimit * 2).value_or(0);
  }

  int CrashWith(const std::string& fault) {
    Start(fault);
    return Fault();
  }

  std::string Gdb(const fs::path& dump, const std::string& command) {
    return OutputOf({"gdb", "-nx", "-batch", "-iex", "set debuginfod enabled off", "-ex", command,
                     service_->folder() + "/peerhost", dump});
  }

  void AllowUploadTo(const test::ScriptedServer& server) {
    WriteDataFile(L"net_option.json", R"({"UploadHttpDmp_1010":true})");
    setenv("ZENMO_CRASH_STATISTICS_HOST", ("127.0.0.1:" + std::to_string(server.port())).c_str(),
           1);
  }

  // The one file of an uploaded archive.
  static fs::path Unzip(const std::string& archive) {
    const fs::path folder = test::PathForMedia("unzipped");
    fs::remove_all(folder);
    OutputOf({"unzip", test::WriteFile("upload.zip", archive), "-d", folder});
    return fs::directory_iterator(folder)->path();
  }

  std::optional<ServiceProcess> service_;
  std::unique_ptr<HostChannel> session_;
};

TEST_F(Crash, LeavesADumpThatGdbOpens) {
  const std::string secret = base::MD5String("a") + base::MD5String("b") + base::MD5String("c");
  setenv("SOME_SECRET", secret.c_str(), 1);
  Start(kWrite);
  const fs::path tasks = "/proc/" + std::to_string(service_->id()) + "/task";
  const std::vector<fs::path> threads(fs::directory_iterator(tasks), {});
  fs::remove_all(DataPath(L""));
  EXPECT_EQ(Fault(), SIGSEGV);

  ASSERT_THAT(Dumps(), SizeIs(1));
  const fs::path dump = Dumps()[0];
  EXPECT_THAT(dump.filename().string(),
              testing::MatchesRegex("1010-0-[0-9a-f]{32}-[0-9-]{10}_[0-9_]{8}\\.dmp"));
  EXPECT_LT(fs::file_size(dump), kLargestDump);
  EXPECT_EQ(fs::status(dump).permissions(), fs::perms(0600));
  EXPECT_EQ(Counts(), kCountedOnce);
  EXPECT_EQ(test::ReadFile(dump).find(secret), std::string::npos);
  EXPECT_EQ(test::ReadFile(dump).find(kHeapText), std::string::npos);

  const std::string stack = Gdb(dump, "bt");
  EXPECT_THAT(stack, HasSubstr("terminated with signal SIGSEGV"));
  EXPECT_THAT(stack, ContainsRegex("#0 [^\n]*WriteThroughNull[^\n]*\n#1 [^\n]*CallerOfTheFault"));
  const std::string listed = Gdb(dump, "info threads");
  for (const fs::path& thread : threads) {
    EXPECT_THAT(listed, ContainsRegex("\n +[0-9]+ [^\n]*LWP " + thread.filename().string()));
  }
  EXPECT_THAT(Gdb(dump, "thread apply all bt"), ContainsRegex(" main \\("));
}

TEST_F(Crash, HasTheSameHashForTheSameFault) {
  WriteDataFile(L"zmservice_crash.json", R"({"crash_1009":{"Count":7},"crash_1010":{"x":true}})");
  std::vector<std::string> hashes;
  for (const char* fault : {kWrite, kWrite, R"("kind":"write","threads":0)", R"("kind":"call")"}) {
    EXPECT_EQ(CrashWith(fault), SIGSEGV);
    ASSERT_THAT(Dumps(), SizeIs(1));
    hashes.push_back(HashOf(Dumps()[0]));
    fs::remove(Dumps()[0]);
    EXPECT_EQ(Counts(), R"({"crash_1009":{"Count":7},"crash_1010":{"Count":)" +
                            std::to_string(hashes.size()) + R"(,"x":true}})");
  }
  EXPECT_EQ(hashes[0], hashes[1]);
  EXPECT_NE(hashes[0], hashes[2]) << "the same instruction, reached another way";
  EXPECT_NE(hashes[0], hashes[3]);
}

struct Kind {
  const char* name;
  const char* fault;
  int signal;
  const char* on_the_stack;
};

void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }

const Kind kKinds[] = {
    {"NullCall", R"("kind":"call")", SIGSEGV, "CallerOfTheFault"},
    {"EightThreads", R"("kind":"write","threads":8)", SIGSEGV, "CallerOfTheFault"},
    {"StackOverflow", R"("kind":"overflow")", SIGSEGV, "#9 [^\n]*Overflow"},
    {"Division", R"("kind":"divide")", SIGFPE, "CallerOfTheFault"},
    {"IllegalInstruction", R"("kind":"illegal")", SIGILL, "CallerOfTheFault"},
    {"BusError", R"("kind":"bus")", SIGBUS, "CallerOfTheFault"},
    {"UncaughtException", R"("kind":"throw")", SIGABRT, "terminate"},
#ifndef ZENMO_SANITIZED
    {"DoubleFree", R"("kind":"double free")", SIGABRT, "FreeTwice"},
    {"NoDescriptorLeft", R"("kind":"write","noDescriptors":true)", SIGSEGV, "CallerOfTheFault"},
#endif
};

class CrashOfAKind : public Crash, public testing::WithParamInterface<Kind> {};
INSTANTIATE_TEST_SUITE_P(, CrashOfAKind, testing::ValuesIn(kKinds));

TEST_P(CrashOfAKind, LeavesOneReport) {
  WriteDataFile(L"zmservice_crash.json", "[no object");
  EXPECT_EQ(CrashWith(GetParam().fault), GetParam().signal);
  EXPECT_EQ(Counts(), kCountedOnce);
  ASSERT_THAT(Dumps(), SizeIs(1));
  EXPECT_LT(fs::file_size(Dumps()[0]), kLargestDump);
  EXPECT_THAT(Gdb(Dumps()[0], "bt 12"), ContainsRegex(GetParam().on_the_stack));
}

TEST_F(Crash, IsNotReportedWithoutAFrameInAModuleOrForTerm) {
  EXPECT_EQ(CrashWith(R"("kind":"lost")"), SIGSEGV);
  Start(kWrite);
  kill(service_->id(), SIGTERM);
  EXPECT_EQ(service_->WaitForExitCode(), 0);
  EXPECT_THAT(Dumps(), IsEmpty());
  EXPECT_FALSE(fs::exists(DataPath(L"zmservice_crash.json")));
}

TEST_F(Crash, IsCountedWhereTheReporterMayNotLook) {
  EXPECT_EQ(CrashWith(R"("kind":"write","noPtrace":true)"), SIGSEGV);
  EXPECT_THAT(Dumps(), IsEmpty());
  EXPECT_EQ(Counts(), kCountedOnce);
}

TEST_F(Crash, LeavesNoDumpThatWasCutShort) {
  Start(kWrite);
  const rlimit room = {30'000, 30'000};
  ASSERT_EQ(prlimit(service_->id(), RLIMIT_FSIZE, &room, nullptr), 0);
  EXPECT_EQ(Fault(), SIGSEGV);
  EXPECT_THAT(Dumps(), IsEmpty());
  EXPECT_EQ(Counts(), kCountedOnce);
}

TEST_F(Crash, IsUploadedOnlyWhenTheUserAllowsIt) {
  test::ScriptedServer server(test::HttpAnswer(200, "ok"));
  AllowUploadTo(server);
  WriteDataFile(L"net_option.json", R"({"UploadHttpDmp_1010":false,"UploadHttpDmp_1009":true})");
  const fs::path folder = test::PathForMedia("a \"quote\"");
  fs::create_directory(folder);
  fs::copy_file(Built("scripted_nettrans.so"), folder / "MSHTML.DLL");
  const std::string fault =
      R"("kind":"write","library":")" + test::PathForMedia(R"(a \"quote\"/MSHTML.DLL")");
  testing::internal::CaptureStderr();
  EXPECT_EQ(CrashWith(fault), SIGSEGV);
  EXPECT_THAT(
      testing::internal::GetCapturedStderr(),
      HasSubstr("微软浏览器\n您目前使用的微软浏览器模块为[mshtml.dll].\r\n它可能存在一些问题导致"
                "Orvex Kelo退出。\r\n您可以把微软浏览器更新到最新版本后再使用Orvex Kelo\n"));
  EXPECT_EQ(server.connections(), 0);
  ASSERT_THAT(Dumps(), SizeIs(1));
  const std::string hash = HashOf(Dumps()[0]);
  fs::remove(Dumps()[0]);

  AllowUploadTo(server);
  EXPECT_EQ(CrashWith(fault), SIGSEGV);
  const std::vector<test::HttpRequest> requests = server.WaitForRequests(1);
  ASSERT_THAT(requests, SizeIs(1));
  EXPECT_EQ(requests[0].method + " " + requests[0].target,
            "POST /brokenFile.aspx?version=1010&flag=mshtml.dll&hash=" + hash + "&exe=peerhost");
  const fs::path dump = Unzip(requests[0].body);
  EXPECT_EQ(HashOf(dump), hash);
  EXPECT_THAT(Gdb(dump, "bt"), ContainsRegex("#0 [^\n]*WriteThroughNull"));
  EXPECT_THAT(test::ReadFile(DataPath(L"zenmo.ini")), HasSubstr("LastCrashExe=peerhost\n"));
  EXPECT_THAT(Dumps(), IsEmpty());
  for (const auto& left : fs::recursive_directory_iterator(getenv("XDG_RUNTIME_DIR"))) {
    EXPECT_NE(left.path().filename(), "dmp.zip");
  }
}

TEST_F(Crash, KeepsAFullDumpWhenTheFolderCrashLogIsThere) {
  test::ScriptedServer server(test::HttpAnswer(200, "ok"));
  AllowUploadTo(server);
  fs::create_directory(DataPath(L"CrashLog"));
  EXPECT_EQ(CrashWith(kWrite), SIGSEGV);

  const std::string read_text = "x/s *(char**)&scripted_heap_text";
  const fs::path uploaded = Unzip(server.WaitForRequests(1)[0].body);
  EXPECT_EQ(uploaded.filename(), "errWeb.dmp");
  EXPECT_THAT(Gdb(uploaded, read_text), Not(HasSubstr(kHeapText)));
  ASSERT_THAT(Dumps(), SizeIs(1));
  EXPECT_THAT(Gdb(Dumps()[0], read_text), HasSubstr(kHeapText));
}

TEST_F(Crash, DoesNotWaitForASilentServer) {
  test::ScriptedServer server(&test::ScriptedServer::StaySilent);
  AllowUploadTo(server);
  Start(kWrite);
  const base::TimeTicks start = base::TimeTicks::Now();
  EXPECT_EQ(Fault(), SIGSEGV);
  EXPECT_LT((base::TimeTicks::Now() - start).InSeconds(), 29) << "10 s, not the last resort";
  server.WaitForRequests(1);
  Start(kWrite);  // faultmail, which still waits, holds nothing of the last service
}

}  // namespace
}  // namespace transfer
