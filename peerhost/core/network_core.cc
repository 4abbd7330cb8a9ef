/*
 * Builds the network core from factories looked up by name in the loaded library. The order
 * matters: the parameters are filled in before the network object is made, the key manager is
 * wired to that object, and the P2P object is given both. After a failure, the core keeps the
 * objects made so far.
 */
#include "peerhost/core/network_core.h"

#include "peerhost/client_version.h"
#include "peerhost/core/ini_registry_store.h"
#include "peerhost/identity/machine_id.h"

namespace transfer {
namespace {

// True, too, for an object that the library hasn't got.
template <class Function, class Interface, class... Args>
bool Create(Function* create, scoped_refptr<Interface>* out, Args... args) {
  // A factory that isn't found is a failure, while one that answers E_NOTIMPL passes and leaves
  // the pointer null. Callers that can't do without the object must test the pointer as well.
  if (!create) return false;
  const HRESULT result = create(args..., out->Receive());
  return result == E_NOTIMPL || (result == S_OK && *out);
}

// The key manager reaches its servers through the network object.
void WireKeyManager(IKeyManager* keys, scoped_refptr<INetwork> network) {
  // The lambda holds its own reference, so the network object lives for as long as this sender is
  // kept.
  keys->SetKeyRequestSender([network](int32_t command, const void* data, int32_t length) {
    return network->SendCommandWithSerial(static_cast<int32_t>(network->GetUserID()), command, data,
                                          length, network->NewSerialID(), /*timeout_ms=*/-1,
                                          /*attempt_index=*/0);
  });
  keys->RegisterReplyReceiver(
      [&network](int32_t command, zenmo_network::ReplyObserverFn receiver, void* context) {
        network->AddReplyObserver(command, receiver, context);
      });
}

}  // namespace

bool CreateNetworkCore(const base::ScopedNativeLibrary& library, NetworkCore* core) {
#define FACTORY(name) library.Get<decltype(name)>(#name)
  scoped_refptr<IParamsInit> parameters;
  if (!Create(FACTORY(CreateIParamsInit), &parameters) || !parameters) return false;
  parameters->SetClientVersion(kClientVersion);
  parameters->SetMachineId(MachineId().c_str());

  if (!Create(FACTORY(CreateNetworkInstance), &core->network) || !core->network) return false;
  INetwork* const network = core->network.get();
  network->SetRegistryStore(zenmo::Make<IniRegistryStore>().get());

  if (!Create(FACTORY(CreateKeyManagerInstance), &core->keys)) return false;
  if (core->keys) WireKeyManager(core->keys.get(), core->network);

  // The key manager may be null here. When the P2P object fails, the uploader isn't tried.
  return Create(FACTORY(CreateP2PInstance), &core->p2p, network, core->keys.get()) &&
         Create(FACTORY(CreateUploaderInstance), &core->uploader, network);
#undef FACTORY
}

}  // namespace transfer
