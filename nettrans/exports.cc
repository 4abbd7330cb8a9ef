// What programs find by name when they load the library.
#include "nettrans/include/curl_functions.h"
#include "nettrans/include/nettrans.h"
#include "nettrans/network_instance.h"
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

template <class Object, class Interface, class... Args>
HRESULT Create(Interface** out, const Args&... args) {
  if (!out) return E_POINTER;
  *out = nullptr;
  try {
    *out = zenmo::Make<Object>(args...).Detach();
    return S_OK;
  } catch (...) {
    return E_FAIL;
  }
}

template <class Interface>
HRESULT NotHere(Interface** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  return E_NOTIMPL;
}

// The library keeps no log and leaves the program's output alone.
const bool takes_log_lines = [] {
  logging::SetLogMessageHandler([](auto...) { return true; });
  return true;
}();

}  // namespace

ZENMO_EXPORT HRESULT CreateIParamsInit(IParamsInit** out) { return Create<ParamsInit>(out); }

ZENMO_EXPORT HRESULT CreateNetworkInstance(INetwork** out) {
  return Create<zenmo_network::detail::NetworkInstance>(out, client_version);
}

ZENMO_EXPORT HRESULT CreateKeyManagerInstance(IKeyManager** out) { return NotHere(out); }

ZENMO_EXPORT HRESULT CreateP2PInstance(INetwork*, IKeyManager*, IP2P** out) { return NotHere(out); }

ZENMO_EXPORT HRESULT CreateUploaderInstance(INetwork*, IUploader** out) { return NotHere(out); }

ZENMO_EXPORT HRESULT CreateP2PDataStream(const P2POpenRequest*, IUnknown*, IP2PDataStream** out) {
  return NotHere(out);
}

ZENMO_EXPORT HRESULT CreateISourceStream(const wchar_t*, void*, ISourceStream** out) {
  return NotHere(out);
}

ZENMO_EXPORT HRESULT CreateEncyptFileInstance(void*, IEncryptFile** out) { return NotHere(out); }

ZENMO_EXPORT bool IsEncryptionedStream(const wchar_t*, void*) { return false; }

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
