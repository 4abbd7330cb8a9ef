#include "peerhost/process/mapped_record_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include "common/data_folder.h"
#include "tests/support/media.h"

namespace {

std::string Record(const MappedRecordFile& file) {
  return std::string(reinterpret_cast<const char*>(file.record()), MappedRecordFile::kSize);
}

TEST(MappedRecordFile, KeepsRecordsOfItsFormatAndClearsOthers) {
  const std::string fresh = "\x09" + std::string(175, '\0');
  const std::string ours = std::string("\x09\0", 2) + std::string(174, 'x');
  const std::string foreign = "\x08" + std::string(175, 'x');
  const struct {
    const char* what;
    std::string found;
    std::string previous;
    std::string record;
  } cases[] = {
      {"a new file", "", std::string(176, '\0'), fresh},
      {"ours", ours, ours, ours},
      {"ours, cut off", ours.substr(0, 10), ours.substr(0, 10) + std::string(166, '\0'),
       ours.substr(0, 10) + std::string(166, '\0')},
      {"another format", foreign, foreign, fresh},
      {"longer", ours + "more", ours, ours},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::string path = test::WriteFile("record", c.found);
    MappedRecordFile file;
    ASSERT_TRUE(file.Open(base::FilePath::FromUTF8(path)));
    EXPECT_EQ(Record(file), c.record);
    EXPECT_EQ(file.previous_record(), c.previous);
    file.record()[175] = '!';
    file.Close();
    EXPECT_EQ(test::ReadFile(path)[175], '!');
  }
}

TEST(MappedRecordFile, MakesTheDataFolder) {
  MappedRecordFile file;
  EXPECT_TRUE(file.Open(GetDataFolder(L"state.dat")));
}

TEST(MappedRecordFile, StaysClosedWithoutRoomForTheRecord) {
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  signal(SIGXFSZ, SIG_IGN);
  const rlimit small{100, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  MappedRecordFile file;
  EXPECT_FALSE(file.Open(GetDataFolder(L"full.dat")));
  EXPECT_EQ(file.record(), nullptr);
  setrlimit(RLIMIT_FSIZE, &before);
}

}  // namespace
