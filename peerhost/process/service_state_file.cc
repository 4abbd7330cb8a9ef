#include "peerhost/process/service_state_file.h"

#include <unistd.h>

#include "common/data_folder.h"
#include "common/little_endian.h"

namespace {

// Where the record has them.
constexpr size_t kProcessId = 8;
constexpr size_t kState = 12;
constexpr size_t kMilliseconds = 16;  // since the process opened the file
constexpr size_t kTime = 152;

}  // namespace

ServiceStateFile* ServiceStateFile::Instance() {
  static ServiceStateFile instance;
  return &instance;
}

ServiceStateFile::ServiceStateFile() {
  if (!file_.Open(GetDataFolder(L"zmservice_crash.dat"))) return;
  zenmo::WriteLittleEndian<int32_t>(file_.record() + kProcessId, getpid());
}

void ServiceStateFile::SetState(State state) {
  std::lock_guard hold(mutex_);
  uint8_t* const record = file_.record();
  if (!record) return;
  const int64_t milliseconds = (base::TimeTicks::Now() - created_).InMilliseconds();
  zenmo::WriteLittleEndian<int32_t>(record + kState, state);
  zenmo::WriteLittleEndian(record + kMilliseconds, static_cast<uint32_t>(milliseconds));
  zenmo::WriteLittleEndian(record + kTime, base::Time::Now().ToInternalValue());
}
