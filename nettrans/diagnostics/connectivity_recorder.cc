#include "nettrans/diagnostics/connectivity_recorder.h"

#include <zlib.h>

#include <algorithm>
#include <optional>
#include <span>

#include "common/little_endian.h"
#include "nettrans/own_http/codec/body_frame.h"
#include "platform/base/files.h"

namespace zenmo_network::detail {
namespace {

constexpr int32_t kUnrecordedWords[] = {6, 42, 50, 51, 52, 253};

uint8_t CategoryOf(int32_t http_status) {
  return http_status >= 200 && http_status <= 299 ? 0 : http_status >= 401 ? 1 : 4;
}

ConnectivityRecord RecordOf(const CommandPackage& package) {
  const auto tag = static_cast<int16_t>(package.commandTag);
  return {.serial = package.serial,
          .wire_command =
              package.data.size() > 2 ? zenmo::ReadLittleEndian<int16_t>(package.data.data()) : tag,
          .command_tag = tag};
}

ConnectivityRecord WithArrival(ConnectivityRecord record, const RecvPackage& message) {
  record.received = true;
  record.by_http = message.httpVerb != 0;
  if (record.by_http) {
    record.http_status = static_cast<uint16_t>(message.httpResponseCode);
    record.status_category = CategoryOf(message.httpResponseCode);
  }
  record.port = message.socket.port;
  record.ip = message.socket.ip;
  return record;
}

// Nothing unless the stream fits twice the input's size, as that of no records doesn't.
std::optional<std::string> Compress(std::span<const ConnectivityRecord> records) {
  std::string stream(2 * records.size_bytes(), '\0');
  uLongf length = stream.size();
  if (compress2(reinterpret_cast<Bytef*>(stream.data()), &length,
                reinterpret_cast<const Bytef*>(records.data()), records.size_bytes(),
                Z_BEST_SPEED) != Z_OK) {
    return std::nullopt;
  }
  stream.resize(length);
  return stream;
}

}  // namespace

void ConnectivityRecorder::SetCheckConnectivity(bool check) {
  std::lock_guard hold(mutex_);
  recording_ = check;
  if (check) check_time_ = base::Time::Now().ToTimeT();
}

void ConnectivityRecorder::AddSendRecord(const CommandPackage& package) {
  if (package.urlRequest) return;
  ConnectivityRecord record = RecordOf(package);
  record.one_way = package.audience == CommandPackage::kNobody;
  record.by_http = IsHttp(package.sendType);
  record.port = package.destServer.port;
  record.ip = package.destServer.ip;
  Add(record);
}

void ConnectivityRecorder::AddReplyRecord(const RecvPackage& message,
                                          const CommandPackage& package) {
  if (!package.urlRequest) Add(WithArrival(RecordOf(package), message));
}

void ConnectivityRecorder::AddIncomingRecord(const RecvPackage& message) {
  if (message.protocolVer == kCheckedBody || message.protocolVer == kPlainBody ||
      std::ranges::count(kUnrecordedWords, message.command()) != 0) {
    return;
  }
  Add(WithArrival({.wire_command = static_cast<int16_t>(message.command()), .one_way = true},
                  message));
}

void ConnectivityRecorder::Add(ConnectivityRecord record) {
  if (!recording_) return;  // without the lock, which is held while the file is written
  std::lock_guard hold(mutex_);
  if (!recording_ || records_.size() == kMostRecords) return;
  record.server_time = servers_->GetServerTime();
  records_.push_back(record);
}

void ConnectivityRecorder::WriteConnectivityFile(const base::FilePath& folder,
                                                 ConnectivityFileHeader header) {
  std::lock_guard hold(mutex_);
  if (recording_.exchange(false)) {
    header.check_time = check_time_;
    header.record_count = static_cast<uint32_t>(records_.size());
    base::CreateDirectory(folder);
    const std::optional<std::string> stream = Compress(records_);
    if (!stream) return;
    base::ReplaceFile(
        folder.Append(L"net_connectivity.dat"),
        std::string(reinterpret_cast<const char*>(&header), sizeof(header)) + *stream);
  }
  records_ = std::vector<ConnectivityRecord>();
}

}  // namespace zenmo_network::detail
