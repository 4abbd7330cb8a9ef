// One-bit audio as it flows between filters: a WAVEFORMATEX with this subtype.
#pragma once

#include "platform/win32/guid.h"

inline constexpr GUID MEDIASUBTYPE_DSD = GUID::Parse("529659B7-6E2D-48ED-A06D-47B1DA6ECB07");
