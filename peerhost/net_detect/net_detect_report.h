// What a diagnosis tells while it runs. All text is UTF-8.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace zenmo_network {

enum class NetDetectCheckType {
  kWww = 0,
  kServices = 1,
  kP2p = 2,
  kCloud = 3,
  kBasicInfo = 4,
  // One of these two ends every run.
  kStopped = 6,
  kFinished = 7,
};

enum class NetDetectCheckState { kFailed = 2, kSucceeded = 3 };

// A line for a log window: a heading, or a detail.
using NetDetectTextCallback = std::function<void(bool is_detail, const std::string& text)>;
// The end of a check, with its table or text.
using NetDetectStateCallback =
    std::function<void(NetDetectCheckType, NetDetectCheckState, const std::string& result)>;

struct ResultRow {
  std::string test;
  bool succeeded;
};

inline const char* ResultText(bool succeeded) { return succeeded ? "成功" : "失败"; }

// {"testid","testname","contents":[{"test","result"}]}
std::string WriteResultTable(NetDetectCheckType check, const std::string& name,
                             const std::vector<ResultRow>& rows);

}  // namespace zenmo_network
