// Notes every send and reply of server commands, and the messages of peers, until they are
// written as net_connectivity.dat: a header, and a zlib stream of the records.
#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "nettrans/ack/servers.h"
#include "nettrans/commands/command_package.h"

namespace zenmo_network::detail {

// As they stand in the file, little-endian; addresses are in network byte order.
struct ConnectivityFileHeader {
  char magic[4] = {'z', 'm', 'c', 'c'};
  uint32_t client_version = 0;
  uint64_t check_time = 0;  // when recording was last switched on, in seconds since 1970
  uint32_t user_id = 0;
  uint32_t public_ip = 0;
  uint16_t public_port = 0;
  uint16_t record_size = 32;
  uint32_t record_count = 0;
};
static_assert(sizeof(ConnectivityFileHeader) == 32);

struct ConnectivityRecord {
  uint64_t serial = 0;
  int32_t wire_command = 0;  // the word that the payload begins with
  int32_t command_tag = 0;
  bool received = false;
  bool one_way = false;  // a send that waits for no reply, or a message that is none
  bool by_http = false;
  uint8_t status_category = 0;
  uint16_t http_status = 0;
  uint16_t port = 0;
  uint32_t ip = 0;
  uint32_t server_time = 0;
};
static_assert(sizeof(ConnectivityRecord) == 32);

// From any thread. It records from its construction on, and keeps the first kMostRecords.
class ConnectivityRecorder {
 public:
  static constexpr size_t kMostRecords = 65536;

  // The server time comes from `servers`.
  explicit ConnectivityRecorder(const Servers* servers) : servers_(servers) {}

  void SetCheckConnectivity(bool check);

  void AddSendRecord(const CommandPackage& package);
  void AddReplyRecord(const RecvPackage& message, const CommandPackage& package);
  // For a message that answers no pending command.
  void AddIncomingRecord(const RecvPackage& message);

  // Switches recording off and drops the records. There is a file only when recording was
  // on and has brought some. The header tells who the client is; the rest is filled in here.
  void WriteConnectivityFile(const base::FilePath& folder, ConnectivityFileHeader header);

 private:
  void Add(ConnectivityRecord record);

  const Servers* const servers_;
  std::atomic<bool> recording_{true};

  std::mutex mutex_;
  uint64_t check_time_ = 0;
  std::vector<ConnectivityRecord> records_;
};

}  // namespace zenmo_network::detail
