#include "nettrans/diagnostics/diagnostics.h"

namespace zenmo_network::detail {

void Diagnostics::OpenLogs(const base::FilePath& work_folder) {
  {
    std::lock_guard hold(folder_mutex_);
    work_folder_ = work_folder;
  }
  const base::FilePath logs = folder();
  base::CreateDirectory(logs);
  communicate_log_.Open(logs);
  command_log_.Open(logs);
}

void Diagnostics::CountCommand(const CommandPackage& package) {
  calls_.CountCall();
  command_log_.LogCommand(package);
}

void Diagnostics::RecordSend(const CommandPackage& package) {
  connectivity_.AddSendRecord(package);
  communicate_log_.LogSendPackage(package);
}

void Diagnostics::RecordCommandResult(const CommandPackage& package) {
  if (!package.urlRequest) communicate_log_.LogCommand(calls_.AddResult(package), package);
}

CallStatistics Diagnostics::GetCallStatistics(int32_t connect_type) {
  return calls_.Take(connect_type, folder());
}

void Diagnostics::WriteConnectivityFile(const ConnectivityFileHeader& client) {
  connectivity_.WriteConnectivityFile(folder(), client);
}

base::FilePath Diagnostics::folder() const {
  std::lock_guard hold(folder_mutex_);
  return work_folder_.Append(L"network_log");
}

}  // namespace zenmo_network::detail
