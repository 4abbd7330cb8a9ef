#include "peerhost/identity/client_id.h"

#include <gmock/gmock.h>

#include "common/data_folder.h"
#include "platform/base/files.h"
#include "tests/support/media.h"

namespace {

const std::string kHere = "00-11-22-33-44-55,66-77-88-99-AA-BB";

base::FilePath IdFile() {
  return GetDataFolder(L"{474D1BBE-FCC2-4D17-AE8A-BB2A3A5C6F50}/zenmo.uuid");
}

TEST(ClientId, IsMadeAtTheFirstStartAndThenKept) {
  base::DeleteFile(GetDataFolder(), true);
  const std::string id = ClientId::LoadOrMake(kHere);
  EXPECT_THAT(id, testing::MatchesRegex("[0-9A-F]{32}"));
  EXPECT_EQ(test::ReadFile(IdFile().AsUTF8()), id + "|" + kHere);
  EXPECT_EQ(ClientId::LoadOrMake(kHere), id);
}

TEST(ClientId, StaysWhileTheFileFitsTheMachine) {
  base::CreateDirectory(IdFile().DirName());
  for (const char* file :
       {" old | 01-01-01-01-01-01, 66-77-88-99-AA-BB\n", "old|", "old|01-01-01-01-01-01,"}) {
    SCOPED_TRACE(file);
    base::ReplaceFile(IdFile(), file);
    EXPECT_EQ(ClientId::LoadOrMake(kHere), "old");
    EXPECT_EQ(test::ReadFile(IdFile().AsUTF8()), file);
  }
}

TEST(ClientId, IsMadeAnew) {
  const struct {
    const char* file;
    std::string new_list;
  } cases[] = {
      {"old|01-01-01-01-01-01", kHere},
      {" |01-01-01-01-01-01", "01-01-01-01-01-01"},
      {"old|00-11-22-33-44-55|more", ""},
      {"", ""},
  };
  base::CreateDirectory(IdFile().DirName());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    base::ReplaceFile(IdFile(), c.file);
    const std::string id = ClientId::LoadOrMake(kHere);
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(test::ReadFile(IdFile().AsUTF8()), id + "|" + c.new_list);
  }
}

TEST(ClientId, LastsForTheProcessWhenItCannotBeStored) {
  base::DeleteFile(GetDataFolder(), true);
  base::ReplaceFile(GetDataFolder(), "no folder");
  const std::string id = ClientId::Get();
  EXPECT_EQ(id.size(), 32u);
  EXPECT_EQ(ClientId::Get(), id);
  base::DeleteFile(GetDataFolder());
}

}  // namespace
