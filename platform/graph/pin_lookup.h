// Walking a graph: from a filter to its pins, and from a pin to the next filter's.
#pragma once

#include <vector>

#include "platform/graph/interfaces.h"

// In the filter's order; none for a null filter.
inline std::vector<scoped_refptr<IPin>> PinsOf(IBaseFilter* filter) {
  std::vector<scoped_refptr<IPin>> pins;
  scoped_refptr<IEnumPins> enumerator;
  if (!filter || FAILED(filter->EnumPins(enumerator.Receive()))) return pins;
  scoped_refptr<IPin> pin;
  while (enumerator->Next(1, pin.Receive(), nullptr) == S_OK) pins.push_back(pin);
  return pins;
}

// Null for a pin that is null or not connected.
inline scoped_refptr<IPin> PartnerOf(IPin* pin) {
  scoped_refptr<IPin> partner;
  return pin && SUCCEEDED(pin->ConnectedTo(partner.Receive())) ? partner : nullptr;
}
