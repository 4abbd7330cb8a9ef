#include "platform/win32/file_version.h"

#include <gmock/gmock.h>

#include "platform/base/path_service.h"
#include "tests/support/media.h"

namespace {

using Fields = std::array<uint16_t, 4>;

// As CMakeLists.txt has the linker write it.
const std::string kOwnNote = std::string(R"({"version":)") + R"("8.2.5.1234-beta"})";

std::optional<FileVersion> VersionOf(const std::string& bytes) {
  return GetFileVersion(base::FilePath::FromUTF8(test::WriteFile("program", bytes)));
}

// This program with another note, of the same length.
std::string ProgramWith(std::string note) {
  note.resize(kOwnNote.size(), ' ');
  std::string bytes = test::ReadFile("/proc/self/exe");
  return bytes.replace(bytes.find(kOwnNote), note.size(), note);
}

TEST(FileVersion, IsWhatTheLinkerWrote) {
  base::FilePath program;
  ASSERT_TRUE(base::PathService::Get(base::FILE_EXE, &program));
  const std::optional<FileVersion> version = GetFileVersion(program);
  ASSERT_TRUE(version);
  EXPECT_EQ(version->text, L"8.2.5.1234-beta");
  EXPECT_EQ(version->fields, (Fields{8, 2, 5, 1234}));
}

TEST(FileVersion, TakesTheLeadingNumbers) {
  const std::pair<std::string, Fields> cases[] = {
      {"10.3-1.5", {10, 3, 0, 0}},
      {"1.2.3.4.5", {1, 2, 3, 4}},
      {"99999999999.1", {65535, 1, 0, 0}},
      {"v1.2", {}},
  };
  for (const auto& [text, fields] : cases) {
    EXPECT_EQ(VersionOf(ProgramWith(R"({"version":")" + text + "\"}")).value().fields, fields);
  }
}

TEST(FileVersion, IsMissingInOtherFiles) {
  EXPECT_FALSE(VersionOf(ProgramWith(R"({"version":8})")));
  EXPECT_FALSE(VersionOf(ProgramWith("[")));
  EXPECT_FALSE(VersionOf(test::ReadFile("/proc/self/exe").substr(0, 5000)));
  EXPECT_FALSE(VersionOf("text"));
  EXPECT_FALSE(GetFileVersion(base::FilePath(L"/no/such/file")));
}

}  // namespace
