#include "nettrans/diagnostics/command_log.h"

#include <algorithm>
#include <sstream>

#include "common/little_endian.h"
#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

constexpr base::TimeDelta kFilterLife = base::TimeDelta::FromSeconds(5);
constexpr int64_t kLargestList = 1 << 20;

// The number that each line begins with, or 0.
std::vector<int32_t> ReadList(const base::FilePath& path) {
  std::string text;
  base::ReadFileToString(path, &text, kLargestList);
  std::vector<int32_t> ids;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    ids.push_back(static_cast<int32_t>(std::strtol(line.c_str(), nullptr, 10)));
  }
  return ids;
}

}  // namespace

void CommandLog::Open(const base::FilePath& folder) {
  std::lock_guard hold(mutex_);
  list_path_ = folder.Append(L"CommandIDPackgeList.txt");
  log_.Open(folder.Append(L"CommandIDPackgeLog.txt"), folder.Append(L"CommandIDPackgeLog.bin"));
}

void CommandLog::LoadCommandLogFilter() {
  if (!log_.is_open()) return;
  std::lock_guard hold(mutex_);
  filter_ = ReadList(list_path_);
  filter_age_.Start(kFilterLife);
}

void CommandLog::Poll() {
  if (!log_.is_open()) return;
  std::unique_lock hold(mutex_);
  if (filter_age_.IsStarted() && !filter_age_.IsExpired()) return;
  hold.unlock();
  LoadCommandLogFilter();
}

void CommandLog::LogCommand(const CommandPackage& package) {
  WriteSend("CommunicateWithServer", package.commandID, package.destServer.ip, package.data);
}

void CommandLog::LogMessage(const char* tag, const RecvPackage& message) {
  if (!IsListed(message.command())) return;
  log_.WriteLine(tag, std::to_string(message.command()) + ',' +
                          base::HexEncode(message.data(), message.length()));
}

void CommandLog::LogPost(uint32_t ip, std::span<const uint8_t> data) {
  if (data.size() < 2) return;
  WriteSend("Post", zenmo::ReadLittleEndian<uint16_t>(data.data()), ip, data);
}

bool CommandLog::IsListed(int32_t command_id) const {
  if (!log_.is_open()) return false;
  std::lock_guard hold(mutex_);
  return std::ranges::find(filter_, command_id) != filter_.end();
}

void CommandLog::WriteSend(const char* tag, int32_t command_id, uint32_t ip,
                           std::span<const uint8_t> data) {
  if (!IsListed(command_id)) return;
  log_.WriteLine(tag, std::to_string(command_id) + ',' + zenmo::SockAddrToString(ip) + ',' +
                          base::HexEncode(data.data(), data.size()));
}

}  // namespace zenmo_network::detail
