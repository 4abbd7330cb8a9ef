// Keeps OpenSSL alive until the process is gone. A library's sources include this where they
// use a digest, a cipher or libcurl.
//
// A host may end without releasing anything, and OpenSSL's exit handler would free its tables
// under a thread that is in a handshake. Only the first call in a process decides whether there
// is such a handler, so the call is made when the library is loaded.
#pragma once

#include <openssl/crypto.h>

namespace base {

inline const bool kOpenSslOutlivesExit = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

}  // namespace base
