// What the library offers by name. A program loads it and looks the functions up:
//
//   base::ScopedNativeLibrary library(folder.Append(L"nettrans.dll"));
//   auto* create = library.Get<decltype(CreateNetworkInstance)>("CreateNetworkInstance");
//
// First come the parameters, then the network, key-manager, P2P and uploader
// objects, in this order. Each object comes with a reference for the caller, and they
// may be released in any order, but all of them before the library is unloaded. Once it has
// looked up a name it stays in memory: nobody can wait for that thread.
#pragma once

#include "nettrans/include/file_streams.h"
#include "nettrans/include/key_manager.h"
#include "nettrans/include/network.h"
#include "nettrans/include/p2p.h"
#include "nettrans/include/params_init.h"
#include "nettrans/include/uploader.h"

extern "C" {

// E_POINTER for a null out pointer, request or path, and E_FAIL for an object that
// can't be made; there is no object then. Other pointers may be null.
HRESULT CreateIParamsInit(IParamsInit** out);
HRESULT CreateNetworkInstance(INetwork** out);
HRESULT CreateKeyManagerInstance(IKeyManager** out);
HRESULT CreateP2PInstance(INetwork* network, IKeyManager* keys, IP2P** out);
HRESULT CreateUploaderInstance(INetwork* network, IUploader** out);
// The request is copied. The observer is held and never called.
HRESULT CreateP2PDataStream(const P2POpenRequest* request, IUnknown* observer,
                            IP2PDataStream** out);

// These three ignore the key.
//
// For a path that is no regular file or can't be read, it answers E_FAIL and HANDS OUT
// A STREAM ALL THE SAME, which has no bytes.
HRESULT CreateISourceStream(const wchar_t* path, void* key, ISourceStream** out);
HRESULT CreateEncyptFileInstance(void* key, IEncryptFile** out);
// False for every file: this library recognises no encrypted one.
bool IsEncryptionedStream(const wchar_t* path, void* key);

}  // extern "C"
