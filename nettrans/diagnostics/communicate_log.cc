#include "nettrans/diagnostics/communicate_log.h"

#include <cinttypes>

#include "nettrans/common/http_url.h"
#include "platform/base/encodings.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

std::string ToText(zenmo::SocketAddress address) {
  return zenmo::SockAddrToString(address.ip) + ':' + std::to_string(address.port);
}

// Packages have no "sid" and no proxy of their own; the columns stay for the log's readers.
std::string Describe(const CommandPackage& package) {
  const std::string asked_for = package.urlRequest ? package.urlRequest->content.url : "";
  const std::string url = base::WideToUTF8(base::SysNativeMBToWide(WithoutLogin(asked_for)));
  return base::StringPrintf(
      "|serial:%" PRId64
      "|filterID:%d|commandID:%d|url:%s|destIsServer:%d|destServer:%s|sid:0|proxy:0.0.0.0:0"
      "|errorCode:%d|responseCode:%d|tryNumber:%d",
      static_cast<int64_t>(package.serial), package.filterID, package.commandID, url.c_str(),
      !package.urlRequest, ToText(package.destServer).c_str(), static_cast<int>(package.errorCode),
      package.responseCode, package.tryNumber);
}

}  // namespace

void CommunicateLog::Open(const base::FilePath& folder) {
  const base::FilePath path = folder.Append(L"communicateLog.txt");
  log_.Open(path, path);
}

void CommunicateLog::LogEvent(const char* event) {
  if (!log_.is_open()) return;
  log_.WriteLine(event, "|time:" + std::to_string(log_.age().InMilliseconds()));
}

void CommunicateLog::LogSendPackage(const CommandPackage& package) {
  if (!log_.is_open()) return;
  log_.WriteLine("sendPackage",
                 Describe(package) + base::StringPrintf("|sendType:0x%x", package.sendType));
}

void CommunicateLog::LogCommand(int32_t call_time, const CommandPackage& package) {
  if (!log_.is_open()) return;
  log_.WriteLine("command", Describe(package) + "|callTime:" + std::to_string(call_time));
}

void CommunicateLog::LogRecvPackage(const RecvPackage& message) {
  if (!log_.is_open()) return;
  log_.WriteLine(
      "recvPackage",
      base::StringPrintf("|serial:%" PRId64
                         "|socket:%s|protocolVer:%d|httpVerb:%d|httpVersion:%d|httpResponseCode:%d"
                         "|sessionID:%" PRId64 "|proxy:%s|userProxy:%d|validPackage:%d",
                         static_cast<int64_t>(message.serial), ToText(message.socket).c_str(),
                         message.protocolVer, message.httpVerb, message.httpVersion,
                         message.httpResponseCode, static_cast<int64_t>(message.sessionID),
                         ToText(message.proxy).c_str(), message.userProxy, message.validPackage));
}

}  // namespace zenmo_network::detail
