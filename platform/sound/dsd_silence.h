#pragma once

#include <cstdint>

// Silence in one-bit audio: ones and zeros by turns. Zeros alone are full negative level.
inline constexpr uint8_t kDsdSilence = 0xAA;
