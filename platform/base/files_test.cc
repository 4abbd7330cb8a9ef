/*
 * Checks paths, file functions and the enumerator on a real disk, and with them the settings, the
 * runtime folder and the loading of libraries. FilesTest makes its folder below the runtime folder
 * before each of its tests and deletes it afterwards. Environment variables set here stay for the
 * rest of the process, so each settings test has a key of its own.
 */
#include "platform/base/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <set>

#include "platform/base/native_library.h"
#include "platform/base/path_service.h"
#include "platform/base/settings.h"

namespace base {
namespace {

TEST(FilePath, TakesBothSlashesAndKnowsItsPieces) {
  FilePath path(L"C:\\music\\a.b.krc\\");
  EXPECT_EQ(path.value(), L"C:/music/a.b.krc");
  EXPECT_EQ(path.DirName().value(), L"C:/music");
  EXPECT_EQ(path.BaseName().value(), L"a.b.krc");
  EXPECT_EQ(path.Extension(), L".krc");
  EXPECT_EQ(path.RemoveExtension().value(), L"C:/music/a.b");
  EXPECT_EQ(path.ReplaceExtension(L"txt").BaseName().value(), L"a.b.txt");
  // The dot belongs to the folder, not to the name.
  EXPECT_EQ(FilePath(L"a.b/c").Extension(), L"");
  EXPECT_EQ(FilePath(L"/a").DirName().value(), L"/");
  EXPECT_EQ(FilePath(L"a").DirName().value(), L".");
  EXPECT_EQ(FilePath(L"/").Append(L"a").value(), L"/a");
  EXPECT_EQ(FilePath().Append(L"a").value(), L"a");
  EXPECT_TRUE(FilePath(L"\\a").IsAbsolute());
  EXPECT_TRUE(FilePath::CompareEqualIgnoreCase(L"Ab", L"aB"));
}

class FilesTest : public testing::Test {
 protected:
  FilesTest() {
    PathService::Get(DIR_RUNTIME, &folder);
    folder = folder.Append(L"files");
    EXPECT_TRUE(CreateDirectory(folder.Append(L"sub/\u5F20")));
  }
  ~FilesTest() override { DeleteFile(folder, true); }
  FilePath folder;
};

TEST_F(FilesTest, ReplacesAFileOnlyAsAWhole) {
  // With its extension the name has 254 bytes, one below the usual limit of 255, so a longer name
  // made from it for the new file would not fit.
  FilePath file = folder.Append(std::wstring(250, L'n') + L".txt");
  EXPECT_TRUE(ReplaceFile(file, "old"));
  ASSERT_EQ(chmod(file.AsUTF8().c_str(), 0640), 0);
  EXPECT_TRUE(ReplaceFile(file, "new text"));
  std::string text;
  // The text has 8 bytes: a limit of 7 refuses it, one of 8 lets it through.
  EXPECT_FALSE(ReadFileToString(file, &text, 7));
  EXPECT_TRUE(ReadFileToString(file, &text, 8));
  EXPECT_EQ(text, "new text");
  struct stat status;
  ASSERT_EQ(stat(file.AsUTF8().c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0640u);

  FilePath pipe = folder.Append(L"pipe");
  // Opening a pipe to read usually waits for a writer. There is none here, so the refusal must
  // come without that wait.
  ASSERT_EQ(mkfifo(pipe.AsUTF8().c_str(), 0600), 0);
  EXPECT_FALSE(ReadFileToString(pipe, &text));
  EXPECT_FALSE(ReplaceFile(pipe, "x"));
  EXPECT_TRUE(std::filesystem::is_fifo(pipe.AsUTF8()));
  EXPECT_TRUE(DeleteFile(pipe));

  // A folder stands in the way: nothing is left behind.
  EXPECT_FALSE(ReplaceFile(folder.Append(L"sub"), "x"));
  // A new file left beside its target by one of the failures above would show up in this list.
  FileEnumerator all(folder, false, FileEnumerator::FILES);
  EXPECT_EQ(all.Next(), file);
  EXPECT_EQ(all.Next(), FilePath());
}

TEST_F(FilesTest, EnumeratesByPatternAndDoesNotFollowLinks) {
  for (const wchar_t* name : {L"a.KRC", L"b.txt", L"sub/\u5F20/c.krc"}) {
    ASSERT_TRUE(ReplaceFile(folder.Append(name), "1234"));
  }
  // Leads from "sub" back to the test's folder, so a walk that followed it would come to its own
  // start again.
  ASSERT_EQ(symlink("..", folder.Append(L"sub/up").AsUTF8().c_str()), 0);
  FileEnumerator files(folder, true, FileEnumerator::FILES, L"*.krc");
  std::set<std::wstring> found;
  for (FilePath path = files.Next(); !path.empty(); path = files.Next()) {
    found.insert(path.BaseName().value());
    FileInfo info;
    ASSERT_TRUE(GetFileInfo(path, &info));
    EXPECT_EQ(info.size, 4);
    EXPECT_LT(Time::Now() - info.last_modified, TimeDelta::FromMinutes(5));
  }
  EXPECT_EQ(found, (std::set<std::wstring>{L"a.KRC", L"c.krc"}));
}

TEST(PathService, RefusesARuntimeFolderThatOthersCanEnter) {
  FilePath folder;
  ASSERT_TRUE(PathService::Get(DIR_RUNTIME, &folder));
  chmod(folder.AsUTF8().c_str(), 0755);
  EXPECT_FALSE(PathService::Get(DIR_RUNTIME, &folder));
  // Put back, as FilesTest keeps its files below this folder.
  chmod(folder.AsUTF8().c_str(), 0700);
  EXPECT_TRUE(PathService::Get(DIR_RUNTIME, &folder));
}

TEST(Settings, EnvironmentThenFileThenDefault) {
  FilePath config;
  ASSERT_TRUE(PathService::Get(DIR_CONFIG, &config));
  ASSERT_TRUE(CreateDirectory(config.Append(L"zenmo")));
  EXPECT_EQ(GetSetting("HOST", "default"), "default");
  // One line for several rules: a line with "#" is passed over, the blanks and the carriage return
  // around key and value go, and only the first "=" divides them, so the value is "file=1".
  ReplaceFile(config.Append(L"zenmo/settings.ini"), "# HOST=no\n HOST = file=1 \r\nOTHER=2\n");
  EXPECT_EQ(GetSetting("HOST", "default"), "file=1");
  setenv("ZENMO_HOST", "environment", 1);
  EXPECT_EQ(GetSetting("HOST", "default"), "environment");
}

TEST(NativeLibrary, FollowsTheRuleOfNames) {
  // The ending is known in any case: "DLL" becomes "so", "exe" goes away, and "so" stays.
  EXPECT_EQ(ModuleFileName(L"x/codecs.DLL"), L"x/codecs.so");
  EXPECT_EQ(ModuleFileName(L"faultmail.exe"), L"faultmail");
  EXPECT_EQ(ModuleFileName(L"plugin.so"), L"plugin.so");
  EXPECT_FALSE(ScopedNativeLibrary(FilePath(L"/nowhere/x.dll")).is_valid());
  EXPECT_FALSE(ScopedNativeLibrary(FilePath()).is_valid());
  // A bare name, which the system's loader looks up in its own folders. The maths library stays
  // loaded as long as this object lives.
  ScopedNativeLibrary maths(FilePath(L"libm.so.6"));
  ASSERT_TRUE(maths.is_valid());
  EXPECT_EQ(maths.Get<double(double)>("sqrt")(9.0), 3.0);
  EXPECT_EQ(maths.GetFunctionPointer(7), nullptr);
  EXPECT_EQ(LoadedModules().front().DirName(), OwnModuleFolder());
}

TEST_F(FilesTest, TellsFullPathsOfModulesHoweverTheyWereLoaded) {
  const ScopedNativeLibrary maths(FilePath(L"libm.so.6"));
  const std::vector<FilePath> modules = LoadedModules();
  // Finds the full path of the library, whose bare name is all the test knows.
  const auto original = std::ranges::find(
      modules, L"libm.so.6", [](const FilePath& module) { return module.BaseName().value(); });
  ASSERT_NE(original, modules.end());
  const FilePath copy = folder.Append(L"copy.so");
  // A copy is another file to the loader, so it is loaded as a module of its own.
  std::filesystem::copy(original->AsUTF8(), copy.AsUTF8());

  const auto before = std::filesystem::current_path();
  // The working folder belongs to the whole process. It changes so that "./copy.so" is found, and
  // goes back at the end; the list must give the full path, and once only.
  std::filesystem::current_path(folder.AsUTF8());
  const ScopedNativeLibrary loaded(FilePath(L"./copy.so"));
  EXPECT_TRUE(loaded.is_valid());
  EXPECT_EQ(std::ranges::count(LoadedModules(), copy), 1);
  std::filesystem::current_path(before);
}

TEST_F(FilesTest, AWalkReachesNamesOfAnyBytesAndStaysInItsFolder) {
  const std::string root = folder.AsUTF8();
  // Taken as paths, the first two would lead astray: "in" with "\" added is "in" again, and
  // "..\out" leads to the folder beside it. The last name is no UTF-8 and must still be reached.
  for (const char* name : {"/in/\\", "/in/..\\out", "/out/other", "/in/\xB8\xE8"}) {
    std::filesystem::create_directories(root + name);
  }
  ASSERT_TRUE(ReplaceFile(FilePath::FromUTF8(root + "/in/\xB8\xE8/\xB4\xCA.lrc"), "words"));
  FileEnumerator walk(folder.Append(L"in"), true,
                      FileEnumerator::FILES | FileEnumerator::DIRECTORIES, L"*");
  // The order is certain, as only one entry counts in each folder: first the folder, then the file
  // in it.
  EXPECT_EQ(walk.Next().AsUTF8(), root + "/in/\xB8\xE8");
  const FilePath file = walk.Next();
  EXPECT_EQ(file.AsUTF8(), root + "/in/\xB8\xE8/\xB4\xCA.lrc");
  EXPECT_TRUE(PathExists(file));
  EXPECT_TRUE(walk.Next().empty());
}

TEST(Settings, AKeyHasADefaultAndWhenMistypedIsNamedButNotShown) {
  std::array<uint8_t, 2> key = {1, 2};
  GetHexSetting("SOME_KEY", key);
  EXPECT_THAT(key, testing::ElementsAre(1, 2));
  setenv("ZENMO_SOME_KEY", "F0ff", 1);
  GetHexSetting("SOME_KEY", key);
  EXPECT_THAT(key, testing::ElementsAre(0xF0, 0xFF));

  // Three bytes for a key of two: the array keeps what it held, and the warning names the setting
  // without its value.
  setenv("ZENMO_SOME_KEY", "c0ffee", 1);
  testing::internal::CaptureStderr();
  GetHexSetting("SOME_KEY", key);
  const std::string warning = testing::internal::GetCapturedStderr();
  EXPECT_THAT(key, testing::ElementsAre(0xF0, 0xFF));
  EXPECT_NE(warning.find("SOME_KEY"), warning.npos);
  EXPECT_EQ(warning.find("c0ffee"), warning.npos);
}

}  // namespace
}  // namespace base
