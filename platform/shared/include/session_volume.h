// The volume of this process's sound: one level and one mute switch, which scale every
// stream that shares its device. The machine's mixer is never touched.
//
// Any thread may call these; none takes a lock.
#pragma once

#include "platform/win32/types.h"

extern "C" {
// A factor from 0 to 1, at first 1. Other values are held within those.
float GetSessionLevel();
void SetSessionLevel(float level);

BOOL IsSessionMuted();
void SetSessionMuted(BOOL muted);
}
