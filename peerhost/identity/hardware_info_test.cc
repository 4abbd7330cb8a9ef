#include "peerhost/identity/hardware_info.h"

#include <gmock/gmock.h>

#include "peerhost/identity/machine_id.h"
#include "platform/base/files.h"
#include "platform/base/md5.h"
#include "tests/support/media.h"

namespace {

class MadeUpMachine : public testing::Test {
 protected:
  MadeUpMachine() {
    base::CreateDirectory(machine_.sysfs.Append(L"block/sda/device"));
    base::CreateDirectory(machine_.sysfs.Append(L"class/net/eth0/device"));
    SetSerial("S3Z9NB0K1");
  }
  void SetSerial(const std::string& serial) {
    base::ReplaceFile(machine_.sysfs.Append(L"block/sda/device/serial"), serial + "\n");
  }

  std::vector<NetworkAdapter> adapters_ = {{"eth0", 30, 0, {0, 0x11, 0x22, 0x33, 0x44, 0x55}, {}}};
  HardwareInfo::Machine machine_ = {
      .processor_id = [] { return "000306A9-00100800-7F9AE3BF-BFEBFBFF"; },
      .adapters = [this] { return adapters_; },
      .sysfs = base::FilePath::FromUTF8(test::PathForMedia("sys")),
  };
};

TEST_F(MadeUpMachine, ReadsSerialsInTwoWays) {
  const struct {
    const char* reported;
    const wchar_t *kind_a, *kind_b;
  } cases[] = {
      {"S3Z9NB0K1", L"", L"S3Z9NB0K1"},
      {"57442D41", L"DWA-", L"WD-A"},
      {"202057442d410000", L"DWA-", L"WD-A"},
      {"574420", L"", L"WD"},
      {"2057442D", L"W-D", L"WD-"},  // the blank stands inside after the first swap
      {"57442D415", L"", L"WD-A"},
      {"01020304", L"\2\1\4\3", L"01020304"},
      {"bell\a", L"", L""},
      {"", L"", L""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.reported);
    SetSerial(c.reported);
    HardwareInfo hardware(machine_);
    EXPECT_EQ(hardware.GetDiskSerial(), c.kind_a);
    EXPECT_EQ(hardware.GetDiskSerialForId(), c.kind_b);
  }
}

TEST_F(MadeUpMachine, HasAnIdThatVirtualAdaptersDoNotChange) {
  HardwareInfo plain(machine_);
  EXPECT_EQ(MachineIdOf(&plain), "4f61ec47da733bda9cc98fdb4208c611");
  adapters_.insert(adapters_.begin(), {"bridge0", 2, 0, {0xAA, 1, 2, 3, 4, 5}, {}});
  HardwareInfo bridged(machine_);
  EXPECT_EQ(MachineIdOf(&bridged), "4f61ec47da733bda9cc98fdb4208c611");
  EXPECT_EQ(bridged.GetMacList(), L"00-11-22-33-44-55,AA-01-02-03-04-05");
}

TEST_F(MadeUpMachine, ListsSixteenAdapters) {
  adapters_.resize(20, adapters_[0]);
  EXPECT_EQ(std::ranges::count(HardwareInfo(machine_).GetMacList(), L','), 15);
}

TEST_F(MadeUpMachine, AsksAgainOnlyForMissingAdapters) {
  const std::vector<NetworkAdapter> later = std::exchange(adapters_, {});
  machine_.processor_id = [] { return std::nullopt; };
  SetSerial("");
  HardwareInfo hardware(machine_);
  EXPECT_EQ(MachineIdOf(&hardware), base::MD5String("Unknown"));
  EXPECT_EQ(hardware.GetMacList(), L"");

  SetSerial("S3Z9NB0K1");
  adapters_ = later;
  EXPECT_EQ(hardware.GetDiskSerialForId(), L"");
  EXPECT_EQ(hardware.GetFirstMac(), L"001122334455");
  adapters_.clear();
  EXPECT_EQ(hardware.GetFirstMac(), L"001122334455");
}

}  // namespace
