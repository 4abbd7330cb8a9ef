// Batches, their answers, and the drives whose songs are announced.
#include "peerhost/share_list/announce/hash_updater.h"

#include <gmock/gmock.h>
#include <linux/magic.h>
#include <sys/sysmacros.h>

#include <filesystem>
#include <fstream>
#include <semaphore>

#include "common/data_folder.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "tests/peerhost/sharing/recorded_log.h"

namespace core {
namespace {

using testing::ElementsAre;
using testing::Pair;

// The file name is that of the data folder, which is created here, so the song has a path that
// exists on a drive. With the other bytes of the hash at zero, byte_sum is the sum that chooses
// the server.
ShareFile Song(int32_t id, uint8_t byte_sum = 0) {
  ShareFile file(id);
  base::CreateDirectory(GetDataFolder());
  file.SetFileName(GetDataFolder().value());
  file.md5.a[3] = byte_sum;
  return file;
}

// Rates are rounded to thousands: 499 gives 0, 500 gives 1 and 1500 gives 2. The name is the part
// after the last backslash, in GBK. 25 Chinese characters fill 50 bytes (0x32), and with one
// letter more the name is left out, not cut.
TEST(Announcement, HasShortNamesAndRoundedRates) {
  const struct {
    std::wstring pure_name;
    int32_t bit_rate;
    std::string end;  // the rate, the name's length, and how it begins
  } cases[] = {
      {L"D:\\Music\\a", 499, "00000161"},
      {std::wstring(25, L'歌'), 500, "010032B8"},
      {std::wstring(25, L'歌') + L"a", 1500, "020000"},
  };
  for (const auto& c : cases) {
    ShareFile file = Song(1);
    file.file_name_pure = c.pure_name;
    file.bit_rate = c.bit_rate;
    const std::vector<uint8_t> request = WriteBatchRequest({}, std::vector{HashItem(file)});
    // The rate begins at byte 40, after 18 bytes of header, 16 of hash, 4 of size and 2 more. In
    // the last case the request ends after the length, which leaves six digits.
    EXPECT_EQ(base::HexEncode(request.data(), request.size()).substr(2 * 40, 8), c.end);
  }
  // That is midnight UTC, when it was already eight o'clock at UTC+8, where the count begins.
  EXPECT_EQ(SecondsSince2000(base::Time::FromTimeT(946'684'800)), 8 * 3600u);
}

TEST(HashUpdater, GroupsByServerAndPairsAnswersWithFiles) {
  const auto thread = base::NewThreadTaskRunner("HashUpdater");
  const auto updater = std::make_shared<HashUpdater>(thread, SharingWaits());
  std::map<int32_t, HashUpdater::ReplyHandler> handlers;
  updater->RegisterReplyHandlers([&](int32_t id, auto handler) { handlers[id] = handler; });
  std::vector<HashUpdater::Results> results;
  updater->set_result_callback([&](const auto& one) { results.push_back(one); });
  std::vector<std::pair<int32_t, int>> sent;  // slot and count of items
  std::counting_semaphore<> sends(0);
  HashUpdater::Servers servers;
  // Called on the updater's thread. The semaphore tells the test that a batch went out, and sent
  // is read after Stop, when that thread no longer writes to it.
  servers.send = [&](int32_t slot, int32_t, HashUpdater::Bytes request, int32_t, int32_t) {
    sent.emplace_back(slot, request[17]);
    sends.release();
  };
  updater->set_servers(servers);

  // The second song with id 2 is dropped, so three remain. Their sum of 100 gives slot 4, as 100 %
  // 12 is 4, and the 101 of the next song gives slot 5.
  for (int32_t id : {1, 2, 2, 3}) updater->Add(Song(id, 100));
  updater->Add(Song(4, 101));
  updater->Add(ShareFile(5));  // lies nowhere
  updater->Flush();
  for (int i = 0; i < 2; ++i) sends.acquire();
  thread->Stop();
  EXPECT_THAT(sent, ElementsAre(Pair(4, 3), Pair(5, 1))) << "of 12 servers";

  // Command 136, batch 1025, then the values 7 and 8 for a batch of three songs.
  const std::vector<uint8_t> two_values = {136, 0, 1, 4, 0, 0, 7, 0, 0, 0, 8, 0, 0, 0};
  // A failed answer yields no result and leaves the batch waiting, as the good answer after it
  // still counts.
  handlers.at(136)(136, zenmo::NetworkError::kNotRunning, two_values);
  EXPECT_TRUE(results.empty());
  // The second, equal answer finds no batch any more and yields nothing.
  for (int i = 0; i < 2; ++i) handlers.at(136)(136, zenmo::NetworkError::kOk, two_values);
  // For command 125 the first number is the file's id itself, so the same bytes mean file 1025
  // with the value 7, and no batch is looked up.
  handlers.at(125)(125, zenmo::NetworkError::kOk, two_values);
  // The third song had no value in the answer and gets 0.
  EXPECT_THAT(results, ElementsAre(ElementsAre(Pair(1, 7), Pair(2, 8), Pair(3, 0)),
                                   ElementsAre(Pair(1025, 7))));
}

TEST(HashUpdater, GivesUpABatchThatIsUnansweredTwice) {
  const transfer::RecordedLog log;
  const auto thread = base::NewThreadTaskRunner("HashUpdater");
  // With no time allowed for an answer, each check finds the batch overdue. The first sends it
  // again and the second drops it.
  const auto updater = std::make_shared<HashUpdater>(
      thread, SharingWaits{.between_resends = base::TimeDelta::FromMilliseconds(20),
                           .for_answer = base::TimeDelta()});
  std::map<int32_t, HashUpdater::ReplyHandler> handlers;
  updater->RegisterReplyHandlers([&](int32_t id, auto handler) { handlers[id] = handler; });
  int results = 0;
  updater->set_result_callback([&](const auto&) { ++results; });
  updater->Add(Song(1));
  updater->Flush();
  log.Await("UpdateTimeoutDiscover", 2);
  thread->Stop();
  // An answer to batch 1025 that comes after it was given up must not reach the callback.
  const std::vector<uint8_t> late = {136, 0, 1, 4, 0, 0, 7, 0, 0, 0};
  handlers.at(136)(136, zenmo::NetworkError::kOk, late);
  EXPECT_EQ(results, 0);
}

TEST(FixedDrives, AreNeitherRemovableNorOpticalNorRemote) {
  namespace fs = std::filesystem;
  // The links below store this path as it is, so it has to be absolute. Creating a link that
  // exists throws, so the folder must hold none from an earlier run.
  const fs::path sysfs = GetDataFolder(L"sys").AsUTF8();
  fs::create_directories(sysfs / "dev/block");
  for (const auto& [disk, removable] : {std::pair{0, "0\n"}, {16, "1\n"}}) {
    const fs::path folder = sysfs / ("disk" + std::to_string(disk));
    fs::create_directories(folder / "partition");
    std::ofstream(folder / "removable") << removable;
    fs::create_symlink(folder, sysfs / ("dev/block/8:" + std::to_string(disk)));
    // The partition has no file named removable, so the answer for 8:1 or 8:17 has to come from
    // the disk above it.
    fs::create_symlink(folder / "partition", sysfs / ("dev/block/8:" + std::to_string(disk + 1)));
  }
  // Device 0:40 has no entry in the tree and is judged by its file system alone: BTRFS is fixed,
  // while NFS, SMB and FUSE are not. FUSE on a real fixed disk does count, and optical formats do
  // not even there.
  const struct {
    dev_t device;
    uint32_t type;
    bool fixed;
  } cases[] = {
      {makedev(8, 0), EXT4_SUPER_MAGIC, true},   {makedev(8, 1), FUSE_SUPER_MAGIC, true},
      {makedev(8, 16), EXT4_SUPER_MAGIC, false}, {makedev(8, 17), MSDOS_SUPER_MAGIC, false},
      {makedev(8, 0), ISOFS_SUPER_MAGIC, false}, {makedev(8, 1), UDF_SUPER_MAGIC, false},
      {makedev(0, 40), BTRFS_SUPER_MAGIC, true}, {makedev(0, 40), NFS_SUPER_MAGIC, false},
      {makedev(0, 40), SMB2_SUPER_MAGIC, false}, {makedev(0, 40), FUSE_SUPER_MAGIC, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(IsFixedDrive(c.device, c.type, base::FilePath::FromUTF8(sysfs.string())), c.fixed)
        << minor(c.device) << " " << std::hex << c.type;
  }
}

}  // namespace
}  // namespace core
