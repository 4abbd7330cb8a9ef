#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/win32/registry.h"
#include "setupaid/machine/identifiers.h"
#include "setupaid/machine/internet_cafe.h"
#include "setupaid/testing/surroundings.h"

namespace setupaid {
namespace {

using test::OwnPath;
using test::Put;

base::FilePath Sysfs() { return base::FilePath::FromUTF8(OwnPath("")); }

NetworkAdapter AddAdapter(const std::string& bus, uint8_t index, const char* type = "1\n") {
  const std::string name = "pci" + std::to_string(index);
  const std::string folder = "devices/" + bus + "/net/" + name;
  Put(OwnPath(folder + "/type"), type);
  std::filesystem::create_directories(OwnPath("class/net"));
  std::filesystem::create_symlink("../../" + folder, OwnPath("class/net/" + name));
  return {name, index, 0, {0x00, 0x11, 0x22, 0x33, 0xAB, index}, {}};
}

TEST(SetupIdentifiers, ListsSixteenAdaptersAndFindsTheWiredPciOne) {
  std::vector<NetworkAdapter> adapters = {AddAdapter("virtual", 1),
                                          AddAdapter("pci0000:00/0000:00:14.0/usb1/1-1", 2)};
  EXPECT_EQ(GetAdapterMacList(adapters, Sysfs()), L"00-11-22-33-AB-01,00-11-22-33-AB-02");
  adapters.push_back(AddAdapter("pci0000:00/0000:00:15.0", 3));
  Put(OwnPath("class/net/pci3/phy80211/name"), "phy0");
  adapters.push_back(AddAdapter("pci0000:00/0000:00:16.0", 4, "32\n"));
  EXPECT_EQ(GetPhysicalMac(adapters, Sysfs()), L"");
  for (uint8_t i = 5; i < 20; ++i) adapters.push_back(AddAdapter("pci0000:00/0000:00:19.0", i));
  EXPECT_EQ(GetPhysicalMac(adapters, Sysfs()), L"00-11-22-33-AB-05");
  EXPECT_EQ(GetAdapterMacList(adapters, Sysfs()).size(), 16u * 18 - 1);
}

TEST(SetupIdentifiers, SwapsTheSerialOfTheFirstDriveThatHasOne) {
  Put(OwnPath("block/sda/device/model"), "tells no serial");
  EXPECT_EQ(GetDiskSerial(Sysfs()), L"");
  const std::pair<const char*, const wchar_t*> cases[] = {
      {"WD-X", L"DWX-"},
      {"WD-XY", L"DWX-"},
      {"202057442d41", L"DWA-"},
      {"0102", L"1020"},
      {"D0D6C4CE", L"中文"},
      {"X\x01YZ", L""},
      {"abcdefghijklmnopqrstuvwx", L"badcfehgjilknmporqts"},
  };
  for (const auto& [reported, serial] : cases) {
    Put(OwnPath("block/sdb/device/serial"), reported);
    EXPECT_EQ(GetDiskSerial(Sysfs()), serial) << reported;
  }
}

TEST(InternetCafe, TheFirstTraceDecides) {
  if (test::RanInProcessNamespace()) return;
  const auto code_with = [](const std::vector<std::string>& keys) {
    std::string text = "[HKEY_CURRENT_USER\\Software\\Richtech]\n";
    for (const std::string& key : keys) text += "[HKEY_LOCAL_MACHINE\\Software\\" + key + "]\n";
    Put(GetRegistryFile().AsUTF8(), text);
    return DetectInternetCafe();
  };
  EXPECT_EQ(code_with({"iCafe80", "MpSoft", "cafe.example"}), -1);
  EXPECT_EQ(code_with({"iCafe8", "MpSoft\\smenu"}), 2);
  EXPECT_EQ(code_with({"SICENT\\wxadv\\Below"}), 15);
  EXPECT_EQ(code_with({"Hintsoft\\pubwin"}), 0);
  setenv("ZENMO_SETUP_CAFE_DOMAIN", "cafe.example", 1);
  EXPECT_EQ(code_with({"cafe.example"}), 37);
  const test::StandIn manager("网吧游戏管理专家2006");
  EXPECT_EQ(code_with({"MpSoft\\scon"}), 21);
  EXPECT_EQ(code_with({"Grabsun\\Netsense"}), 16);
}

}  // namespace
}  // namespace setupaid
