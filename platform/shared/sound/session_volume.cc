/*
 * Keeps the level and the mute switch in two separate atomics, so that muting leaves the level as
 * it was.
 */
#include "platform/shared/include/session_volume.h"

#include <algorithm>
#include <atomic>

#include "platform/base/native_library.h"

namespace {

std::atomic<float> session_level{1};
std::atomic<bool> session_muted{false};

}  // namespace

ZENMO_EXPORT float GetSessionLevel() { return session_level; }
ZENMO_EXPORT void SetSessionLevel(float level) {
  // NaN isn't above 0 either, and becomes 0; 1.5 becomes 1.
  session_level = level > 0 ? std::min(level, 1.0f) : 0;
}

ZENMO_EXPORT BOOL IsSessionMuted() { return session_muted; }
ZENMO_EXPORT void SetSessionMuted(BOOL muted) { session_muted = muted != FALSE; }
