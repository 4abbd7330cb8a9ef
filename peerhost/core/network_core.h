// The objects of the network core that the service works with.
#pragma once

#include "nettrans/include/nettrans.h"
#include "platform/base/native_library.h"
#include "platform/base/ref_counted.h"

namespace transfer {

struct NetworkCore {
  scoped_refptr<INetwork> network = {};
  // A core may lack any of these.
  scoped_refptr<IKeyManager> keys = {};
  scoped_refptr<IP2P> p2p = {};
  scoped_refptr<IUploader> uploader = {};
};

// Makes the objects and gives each what it needs. False when the library is none of
// this kind or fails to make an object that it has.
bool CreateNetworkCore(const base::ScopedNativeLibrary& library, NetworkCore* core);

}  // namespace transfer
