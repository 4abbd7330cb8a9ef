// Draws the parameter panel, with cairo.
#pragma once

#include "dsp/plugins/panel/parameter_panel.h"
#include "platform/shared/include/painting.h"

namespace dsp {

void PaintPanel(const Surface& surface, const ParameterPanel& panel, const PanelGesture& gesture);

}  // namespace dsp
