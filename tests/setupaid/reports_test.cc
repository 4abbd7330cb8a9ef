#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "platform/base/encodings.h"
#include "platform/base/md5.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "platform/win32/hardware/processor_id.h"
#include "platform/win32/registry.h"
#include "setupaid/machine/identifiers.h"
#include "setupaid/testing/installer.h"
#include "setupaid/testing/surroundings.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"

namespace test {
namespace {

using base::MD5String;
using base::WideToUTF8;
using testing::EndsWith;
using testing::HasSubstr;

// An installer that has set its fields, and the server of its reports. For a test in a
// process namespace, which has its settings and registry for itself.
class Reporter {
 public:
  explicit Reporter(const std::string& channel = "0012") {
    const std::string host = "127.0.0.1:" + std::to_string(server.port());
    std::string settings =
        "SETUP_DES_KEY=3132333435363738\nSETUP_DES_VECTOR=3837363534333231\n"
        "SETUP_REPORT_SALT=reportsalt\nSETUP_LIFECYCLE_SALT=lifecycle-salt\n";
    for (const std::string name : {"STATISTICS", "REPORT", "LOG", "LINK", "LIFECYCLE"}) {
      settings += "SETUP_" + name + "_HOST=" + host + "\n";
    }
    Put(std::string(std::getenv("XDG_CONFIG_HOME")) + "/zenmo/settings.ini", settings);
    installer.Call("k26", {OwnPath(""), channel, "8.2.5"});
    installer.Call("k27", {"{AB}"});
    installer.Call("k28", {"1"});
  }

  // The target of the request that an export makes.
  std::string Send(const char* name, const Texts& arguments = {}) {
    EXPECT_EQ(installer.Call(name, arguments), Texts{"1"});
    return server.WaitForRequests(++sent_).back().target;
  }

  ScriptedServer server{HttpAnswer(200, "")};
  Installer installer;

