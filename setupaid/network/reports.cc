#include "setupaid/network/reports.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <optional>
#include <thread>
#include <utility>

#include "common/des.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"
#include "platform/base/time.h"
#include "platform/win32/hardware/processor_id.h"
#include "platform/win32/private_profile.h"
#include "setupaid/frame/text_conversions.h"
#include "setupaid/machine/identifiers.h"
#include "setupaid/network/statistics_viewer.h"
#include "setupaid/network/transfers.h"

namespace setupaid {
namespace {

using std::to_wstring;

constexpr std::chrono::milliseconds kPauseAfterRequest(100);

void TellOfMissing(const char* setting) {
  std::fprintf(stderr, "setupaid: nothing is sent without a valid setting %s\n", setting);
}

std::optional<std::wstring> RequireText(const char* setting) {
  const std::string value = base::GetSetting(setting, "");
  if (!value.empty()) return base::UTF8ToWide(value);
  TellOfMissing(setting);
  return std::nullopt;
}

std::optional<zenmo::DesBlock> RequireDesBlock(const char* setting) {
  const std::optional<zenmo::DesBlock> block = zenmo::GetDesSetting(setting);
  if (!block) TellOfMissing(setting);
  return block;
}

std::wstring Digest(const std::wstring& text) { return base::ToLowerASCII(Md5Hex(text)); }

std::wstring DesCbcEncryptHex(const std::wstring& text, const zenmo::DesBlock& key,
                              const zenmo::DesBlock& vector) {
  const std::string cipher = zenmo::DesCbcEncrypt(key, vector, base::WideToUTF8(text));
  return base::UTF8ToWide(base::HexEncode(cipher.data(), cipher.size()));
}

}  // namespace

bool Reports::SendStatistics(int type, int state) {
  const auto host = RequireText("SETUP_STATISTICS_HOST");
  CollectReportIds();
  return host && SendReportUrl(*host, L"/?actiontype=1&version=" + context_.version + L"&type=" +
                                          to_wstring(type) + L"&state=" + to_wstring(state));
}

bool Reports::SendInstallReport(int type) {
  const auto host = RequireText("SETUP_REPORT_HOST");
  const auto salt = RequireText("SETUP_REPORT_SALT");
  const auto key = RequireDesBlock("SETUP_DES_KEY");
  const auto vector = RequireDesBlock("SETUP_DES_VECTOR");
  CollectReportIds();
  if (!host || !salt || !key || !vector) return false;
  const std::wstring content = DesCbcEncryptHex(InstallQuery(type, *salt), *key, *vector);
  return SendReportUrl(*host, L"/Instal2010.aspx?content=" + content);
}

bool Reports::SendLogReport(int id, int sub) {
  constexpr size_t kLongestFields = 1023;
  const auto host = RequireText("SETUP_LOG_HOST");
  CollectReportIds();
  if (!host) return false;
  const std::wstring fields =
      L"guid=" + UrlEncodeAnsi(context_.guid) + L"&ver=" + UrlEncodeAnsi(context_.version) +
      L"&mac=" + UrlEncodeAnsi(context_.mac_list) + L"&channel=" + UrlEncodeAnsi(context_.channel);
  return SendReportUrl(*host, base::StringPrintf(L"/get/?t=1&id=%d&sub=%d&v=1&md5=&ex=", id, sub) +
                                  UrlEncodeAnsi(fields.substr(0, kLongestFields)));
}

bool Reports::SendLinkReport(int id) {
  const auto host = RequireText("SETUP_LINK_HOST");
  CollectReportIds();
  return host && SendReportUrl(*host, base::StringPrintf(L"/front/link.php?id=%d&dl=1", id));
}

bool Reports::SendLifecycleReport() {
  const auto host = RequireText("SETUP_LIFECYCLE_HOST");
  const auto salt = RequireText("SETUP_LIFECYCLE_SALT");
  if (!host || !salt) return false;
  const ReportContext& c = context_;
  std::wstring guid = c.guid;
  std::erase_if(guid, [](wchar_t unit) { return unit == L'{' || unit == L'-' || unit == L'}'; });
  const std::wstring install_type = to_wstring(c.install_type);
  const std::wstring net_bar = to_wstring(c.is_net_bar());
  const std::wstring mid = Digest(c.processor_id + c.disk_serial + GetPhysicalMac());
  const std::wstring md5 =
      Digest(*salt + mid + guid + c.channel + c.version + install_type + net_bar);
  return SendReportUrl(*host, L"/lifecycle/?cmd=1&action=1&mid=" + mid + L"&guid=" + guid +
                                  L"&chl=" + c.channel + L"&ver=" + c.version + L"&installtype=" +
                                  install_type + L"&isnetbar=" + net_bar + L"&installtime=" +
                                  TimeText(L"NewInstallTime") + L"&md5=" + md5);
}

void Reports::CollectReportIds() {
  if (std::exchange(context_.collected, true)) return;
  context_.mac_list = GetAdapterMacList();
  context_.processor_id = base::UTF8ToWide(GetProcessorId().value_or(""));
  context_.disk_serial = GetDiskSerial();
  context_.internet_cafe_code = DetectInternetCafe();
}

base::FilePath Reports::InstallIni() const {
  return context_.base_folder.Append(L"zenmo_kelo/install.ini");
}

std::wstring Reports::TimeText(const wchar_t* key) const {
  constexpr size_t kLongestTime = 127;
  std::wstring text = GetPrivateProfileString(L"Install", key, L"", InstallIni());
  std::ranges::replace(text, L'/', L'-');
  if (!text.empty()) return text.substr(0, kLongestTime);
  base::Time::Exploded now;
  base::Time::Now().LocalExplode(&now);
  return base::StringPrintf(L"%04d-%02d-%02d %02d:%02d:%02d", now.year, now.month, now.day_of_month,
                            now.hour, now.minute, now.second);
}

std::wstring Reports::InstallQuery(int type, const std::wstring& salt) const {
  const std::pair<std::wstring, std::wstring> fields[] = {
      {L"version", context_.version},
      {L"type", to_wstring(type)},
      {L"ParentID", context_.channel},
      {L"installType", to_wstring(context_.install_type)},
      {L"isNetBar", to_wstring(context_.is_net_bar())},
      {L"LiveTime", L"0"},
      {L"isFirstRun", L"0"},
      {L"mac", context_.mac_list},
      {L"guid", context_.guid},
      {L"cpu", context_.processor_id},
      {L"hd", context_.disk_serial},
      {L"InstallTime", TimeText(L"InstallTime")},
      {L"NewInstallTime", TimeText(L"NewInstallTime")},
  };
  std::wstring query;
  std::wstring values;
  for (const auto& [name, value] : fields) {
    query += name + L'=' + value + L'&';
    values += value;
  }
  return query + L"md5=" + Digest(values + salt);
}

bool Reports::SendReportUrl(const std::wstring& host, const std::wstring& target) {
  const std::wstring url = L"http://" + host + target;
  const bool started = workers_->Start([url] { RequestUrl(url); });
  if (GetPrivateProfileInt(L"Debug", L"Enable", 0, InstallIni()) == 1) ShowInStatisticsViewer(url);
  std::this_thread::sleep_for(kPauseAfterRequest);
  return started;
}

}  // namespace setupaid
