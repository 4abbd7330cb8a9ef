// Finding pins: what the graph builder asks of filters.
#pragma once

#include <functional>
#include <vector>

#include "platform/graph/interfaces.h"

namespace playcore {

using PinSelector = std::function<bool(IPin*)>;

PinSelector HasDirection(PinDirection direction);
// By the major type of the connection; an unconnected pin has none.
PinSelector CarriesMajorType(const GUID& major_type);

// In the filter's order; none for a null filter.
std::vector<scoped_refptr<IPin>> EnumeratePins(IBaseFilter* filter, const PinSelector& wanted);
// Null when there is none.
scoped_refptr<IPin> FindFirstPin(IBaseFilter* filter, const PinSelector& wanted);
scoped_refptr<IPin> FindFirstPin(IBaseFilter* filter, PinDirection direction);

// All types that the pin offers.
std::vector<MediaType> OfferedTypes(IPin* pin);

}  // namespace playcore