 private:
  size_t sent_ = 0;
};

void PutInstallIni(const std::string& text) { Put(OwnPath("zenmo_kelo/install.ini"), text); }

std::string DecryptWithOpenssl(const std::string& digits) {
  std::vector<uint8_t> cipher;
  EXPECT_TRUE(base::HexStringToBytes(digits, &cipher));
  EXPECT_EQ(RunProgram({"openssl", "enc", "-d", "-des-cbc", "-provider", "legacy", "-provider",
                        "default", "-K", "3132333435363738", "-iv", "3837363534333231", "-in",
                        Put(OwnPath("cipher"), {cipher.begin(), cipher.end()}), "-out",
                        OwnPath("plain")}),
            0);
  return ReadFile(OwnPath("plain"));
}

// What stands between `before` and the next "&".
std::string Field(const std::string& query, const std::string& before) {
  const size_t start = query.find(before) + before.size();
  return query.substr(start, query.find('&', start) - start);
}

TEST(SetupReports, StatisticsLinkAndLogRequests) {
  if (RanInProcessNamespace()) return;
  Reporter reporter("中 b");
  EXPECT_EQ(reporter.Send("k29", {"3", "1"}), "/?actiontype=1&version=8.2.5&type=3&state=1");
  EXPECT_EQ(reporter.Send("k32", {"0x10"}), "/front/link.php?id=16&dl=1");
  EXPECT_THAT(reporter.Send("k31", {"4", "5"}),
              testing::MatchesRegex("/get/\\?t=1&id=4&sub=5&v=1&md5=&ex=guid%3D%257BAB%257D"
                                    "%26ver%3D8.2.5%26mac%3D([0-9A-F-]|%252C)*"
                                    "%26channel%3D%25E4%25B8%25AD%2Bb"));
  reporter.installer.Call("k26", {"", "", "10.20.30.40"});
  EXPECT_THAT(reporter.Send("k29", {"3", "1"}), HasSubstr("&version=10.20.3&"));
}

TEST(SetupReports, OpensslReadsTheInstallReport) {
  if (RanInProcessNamespace()) return;
  PutInstallIni("[Install]\nInstallTime=2024/01/02 03:04:05\n");
  for (const std::string channel : {"0012", "中文渠道七个字"}) {
    const std::string target = Reporter(channel).Send("k30", {"2"});
    ASSERT_THAT(target, testing::MatchesRegex("/Instal2010.aspx\\?content=[0-9A-F]+"));
    const std::string query = DecryptWithOpenssl(Field(target, "content="));
    const std::string mac = Field(query, "&mac=");
    const std::string cpu = GetProcessorId().value();
    const std::string hd = WideToUTF8(setupaid::GetDiskSerial());
    const std::string now = Field(query, "&NewInstallTime=");
    EXPECT_EQ(mac, Installer().Call("k01").at(1));
    EXPECT_THAT(now, testing::MatchesRegex("[0-9]{4}(-[0-9]{2}){2} [0-9]{2}(:[0-9]{2}){2}"));
    const std::string md5 = MD5String("8.2.52" + channel + "1000" + mac + "{AB}" + cpu + hd +
                                      "2024-01-02 03:04:05" + now + "reportsalt");
    EXPECT_EQ(query, "version=8.2.5&type=2&ParentID=" + channel +
                         "&installType=1&isNetBar=0&LiveTime=0&isFirstRun=0&mac=" + mac +
                         "&guid={AB}&cpu=" + cpu + "&hd=" + hd +
                         "&InstallTime=2024-01-02 03:04:05&NewInstallTime=" + now + "&md5=" + md5);
  }
}

TEST(SetupReports, TheLifecycleReportKnowsOnlyWhatOthersHaveCollected) {
  if (RanInProcessNamespace()) return;
  PutInstallIni("[Install]\nNewInstallTime=2024/01/02 03:04:05\n");
  Put(GetRegistryFile().AsUTF8(), "[HKEY_LOCAL_MACHINE\\Software\\Hintsoft\\pubwin]\n");
  const auto target = [](const std::string& machine, const std::string& net_bar) {
    const std::string mid = MD5String(machine + WideToUTF8(setupaid::GetPhysicalMac()));
    return "/lifecycle/?cmd=1&action=1&mid=" + mid +
           "&guid=AB&chl=0012&ver=8.2.5&installtype=1&isnetbar=" + net_bar +
           "&installtime=2024-01-02%2003:04:05&md5=" +
           MD5String("lifecycle-salt" + mid + "AB00128.2.51" + net_bar);
  };
  Reporter reporter;
  EXPECT_EQ(reporter.Send("k33"), target("", "0"));
  reporter.Send("k32", {"1"});
  EXPECT_EQ(reporter.Send("k33"),
            target(GetProcessorId().value() + WideToUTF8(setupaid::GetDiskSerial()), "1"));
}

TEST(SetupReports, ACafeShowsFromTheSecondRequestOn) {
  if (RanInProcessNamespace()) return;
  const auto expect_second_state = [](const std::string& state) {
    Reporter reporter;
    EXPECT_THAT(reporter.Send("k34", {"6"}), EndsWith("&type=6&state=1"));
    EXPECT_THAT(reporter.Send("k34", {"6"}), EndsWith("&type=6&state=" + state));
  };
  expect_second_state("1");
  Put(GetRegistryFile().AsUTF8(), "[HKEY_LOCAL_MACHINE\\Software\\MpSoft\\smenu]\n");
  expect_second_state("2");
  base::DeleteFile(GetRegistryFile());
  const StandIn manager("Txwu");
  expect_second_state("2");
}

TEST(SetupReports, TheViewerGetsTheUrlWhenItIsEnabled) {
  if (RanInProcessNamespace()) return;
  const StandIn viewer("viewer", {"viewer", OwnPath("shown")});
  Reporter reporter;
  reporter.Send("k29", {"3", "1"});
  EXPECT_FALSE(std::filesystem::exists(OwnPath("shown")));

  PutInstallIni("[Debug]\nEnable=1\n");
  const std::string url = reporter.server.Url(reporter.Send("k29", {"3", "1"}));
  std::string block = {static_cast<char>(url.size()), 0, 0, 0};
  for (const char c : url) block += {c, 0};
  block.resize(8004);
  EXPECT_EQ(ReadFile(OwnPath("shown")), "3:" + block);
}

TEST(SetupReports, AMissingSettingIsNamedAndNothingSent) {
  if (RanInProcessNamespace()) return;
  const std::pair<std::string, const char*> cases[] = {
      {"SETUP_STATISTICS_HOST", "k29"}, {"SETUP_STATISTICS_HOST", "k34"},
      {"SETUP_REPORT_HOST", "k30"},     {"SETUP_REPORT_SALT", "k30"},
      {"SETUP_DES_KEY", "k30"},         {"SETUP_DES_VECTOR", "k30"},
      {"SETUP_LOG_HOST", "k31"},        {"SETUP_LINK_HOST", "k32"},
      {"SETUP_LIFECYCLE_HOST", "k33"},  {"SETUP_LIFECYCLE_SALT", "k33"},
  };
  Reporter reporter;
  for (const auto& [setting, name] : cases) {
    setenv(("ZENMO_" + setting).c_str(), "", 1);
    testing::internal::CaptureStderr();
    EXPECT_EQ(reporter.installer.Call(name), Texts{"0"}) << setting;
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(setting));
    unsetenv(("ZENMO_" + setting).c_str());
  }
  reporter.installer.Unload();
  EXPECT_EQ(reporter.server.connections(), 0);
}

}  // namespace
}  // namespace test
