#include "peerhost/include/share_data.h"

#include <unistd.h>

#include "common/little_endian.h"
#include "platform/base/files.h"
#include "platform/base/path_service.h"

namespace transfer {
namespace {

constexpr size_t kSize = 4096;

base::FilePath SharedFile() {
  base::FilePath folder;
  return base::PathService::Get(base::DIR_RUNTIME, &folder) ? folder.Append(L"PeerHostShareData")
                                                            : base::FilePath();
}

}  // namespace

bool ShareData::Publish() {
  std::string bytes(kSize, '\0');
  zenmo::WriteLittleEndian<int32_t>(reinterpret_cast<uint8_t*>(bytes.data()), getpid());
  return base::ReplaceFile(SharedFile(), bytes);
}

ShareData::~ShareData() { base::DeleteFile(SharedFile()); }

int ShareData::GetServicePid() {
  std::string bytes;
  if (!base::ReadFileToString(SharedFile(), &bytes, kSize) || bytes.size() != kSize) return 0;
  return zenmo::ReadLittleEndian<int32_t>(reinterpret_cast<const uint8_t*>(bytes.data()));
}

}  // namespace transfer
