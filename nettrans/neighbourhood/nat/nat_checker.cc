#include "nettrans/neighbourhood/nat/nat_checker.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <utility>

#include "nettrans/neighbourhood/packet_fields.h"
#include "platform/base/files.h"
#include "platform/base/path_service.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

constexpr uint16_t kCheckCommand = 304;
constexpr uint16_t kMachineIdSize = 16;
constexpr uint32_t kApplicationId = 1001;

// Where a reply's numbers stand.
constexpr size_t kResult = 2;
constexpr size_t kSeenPort = 8;

enum CheckResult { kAnswerToStep1 = 1, kAnswerFromElsewhere = 2 };

uint16_t WordOrZero(std::span<const uint8_t> reply, size_t offset) {
  return reply.size() < offset + 2 ? 0 : zenmo::ReadLittleEndian<uint16_t>(&reply[offset]);
}

void LogPeer(zenmo::SocketAddress peer) {
  NatChecker::Log(base::StringPrintf("<SetPeerIPPort>peer_ip=%s,peer_port=%d",
                                     zenmo::SockAddrToString(peer.ip).c_str(), peer.port));
}

}  // namespace

void NatChecker::StartNatCheck(zenmo::SocketAddress server, INatCheckObserver* observer) {
  std::optional<Check> other = Check{observer, server};  // the old one goes without the lock
  std::lock_guard hold(mutex_);
  check_.swap(other);
  check_->peer = own_.peer_address();
  LogPeer(check_->peer);
  Log(base::StringPrintf("<SetCheckServerIPPort>server_ip=%s,server_port=%d",
                         zenmo::SockAddrToString(server.ip).c_str(), server.port));
  SendCheck(1);
}

void NatChecker::SetPeerIPPort(zenmo::SocketAddress peer) {
  std::lock_guard hold(mutex_);
  if (!check_) return;
  check_->peer = peer;
  LogPeer(peer);
}

void NatChecker::SendCheck(uint16_t step) {
  check_->step = step;
  check_->step_sent = base::TimeTicks::Now();
  std::array<char, kMachineIdSize> machine_id{};
  own_.machine_id().copy(machine_id.data(), machine_id.size());
  const auto tick =
      static_cast<uint32_t>((base::TimeTicks::Now() - base::TimeTicks()).InMilliseconds());
  core_.poster->Post(kCheckCommand, check_->server,
                     PackFields(kCheckCommand, step, kMachineIdSize, machine_id, kApplicationId,
                                own_.client_version(), tick),
                     true);
}

void NatChecker::ParseCheckNat304Reply(std::span<const uint8_t> reply) {
  std::lock_guard hold(mutex_);
  if (!check_) return;
  const uint16_t result = WordOrZero(reply, kResult);
  if (result == kAnswerFromElsewhere) {
    check_->nat_type = NT_RC;
    Log("<ParseCheckNat304Reply>nat_type=NT_RC");
  } else if (result != kAnswerToStep1 || check_->peer.port == 0) {
    return;  // no result, or no other server has told a port to compare with
  } else if (WordOrZero(reply, kSeenPort) != check_->peer.port) {
    check_->nat_type = NT_SYMM;
    Log("<ParseCheckNat304Reply>nat_type=NT_SYMM");
  } else if (check_->step == 1) {
    // Only once: a server may answer both steps alike.
    check_->nat_type = NT_RP;
    Log("<ParseCheckNat304Reply>nat_type=NT_RP");
    SendCheck(2);
  }
}

void NatChecker::Poll() {
  std::unique_lock hold(mutex_);
  if (!check_ || !check_->observer) return;
  if (check_->nat_type != NT_RC && check_->nat_type != NT_SYMM) {
    if (!IsLongerAgo(check_->step_sent, times_.nat_answer)) return;
    Log("<IsTimeoutLastStep>timeout");
  }
  const Check ended = *std::exchange(check_, std::nullopt);
  hold.unlock();
  ended.observer->OnNatType(ended.nat_type);
}

void NatChecker::Log(const std::string& text) {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_APP_DATA, &folder)) return;
  const std::string path = folder.Append(L"Vadir8/nettrans_nat_check.log").AsUTF8();
  const base::ScopedFD file(open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC));
  if (!file.is_valid()) return;

  base::Time::Exploded now;
  base::Time::Now().LocalExplode(&now);
  const std::string line = base::StringPrintf("[%d]%d/%d/%d %d:%d:%d:%d %s,\n", getpid(), now.year,
                                              now.month, now.day_of_month, now.hour, now.minute,
                                              now.second, now.millisecond, text.c_str());
  base::WriteFully(file.get(), line.data(), line.size());
}

}  // namespace zenmo_network::detail
