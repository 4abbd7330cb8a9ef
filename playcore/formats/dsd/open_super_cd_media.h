// Finds out what kind of DSD source there is, and opens it.
#pragma once

#include <memory>

#include "platform/base/file_path.h"
#include "playcore/formats/dsd/sacd_media.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// By the stream's first bytes; kNoSuperCDMedia when they are of neither file
// format. Leaves the stream behind them.
SuperCDMediaKind KindOfDsdFile(ISourceStream* stream);

// Null when the path is no DSD source or can't be read. Disc images go by their
// names, which end in ISO or DAT; a disc by its drive's root, or by the
// "MASTER1.TOC" on it.
std::unique_ptr<sacd_media_t> OpenSuperCDMedia(const base::FilePath& path);

}  // namespace playcore
