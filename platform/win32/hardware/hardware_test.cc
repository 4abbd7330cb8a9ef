#include <gmock/gmock.h>
#include <net/if.h>
#include <sched.h>

#include "platform/base/files.h"
#include "platform/win32/hardware/disks.h"
#include "platform/win32/hardware/hardware_adapters.h"
#include "platform/win32/hardware/processor_id.h"
#include "tests/support/media.h"

namespace {

using namespace std::string_literals;

base::FilePath MakeSysfs(const std::map<std::wstring, std::string>& files) {
  const auto root = base::FilePath::FromUTF8(test::PathForMedia("sys"));
  base::DeleteFile(root, true);
  for (const auto& [name, text] : files) {
    base::CreateDirectory(root.Append(name).DirName());
    base::ReplaceFile(root.Append(name), text);
  }
  return root;
}

TEST(QueryDiskSerial, CountsFixedDevicesByName) {
  const base::FilePath sysfs = MakeSysfs({
      {L"block/loop0/serial", "no device"},
      {L"block/mmcblk0/device/serial", "a card"},
      {L"block/mmcblk0/removable", "1\n"},
      {L"block/nvme0n1/device/serial", "  S3Z9 NB0K1  \n"},
      {L"block/nvme0n1/removable", "0\n"},
      {L"block/sda/device/vpd_pg80", "\0\x80\0\x09  WD-123\0"s},
      {L"block/sdb/device/vpd_pg80", "\0\x80"s},
      {L"block/vda/device/vendor", ""},
      {L"block/vda/serial", "virtio"},
  });
  EXPECT_EQ(QueryDiskSerial(0, sysfs), "S3Z9 NB0K1");
  EXPECT_EQ(QueryDiskSerial(1, sysfs), "WD-123");
  EXPECT_EQ(QueryDiskSerial(2, sysfs), std::nullopt);
  EXPECT_EQ(QueryDiskSerial(3, sysfs), "virtio");
  EXPECT_EQ(QueryDiskSerial(4, sysfs), std::nullopt);
}

TEST(SelectHardwareAdapters, PutsRealDevicesFirst) {
  const base::FilePath sysfs =
      MakeSysfs({{L"class/net/eth0/device/vendor", ""}, {L"class/net/wlan0/device/vendor", ""}});
  const std::vector<uint8_t> address = {0, 1, 2, 3, 4, 5};
  const std::vector<NetworkAdapter> adapters = {
      {"lo", 1, IFF_UP | IFF_LOOPBACK, address, {}},
      {"veth0", 7, IFF_UP, address, {}},
      {"bridge0", 2, IFF_UP, address, {}},
      {"tun0", 3, IFF_UP, {}, {}},
      {"sit0", 4, IFF_UP, {0, 0, 0, 0}, {}},
      {"eth0", 6, IFF_UP, address, {}},
      {"wlan0", 5, 0, address, {}},
  };
  std::vector<std::string> names;
  for (const auto& adapter : SelectHardwareAdapters(adapters, sysfs)) names.push_back(adapter.name);
  EXPECT_THAT(names, testing::ElementsAre("wlan0", "eth0", "bridge0", "veth0"));
}

TEST(GetProcessorId, IsTheSameFromEveryProcessor) {
  const std::string id = GetProcessorId().value();
  EXPECT_THAT(id, testing::MatchesRegex("([0-9A-F]{8}-){3}[0-9A-F]{8}"));
  cpu_set_t allowed, one, after;
  ASSERT_EQ(sched_getaffinity(0, sizeof(allowed), &allowed), 0);
  for (int processor = 0; processor < CPU_SETSIZE; ++processor) {
    if (!CPU_ISSET(processor, &allowed)) continue;
    CPU_ZERO(&one);
    CPU_SET(processor, &one);
    sched_setaffinity(0, sizeof(one), &one);
    sched_setaffinity(0, sizeof(allowed), &allowed);
    EXPECT_EQ(GetProcessorId(), id);
    sched_getaffinity(0, sizeof(after), &after);
    EXPECT_TRUE(CPU_EQUAL(&after, &allowed));
  }
}

}  // namespace
