// The source filter over whatever a path or an address names.
#pragma once

#include <string>

#include "playcore/sources/media_source.h"

namespace playcore {

// What doesn't exist on the disk is taken for an address; one that doesn't open gives a source
// without bytes. Null for what exists and can't be read.
scoped_refptr<MediaSource> CreateMediaSourceFromPath(const std::wstring& path);

}  // namespace playcore
