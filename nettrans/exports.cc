// What programs find by name when they load the library.
#include "nettrans/file_transport/keys/key_manager_instance.h"
#include "nettrans/file_transport/p2p/p2p_instance.h"
#include "nettrans/file_transport/streams/encrypt_file_instance.h"
#include "nettrans/file_transport/streams/file_source_stream.h"
#include "nettrans/file_transport/streams/transfer_p2p_stream.h"
#include "nettrans/file_transport/upload/uploader_instance.h"
#include "nettrans/include/curl_functions.h"
#include "nettrans/include/nettrans.h"
#include "nettrans/network_impl.h"
#include "platform/base/logging.h"
#include "platform/base/native_library.h"

namespace {

// Set before the other objects are made, which take them over.
int32_t client_version = 0;
std::string machine_id;

class ParamsInit : public zenmo::Implements<IParamsInit> {
 public:
  void SetClientVersion(int32_t version) override { client_version = version; }
  HRESULT SetMachineId(const char* id) override {
    if (!id) return E_POINTER;
    machine_id = id;
    return S_OK;
  }
};

template <class Interface, class Factory>
HRESULT HandOut(Interface** out, const Factory& make) {
  if (!out) return E_POINTER;
  *out = nullptr;
  try {
    *out = make().Detach();
    return S_OK;
  } catch (...) {
    return E_FAIL;
  }
}

template <class Object, class Interface, class... Args>
HRESULT Create(Interface** out, const Args&... args) {
  return HandOut(out, [&] { return zenmo::Make<Object>(args...); });
}

template <class Interface>
HRESULT RefuseNullArgument(Interface** out) {
  if (out) *out = nullptr;
  return E_POINTER;
}

// Unless LOG_FILTER asks for lines, the library leaves the program's output alone.
const bool is_quiet = [] {
  logging::SetMinLogLevel(logging::LOG_FATAL);
  return true;
}();

}  // namespace

ZENMO_EXPORT HRESULT CreateIParamsInit(IParamsInit** out) { return Create<ParamsInit>(out); }

ZENMO_EXPORT HRESULT CreateNetworkInstance(INetwork** out) {
  return HandOut(
      out, [] { return zenmo_network::detail::NewNetworkInstance(client_version, machine_id); });
}

ZENMO_EXPORT HRESULT CreateKeyManagerInstance(IKeyManager** out) {
  return Create<zenmo_p2p::KeyManagerInstance>(out);
}

ZENMO_EXPORT HRESULT CreateP2PInstance(INetwork* network, IKeyManager* keys, IP2P** out) {
  return Create<zenmo_p2p::P2PInstance>(out, network, keys, machine_id);
}

ZENMO_EXPORT HRESULT CreateUploaderInstance(INetwork* network, IUploader** out) {
  return Create<zenmo_p2p::UploaderInstance>(out, network, machine_id);
}

ZENMO_EXPORT HRESULT CreateP2PDataStream(const P2POpenRequest* request, IUnknown* observer,
                                         IP2PDataStream** out) {
  if (!request) return RefuseNullArgument(out);
  return Create<zenmo::TransferP2PStream>(out, *request, observer);
}

ZENMO_EXPORT HRESULT CreateISourceStream(const wchar_t* path, void* key, ISourceStream** out) {
  if (!path) return RefuseNullArgument(out);
  HRESULT opened = E_FAIL;
  const HRESULT made = Create<zenmo_p2p::FileSourceStream>(out, path, key, &opened);
  return FAILED(made) ? made : opened;
}

ZENMO_EXPORT HRESULT CreateEncyptFileInstance(void* key, IEncryptFile** out) {
  return Create<zenmo_p2p::EncryptFileInstance>(out, key);
}

ZENMO_EXPORT bool IsEncryptionedStream(const wchar_t* path, void* key) {
  scoped_refptr<zenmo_p2p::FileSourceStream> stream;
  return path &&
         Create<zenmo_p2p::FileSourceStream>(stream.Receive(), path, key, nullptr) == S_OK &&
         stream->IsEncrypted();
}

ZENMO_EXPORT char* CurlEscape(const char* text, int length) { return curl_escape(text, length); }

ZENMO_EXPORT char* CurlUnescape(const char* text, int length) {
  return curl_unescape(text, length);
}

ZENMO_EXPORT void CurlFree(void* memory) { curl_free(memory); }

ZENMO_EXPORT CURLcode CurlGlobalInit(long flags) { return curl_global_init(flags); }

ZENMO_EXPORT void CurlGlobalCleanup() { curl_global_cleanup(); }

ZENMO_EXPORT CURL* CurlEasyInit() { return curl_easy_init(); }

ZENMO_EXPORT void CurlEasyCleanup(CURL* handle) { curl_easy_cleanup(handle); }

ZENMO_EXPORT CURLcode CurlEasyGetInfoL(CURL* handle, CURLINFO info, void* out) {
  return curl_easy_getinfo(handle, info, out);
}

ZENMO_EXPORT CURLcode CurlEasyGetInfoD(CURL* handle, CURLINFO info, void* out) {
  return curl_easy_getinfo(handle, info, out);
}

ZENMO_EXPORT CURLcode CurlEasySetOpt(CURL* handle, CURLoption option, intptr_t value) {
  return curl_easy_setopt(handle, option, value);
}

ZENMO_EXPORT CURLcode CurlEasySetOptWithNumber(CURL* handle, CURLoption option, intptr_t value) {
  return CurlEasySetOpt(handle, option, value);
}

ZENMO_EXPORT CURLcode CurlEasySetOptWithString(CURL* handle, CURLoption option, intptr_t value) {
  return CurlEasySetOpt(handle, option, value);
}

ZENMO_EXPORT CURLcode CurlEasySetWriteCallback(CURL* handle, CURLoption option, intptr_t value) {
  return CurlEasySetOpt(handle, option, value);
}

ZENMO_EXPORT CURLcode CurlEasyPerform(CURL* handle) { return curl_easy_perform(handle); }
