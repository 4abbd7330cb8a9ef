// Volume between the player's linear scale and a renderer's attenuation.
#pragma once

namespace playcore {

// 0 to 10000 becomes hundredths of a decibel, -10000 to 0, and back. Throws
// std::range_error for a negative linear volume.
int LinearToDirectShowVolume(int linear);
int DirectShowToLinearVolume(int attenuation);

}  // namespace playcore
