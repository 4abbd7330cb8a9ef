/*
 * Binds a splitter to the source it pulls bytes from. A partner without IAsyncReader is refused,
 * and the reader is held from a completed connection until that connection is broken.
 */
#include "playcore/formats/splitter/base_splitter_input_pin.h"

#include "playcore/formats/splitter/base_splitter.h"

namespace playcore {

BaseSplitterInputPin::BaseSplitterInputPin(BaseSplitter* splitter, base::Lock* lock,
                                           HRESULT* result)
    : BasePin("BaseSplitterInputPin", splitter, lock, result, L"", PinDirection::kInput),
      splitter_(splitter) {}

HRESULT BaseSplitterInputPin::CheckConnect(IPin* partner) {
  const HRESULT result = BasePin::CheckConnect(partner);
  if (FAILED(result)) return result;
  return zenmo::Query<IAsyncReader>(partner) ? S_OK : E_NOINTERFACE;
}

HRESULT BaseSplitterInputPin::CompleteConnect(IPin* partner) {
  reader_ = zenmo::Query<IAsyncReader>(partner);
  // The reader is in place before the splitter is told, so reader() already answers during that
  // call. If the splitter refuses, the reader is dropped again.
  const HRESULT result = reader_ ? splitter_->OnInputCompleteConnect() : E_NOINTERFACE;
  if (FAILED(result)) reader_ = nullptr;
  return result;
}

HRESULT BaseSplitterInputPin::BreakConnect() {
  // The splitter hears of the break while reader() still answers.
  splitter_->OnInputBreakConnect();
  reader_ = nullptr;
  return S_OK;
}

}  // namespace playcore
