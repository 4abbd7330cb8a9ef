// What the library offers by name. A program loads it and looks the functions up:
//
//   base::ScopedNativeLibrary library(folder.Append(L"nettrans.dll"));
//   auto* create = library.Get<decltype(CreateNetworkInstance)>("CreateNetworkInstance");
//
// First come the parameters, then the network, key-manager, P2P and uploader
// objects, in this order. Each object comes with a reference for the caller.
#pragma once

#include "nettrans/include/key_manager.h"
#include "nettrans/include/network.h"
#include "nettrans/include/p2p.h"
#include "nettrans/include/params_init.h"
#include "nettrans/include/uploader.h"

struct IEncryptFile;
struct IP2PDataStream;
struct ISourceStream;
struct P2POpenRequest;

extern "C" {

// E_POINTER for a null out pointer, E_FAIL for an object that can't be made, and
// E_NOTIMPL, with null, for one that this library hasn't got.
HRESULT CreateIParamsInit(IParamsInit** out);
HRESULT CreateNetworkInstance(INetwork** out);
HRESULT CreateKeyManagerInstance(IKeyManager** out);
HRESULT CreateP2PInstance(INetwork* network, IKeyManager* keys, IP2P** out);
HRESULT CreateUploaderInstance(INetwork* network, IUploader** out);
HRESULT CreateP2PDataStream(const P2POpenRequest* request, IUnknown* observer,
                            IP2PDataStream** out);
HRESULT CreateISourceStream(const wchar_t* path, void* key, ISourceStream** out);
HRESULT CreateEncyptFileInstance(void* key, IEncryptFile** out);
bool IsEncryptionedStream(const wchar_t* path, void* key);

}  // extern "C"
