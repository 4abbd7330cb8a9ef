// The input pin of a filter that ends a graph without being a renderer.
#pragma once

#include "platform/graph/base_input_pin.h"

namespace base_classes_port {

// Tells the graph of the end of its stream: once, and not before the filter
// runs. A derived pin supplies CheckMediaType and Receive.
class RenderedInputPin : public BaseInputPin {
 public:
  RenderedInputPin(BaseFilter* filter, base::Lock* lock, HRESULT* result);

  HRESULT Active() override;
  HRESULT Run(REFERENCE_TIME start) override;
  HRESULT EndOfStream() override;
  HRESULT EndFlush() override;

 private:
  void ReportEnd();

  std::atomic<bool> at_end_{false};
  std::atomic<bool> reported_{false};
};

}  // namespace base_classes_port
