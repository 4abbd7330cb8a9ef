// The choice of how a renderer deinterlaces.
#pragma once

#include "platform/graph/interfaces.h"

namespace playcore {

// For a connected renderer: of the modes that it reports, the first that it accepts. The
// EVR's are tried from hardware to software; of a VMR's, line replication goes first.
// S_FALSE when it has no such choice, or isn't connected to video.
HRESULT SelectDeinterlaceMode(IBaseFilter* renderer);

}  // namespace playcore
