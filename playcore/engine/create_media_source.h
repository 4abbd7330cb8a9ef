// The source filter over whatever a path names.
#pragma once

#include "platform/base/file_path.h"
#include "playcore/sources/media_source.h"

namespace playcore {

// Null when there is nothing to read.
scoped_refptr<MediaSource> CreateMediaSourceFromPath(const base::FilePath& path);

}  // namespace playcore
