#include "playcore/engine/graph/pins.h"

#include "platform/graph/pin_lookup.h"

namespace playcore {

PinSelector HasDirection(PinDirection direction) {
  return [direction](IPin* pin) {
    PinDirection its;
    return SUCCEEDED(pin->QueryDirection(&its)) && its == direction;
  };
}

PinSelector CarriesMajorType(const GUID& major_type) {
  return [major_type](IPin* pin) {
    MediaType type;
    return SUCCEEDED(pin->ConnectionMediaType(&type)) && type.major_type == major_type;
  };
}

std::vector<scoped_refptr<IPin>> EnumeratePins(IBaseFilter* filter, const PinSelector& wanted) {
  auto pins = PinsOf(filter);
  std::erase_if(pins, [&](const auto& pin) { return !wanted(pin.get()); });
  return pins;
}

scoped_refptr<IPin> FindFirstPin(IBaseFilter* filter, const PinSelector& wanted) {
  auto pins = EnumeratePins(filter, wanted);
  return pins.empty() ? nullptr : pins.front();
}

scoped_refptr<IPin> FindFirstPin(IBaseFilter* filter, PinDirection direction) {
  return FindFirstPin(filter, HasDirection(direction));
}

std::vector<MediaType> OfferedTypes(IPin* pin) {
  std::vector<MediaType> types;
  scoped_refptr<IEnumMediaTypes> enumerator;
  if (FAILED(pin->EnumMediaTypes(enumerator.Receive()))) return types;
  MediaType type;
  while (enumerator->Next(1, &type, nullptr) == S_OK) types.push_back(type);
  return types;
}

}  // namespace playcore
