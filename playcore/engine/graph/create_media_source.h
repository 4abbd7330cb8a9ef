// The source filter over whatever a path or an address names.
#pragma once

#include <string>

#include "playcore/sources/media_source.h"

namespace playcore {

// What is neither on the disk nor on an optical drive is taken for an address; one that doesn't
// open gives a source without bytes. Null for what else can't be read, and for a file of at most
// 44 bytes that is no track of an audio CD.
scoped_refptr<MediaSource> CreateMediaSourceFromPath(const std::wstring& path);

}  // namespace playcore
