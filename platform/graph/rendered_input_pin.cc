/*
 * Holds back the end of the stream until the filter runs: an end that arrives earlier is
 * remembered in at_end_, and Run reports it. Activation and the end of a flush reset both flags,
 * so the next stretch of data can report its own end.
 */
#include "platform/graph/rendered_input_pin.h"

namespace base_classes_port {

RenderedInputPin::RenderedInputPin(BaseFilter* filter, base::Lock* lock, HRESULT* result)
    : BaseInputPin("Renderer pin", filter, lock, result, L"") {}

HRESULT RenderedInputPin::Active() {
  at_end_ = reported_ = false;
  return BaseInputPin::Active();
}

HRESULT RenderedInputPin::Run(REFERENCE_TIME) {
  if (at_end_) ReportEnd();
  return S_OK;
}

HRESULT RenderedInputPin::EndOfStream() {
  const HRESULT result = CheckStreaming();
  if (result != S_OK) return result;
  at_end_ = true;
  if (filter()->IsRunning()) ReportEnd();
  return S_OK;
}

HRESULT RenderedInputPin::EndFlush() {
  at_end_ = reported_ = false;
  return BaseInputPin::EndFlush();
}

void RenderedInputPin::ReportEnd() {
  // The exchange lets just one caller through if Run and EndOfStream get here together.
  if (!reported_.exchange(true)) filter()->NotifyEvent(EC_COMPLETE, S_OK, 0);
}

}  // namespace base_classes_port
