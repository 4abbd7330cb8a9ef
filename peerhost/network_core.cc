#include "peerhost/network_core.h"

#include "peerhost/client_version.h"
#include "peerhost/identity/machine_id.h"

namespace transfer {
namespace {

// True, too, for an object that the library hasn't got.
template <class Function, class Interface, class... Args>
bool Create(Function* create, scoped_refptr<Interface>* out, Args... args) {
  if (!create) return false;
  const HRESULT result = create(args..., out->Receive());
  return result == E_NOTIMPL || (result == S_OK && *out);
}

}  // namespace

bool CreateNetworkCore(const base::ScopedNativeLibrary& library, NetworkCore* core) {
#define FACTORY(name) library.Get<decltype(name)>(#name)
  scoped_refptr<IParamsInit> parameters;
  if (!Create(FACTORY(CreateIParamsInit), &parameters) || !parameters) return false;
  parameters->SetClientVersion(kClientVersion);
  parameters->SetMachineId(MachineId().c_str());

  INetwork* const network =
      Create(FACTORY(CreateNetworkInstance), &core->network) ? core->network.get() : nullptr;
  return network && Create(FACTORY(CreateKeyManagerInstance), &core->keys) &&
         Create(FACTORY(CreateP2PInstance), &core->p2p, network, core->keys.get()) &&
         Create(FACTORY(CreateUploaderInstance), &core->uploader, network);
#undef FACTORY
}

}  // namespace transfer
