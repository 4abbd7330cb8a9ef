#include "nettrans/diagnostics/call_counter.h"

#include <algorithm>
#include <utility>

#include "nettrans/common/log_file.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

int32_t Saturate(int64_t number) {
  return static_cast<int32_t>(std::min<int64_t>(number, INT32_MAX));
}

void Add(int32_t* sum, int64_t amount) { *sum = Saturate(*sum + amount); }

void WriteQualityLine(const base::FilePath& path, const CallStatistics& sums) {
  if (!base::PathExists(path)) return;
  const int32_t calls = std::max(sums.callCount, 1);
  LogFile(path).WriteLine(
      "quality",
      base::StringPrintf("|count:%d|success:%d|permillage:%d|time:%d|tryNumber:%d|type:%d"
                         "|loadResult:%d",
                         sums.callCount, sums.callSuccess, sums.permillage, sums.callTime / calls,
                         sums.tryNumber / calls, sums.connType, sums.loadResult));
}

}  // namespace

void CallCounter::CountCall() {
  std::lock_guard hold(mutex_);
  Add(&sums_.callCount, 1);
}

int32_t CallCounter::AddResult(const CommandPackage& package) {
  const bool answered = package.errorCode == zenmo::NetworkError::kOk ||
                        package.errorCode == zenmo::NetworkError::kReplyTooLong;
  std::lock_guard hold(mutex_);
  Add(&sums_.callSuccess, answered ? 1 : 0);
  Add(&sums_.callTime, (base::TimeTicks::Now() - package.startTime).InMilliseconds());
  Add(&sums_.tryNumber, package.tryNumber);
  return sums_.callTime;
}

CallStatistics CallCounter::Take(int32_t connect_type, const base::FilePath& folder) {
  std::unique_lock hold(mutex_);
  CallStatistics sums = std::exchange(sums_, {});
  hold.unlock();
  sums.connType = connect_type;
  if (sums.callCount > 0)
    sums.permillage = Saturate(sums.callSuccess * int64_t{1000} / sums.callCount);
  WriteQualityLine(folder.Append(L"qualityLog.txt"), sums);
  return sums;
}

}  // namespace zenmo_network::detail
