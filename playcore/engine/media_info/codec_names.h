// The short names under which hosts know codecs.
#pragma once

#include "platform/win32/guid.h"

namespace playcore {

// By the subtype of a media type: L"mp3", L"wav". Empty for an unknown one.
const wchar_t* GetCodecName(const GUID& subtype);

}  // namespace playcore
