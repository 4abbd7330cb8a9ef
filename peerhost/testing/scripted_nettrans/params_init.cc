// The scripted parameters: they are only logged.
#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "platform/base/native_library.h"

namespace scripted {
namespace {

class ParamsInit : public zenmo::Implements<IParamsInit> {
 public:
  void SetClientVersion(int32_t version) override { Log("version " + std::to_string(version)); }
  HRESULT SetMachineId(const char* id) override {
    Log("machine " + std::string(id));
    return S_OK;
  }
};

}  // namespace
}  // namespace scripted

ZENMO_EXPORT HRESULT CreateIParamsInit(IParamsInit** out) {
  return scripted::Create<scripted::ParamsInit>(__func__, out);
}
