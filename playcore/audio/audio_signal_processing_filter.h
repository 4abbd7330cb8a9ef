// The filter between decoder and renderer that leads every block through the
// ASPManager. It cuts decoded blocks into pieces that fit the renderer and
// gives them gapless time stamps.
//
// Of all filters made with one manager only the newest processes; an older
// graph that still plays passes its sound through untouched.
#pragma once

#include "platform/graph/base_classes.h"
#include "playcore/audio/asp_manager.h"

namespace playcore {

// Takes integer PCM and floats (64-bit ones leave it with 32 bits).
class AudioSignalProcessingFilter : public base_classes_port::TransformFilter {
 public:
  static constexpr CLSID kClsid = GUID::Parse("F2D239AE-521E-4FD9-B4C3-CDBDF627EE95");

  explicit AudioSignalProcessingFilter(scoped_refptr<ASPManager> manager);
};

}  // namespace playcore
