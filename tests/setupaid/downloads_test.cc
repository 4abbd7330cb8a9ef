#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>

#include "setupaid/testing/installer.h"
#include "setupaid/testing/surroundings.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"

namespace test {
namespace {

namespace fs = std::filesystem;

[[maybe_unused]] int64_t PeakKilobytes() {
  const std::string status = ReadFile("/proc/self/status");
  return std::stoll(status.substr(status.find("VmHWM:") + 6));
}

constexpr size_t kPieceSize = 256 << 10;

std::string Piece(size_t number) {
  std::string piece = std::to_string(number);
  piece.resize(kPieceSize, static_cast<char>(number));
  return piece;
}

TEST(SetupDownloads, ALargeFileArrivesInTheBackgroundWithLittleMemory) {
  constexpr size_t kPieces = 1024;
  std::atomic<bool> may_answer = false;
  ScriptedServer server([&](const HttpRequest&, TcpConnection& client) {
    may_answer.wait(false);
    client.Send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(kPieces * kPieceSize) +
                "\r\n\r\n");
    for (size_t i = 0; i < kPieces && client.Send(Piece(i));) ++i;
    return ScriptedServer::kClose;
  });
  Installer installer;
  const std::string path = Put(OwnPath("file"), "old");
  [[maybe_unused]] const int64_t peak_before = PeakKilobytes();
  EXPECT_EQ(installer.Call("k25", {server.Url("/" + std::string(1500, 'a')), path}), Texts{"1"});
  may_answer = true;
  may_answer.notify_all();
  installer.Unload();
#ifndef ZENMO_SANITIZED
  RecordProperty("added_kilobytes", PeakKilobytes() - peak_before);
  EXPECT_LT(PeakKilobytes() - peak_before, 16 << 10);
#endif

  ASSERT_EQ(fs::file_size(path), kPieces * kPieceSize);
  std::ifstream file(path, std::ios::binary);
  std::string piece(kPieceSize, '\0');
  for (size_t i = 0; i < kPieces; ++i) {
    ASSERT_TRUE(file.read(piece.data(), kPieceSize) && piece == Piece(i)) << i;
  }
  const std::vector<HttpRequest> requests = server.WaitForRequests(2);
  EXPECT_EQ(requests[1].target.size(), 1501u);
  EXPECT_EQ(requests[1].Header("User-Agent"),
            "User-Agent: Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)");
}

TEST(SetupDownloads, AnythingButTheWholeFileLeavesTheOlderOne) {
  const std::string whole = HttpAnswer(200, "12345678");
  const std::string bad_answers[] = {
      "HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\nhalf",
      "HTTP/1.1 200 OK\r\nContent-Length: 9000000000000000000\r\n\r\nhalf",
      "HTTP/1.1 200 OK\r\n\r\nendless",
      HttpAnswer(404, "missing"),
      HttpAnswer(200, ""),
      "",
  };
  const std::string path = Put(OwnPath("folder/file"), "old");
  for (const std::string& bad : bad_answers) {
    for (const int first_bad : {1, 2}) {
      ScriptedServer server([&](const HttpRequest& request, TcpConnection& client) {
        client.Send(request.connection < first_bad ? whole : bad);
        return ScriptedServer::kClose;
      });
      EXPECT_EQ(Installer().Call("k25", {server.Url(), path}), Texts{"1"});
      EXPECT_EQ(ReadFile(path), "old") << bad;
    }
  }
  Installer().Call("k25", {"file://" + Put(OwnPath("local"), "secret"), path});
  EXPECT_EQ(ReadFile(path), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(OwnPath("folder")), {}), 1);
}

TEST(SetupDownloads, TheUnloadWaitsForAnyNumberOfThem) {
  ScriptedServer server(HttpAnswer(200, "new"));
  Installer installer;
  for (int i = 0; i < 70; ++i) installer.Call("k25", {server.Url(), OwnPath(std::to_string(i))});
  installer.Unload();
  for (int i = 0; i < 70; ++i) EXPECT_EQ(ReadFile(OwnPath(std::to_string(i))), "new");
}

TEST(SetupDownloads, AnInstallerThatJustEndsWaitsForThem) {
  ScriptedServer server(HttpAnswer(200, "new"));
  const std::string stand_in = base::OwnModuleFolder().AsUTF8() + "/setupaid_stand_in";
  EXPECT_EQ(RunProgram({stand_in, OwnPath("file"), "installer", server.Url()}), 0);
  EXPECT_EQ(ReadFile(OwnPath("file")), "new");
}

}  // namespace
}  // namespace test
