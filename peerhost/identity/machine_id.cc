#include "peerhost/identity/machine_id.h"

#include "common/gbk.h"
#include "peerhost/identity/hardware_info.h"
#include "platform/base/md5.h"

std::string MachineId() {
  static const std::string id = MachineIdOf(HardwareInfo::Instance());
  return id;
}

std::string MachineIdOf(HardwareInfo* hardware) {
  return base::MD5String(zenmo::ToGbk(hardware->GetCpuInfo() + hardware->GetDiskSerialForId() +
                                      hardware->GetFirstMac()));
}
