#include "platform/win32/named_pipe.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <string>

#include "platform/base/path_service.h"

namespace {

base::FilePath RuntimeFolder() {
  base::FilePath folder;
  EXPECT_TRUE(base::PathService::Get(base::DIR_RUNTIME, &folder));
  return folder;
}

TEST(NamedPipe, ConnectsOneClientAndFreesItsName) {
  {
    NamedPipeServer server(L"pipe");
    ASSERT_TRUE(server.is_valid());
    EXPECT_FALSE(NamedPipeServer(L"pipe").is_valid());

    EXPECT_FALSE(server.Accept().is_valid());
    EXPECT_EQ(errno, EAGAIN);
    base::ScopedFD client = ConnectNamedPipe(L"pipe");
    ASSERT_TRUE(client.is_valid());
    EXPECT_FALSE(ConnectNamedPipe(L"pipe").is_valid()) << "there is room for one";
    base::ScopedFD accepted = server.Accept();
    server.StopListening();
    EXPECT_EQ(write(client.get(), "hello", 5), 5);
    char text[8];
    EXPECT_EQ(read(accepted.get(), text, sizeof(text)), 5);

    EXPECT_FALSE(ConnectNamedPipe(L"pipe").is_valid());
    EXPECT_FALSE(NamedPipeServer(L"pipe").is_valid()) << "the name is free too early";
  }
  EXPECT_TRUE(NamedPipeServer(L"pipe").is_valid());
  EXPECT_FALSE(base::PathExists(RuntimeFolder().Append(L"pipe")));
  EXPECT_FALSE(base::PathExists(RuntimeFolder().Append(L"pipe.lock")));
}

TEST(NamedPipe, TakesTheNameOfAProcessThatDied) {
  std::ofstream(RuntimeFolder().Append(L"stale").AsUTF8()) << "left behind";
  std::ofstream(RuntimeFolder().Append(L"stale.lock").AsUTF8());
  NamedPipeServer server(L"stale");
  EXPECT_TRUE(server.is_valid());
  EXPECT_TRUE(ConnectNamedPipe(L"stale").is_valid());
}

TEST(NamedPipe, TidiesUpBehindProcessesThatDied) {
  std::ofstream(RuntimeFolder().Append(L"stale").AsUTF8()) << "left behind";
  std::ofstream(RuntimeFolder().Append(L"stale.lock").AsUTF8());
  NamedPipeServer server(L"served");
  RemoveAbandonedNamedPipes();
  EXPECT_FALSE(base::PathExists(RuntimeFolder().Append(L"stale")));
  EXPECT_FALSE(base::PathExists(RuntimeFolder().Append(L"stale.lock")));
  EXPECT_TRUE(ConnectNamedPipe(L"served").is_valid());
  EXPECT_FALSE(NamedPipeServer(L"served").is_valid());
}

TEST(NamedPipe, RefusesNamesThatAreNone) {
  const std::wstring names[] = {L"", L"../pipe", L"a\\b", std::wstring(200, L'x')};
  for (const std::wstring& name : names) {
    EXPECT_FALSE(NamedPipeServer(name).is_valid());
    EXPECT_FALSE(ConnectNamedPipe(name).is_valid());
  }
}

TEST(NamedPipe, WorksInAFolderWithALongPath) {
  const std::string before = getenv("XDG_RUNTIME_DIR");
  const std::string folder = before + "/" + std::string(150, 'x');
  mkdir(folder.c_str(), 0700);
  setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
  {
    NamedPipeServer server(L"pipe");
    EXPECT_TRUE(server.is_valid());
    EXPECT_TRUE(ConnectNamedPipe(L"pipe").is_valid());
  }
  setenv("XDG_RUNTIME_DIR", before.c_str(), 1);
}

}  // namespace
