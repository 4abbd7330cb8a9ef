// The scripted uploader.
#include "nettrans/include/nettrans.h"
#include "peerhost/testing/scripted_nettrans/script.h"
#include "peerhost/testing/scripted_nettrans/silent_uploader.h"
#include "platform/base/native_library.h"

ZENMO_EXPORT HRESULT CreateUploaderInstance(INetwork*, IUploader** out) {
  return scripted::Create<zenmo_p2p::SilentUploader>(__func__, out);
}
