#include "peerhost/bandwidth_test/bandwidth_schedule.h"

#include <optional>
#include <string>

#include "common/data_folder.h"
#include "peerhost/bandwidth_test/download_bandwidth.h"
#include "peerhost/isp/test_servers.h"
#include "platform/base/files.h"
#include "platform/base/logging.h"
#include "platform/base/numbers.h"
#include "platform/win32/private_profile.h"

namespace zenmo_network {
namespace {

constexpr wchar_t kSection[] = L"bandwidth";
constexpr int64_t kDefaultTimeLimit = base::TimeDelta::FromDays(7).InSeconds();

base::FilePath File() { return GetDataFolder(L"network_log/network_bandwidth_test.ini"); }

std::optional<int64_t> ReadNumber(std::wstring_view key) {
  int64_t number;
  if (!base::StringToInt64(GetPrivateProfileString(kSection, key, L"", File()), &number)) {
    return std::nullopt;
  }
  return number;
}

}  // namespace

bool IsBandwidthRunDue(base::Time now) {
  if (!IsAnyTestServerSet() && GetContentHost().empty()) return false;
  if (GetPrivateProfileInt(kSection, L"config", 1, File()) == 0) return false;
  const int64_t completed = ReadNumber(L"completed").value_or(-1);
  if (completed < 0 || completed > now.ToTimeT()) return true;
  return now.ToTimeT() - completed >= ReadNumber(L"time_limit").value_or(kDefaultTimeLimit);
}

void RecordBandwidthRun(base::Time now) {
  const base::FilePath file = File();
  if (file.empty() || !base::CreateDirectory(file.DirName()) ||
      !WritePrivateProfileString(kSection, L"completed", std::to_wstring(now.ToTimeT()), file)) {
    LOG(WARNING) << "the bandwidth run can't be recorded in " << file.AsUTF8();
  }
}

}  // namespace zenmo_network
