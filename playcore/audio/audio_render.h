// The player's own audio renderer: the last filter of a graph, which writes
// into one of several outputs and keeps their pace.
#pragma once

#include <string>
#include <vector>

#include "platform/graph/base_classes.h"

namespace playcore {

// Answers IBasicAudio and IReferenceClock. A device that can't be opened in the
// stream's format refuses the connection.
class AudioRender : public base_classes_port::BaseRenderer {
 public:
  enum Mode { kAsio = 0, kWasapi = 1, kDirectSound = 2 };

  // `device` is an index into the mode's list below; DirectSound always plays
  // on the default device.
  AudioRender(int mode, int device);

  // Empty while there are no exclusive outputs; connecting fails in their modes.
  static std::vector<std::wstring> GetAsioDeviceNames() { return {}; }
  static std::vector<std::wstring> GetWasapiDeviceNames() { return {}; }
};

}  // namespace playcore
