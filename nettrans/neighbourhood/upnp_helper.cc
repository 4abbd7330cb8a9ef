#include "nettrans/neighbourhood/upnp_helper.h"

#include <fcntl.h>

#include "common/little_endian.h"
#include "platform/base/files.h"
#include "platform/base/path_service.h"
#include "platform/win32/child_process.h"
#include "platform/win32/processes.h"

namespace zenmo_network::detail {
namespace {

constexpr base::TimeDelta kLookForStop = base::TimeDelta::FromMilliseconds(20);

// The four bytes that the helper answers in. They read as 0 when the file can't be made.
class PortsFile {
 public:
  PortsFile() {
    base::FilePath folder;
    if (!base::PathService::Get(base::DIR_RUNTIME, &folder)) return;
    path_ = folder.Append(L"DODOzA_UDP_TCP_PORT");
    base::DeleteFile(path_);  // an earlier helper may still have it open
    const base::ScopedFD file(
        open(path_.AsUTF8().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    const uint32_t none = 0;
    if (file.is_valid()) base::WriteFully(file.get(), &none, sizeof(none));
  }
  ~PortsFile() {
    if (!path_.empty()) base::DeleteFile(path_);
  }

  uint32_t Read() const {
    std::string bytes;
    if (!base::ReadFileToString(path_, &bytes, 4) || bytes.size() != 4) return 0;
    return zenmo::ReadLittleEndian<uint32_t>(reinterpret_cast<const uint8_t*>(bytes.data()));
  }

 private:
  base::FilePath path_;
};

}  // namespace

void UpnpHelper::Start(uint16_t tcp_port) {
  if (thread_.IsRunning()) return;
  stopping_ = false;
  if (!thread_.Start()) return;
  thread_.task_runner()->PostTask(FROM_HERE, [this, tcp_port] { RunUPnPHelper(tcp_port); });
}

void UpnpHelper::FollowAddress(uint16_t tcp_port) {
  if (!thread_.IsRunning() || told_ip_ == own_->local_address().ip) return;
  thread_.task_runner()->PostTask(FROM_HERE, [this, tcp_port] { RunUPnPHelper(tcp_port); });
}

void UpnpHelper::Stop() {
  stopping_ = true;
  thread_.Stop();
}

UpnpHelper::Result UpnpHelper::result() const {
  std::lock_guard hold(mutex_);
  return result_;
}

void UpnpHelper::RunUPnPHelper(uint16_t tcp_port) {
  const zenmo::SocketAddress local = own_->local_address();
  told_ip_ = local.ip;
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_EXE, &folder)) return;
  const base::FilePath program = folder.Append(L"DODOzA");
  if (!base::PathExists(program)) return;
  KillProcesses(program);

  const PortsFile ports;
  const auto helper =
      ChildProcess::Start({program.AsUTF8(), "1", std::to_string(static_cast<int32_t>(local.ip)),
                           std::to_string(local.port), std::to_string(tcp_port)});
  const std::optional<int> exit_code = helper ? WaitForExitCode(helper.get()) : std::nullopt;
  if (exit_code == 0) {
    OnMapped(ports.Read());
  } else if (exit_code > 0) {  // below 0 it couldn't be read
    OnNotMapped();
  }
}

std::optional<int> UpnpHelper::WaitForExitCode(ChildProcess* helper) const {
  const base::TimeTicks started = base::TimeTicks::Now();
  while (!helper->Wait(kLookForStop)) {
    if (stopping_ || IsLongerAgo(started, times_.upnp_helper)) break;
  }
  return helper->exit_code();
}

void UpnpHelper::OnMapped(uint32_t ports) {
  std::lock_guard hold(mutex_);
  result_ = {.mapped = true,
             .ever_mapped = true,
             .udp_port = static_cast<uint16_t>(ports >> 16),
             .tcp_port = static_cast<uint16_t>(ports)};
  if (result_.udp_port != 0) own_->SetPublicPort(result_.udp_port);
}

void UpnpHelper::OnNotMapped() {
  std::lock_guard hold(mutex_);
  result_.mapped = false;
  own_->SetPublicPort(own_->user_info().peerPort);
}

}  // namespace zenmo_network::detail
