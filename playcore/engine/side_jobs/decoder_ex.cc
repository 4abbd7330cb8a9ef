/*
 * Offers a MediaInfoExtractor as a COM object from which the host pulls the decoded sound of a
 * file. Each object owns one extractor and passes every decoder call straight to it, so the
 * answers before an open or after a failed one are the extractor's.
 */
#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "playcore/engine/media_info/media_info_extractor.h"
#include "playcore/include/decoder.h"

namespace playcore {
namespace {

class DecoderEx : public zenmo::Unknown, public IDecoderEx {
 public:
  HRESULT QueryInterface(REFIID iid, void** out) override { return OuterQueryInterface(iid, out); }
  ULONG AddRef() override { return OuterAddRef(); }
  ULONG Release() override { return OuterRelease(); }

  bool Open(const wchar_t* path) override { return extractor_.OpenFile(path); }
  bool Seek(int64_t position) override { return extractor_.Seek(position); }
  int64_t GetPosition() override { return extractor_.GetPosition(); }
  int32_t Read(void* buffer, int32_t size) override { return extractor_.ReadPcm(buffer, size); }
  void GetPlayInfo(PlayInfo* info) override { extractor_.GetPlayInfo(info); }

 private:
  MediaInfoExtractor extractor_;
};

}  // namespace
}  // namespace playcore

ZENMO_EXPORT HRESULT CreateDecoderEx(IDecoderEx** out) {
  // This is the only check here. A new decoder has no file yet, and whether a file can be decoded
  // is the answer of Open, not of the factory.
  if (!out) return E_POINTER;
  *out = zenmo::Make<playcore::DecoderEx>().Detach();
  return S_OK;
}
ZENMO_ORDINAL(2, CreateDecoderEx)
