// Reads and positions of a byte stream in the terms of a container.
#pragma once

#include "playcore/include/source_stream.h"

namespace playcore {

enum class ReadResult { kComplete, kEnd, kFailed };

// ReadFully. `read` may be null.
ReadResult ReadExact(ISourceStream* stream, void* buffer, uint32_t size, uint32_t* read = nullptr);

// -1 when the stream can't tell.
int64_t PositionOf(ISourceStream* stream);
int64_t SizeOf(ISourceStream* stream);

// value * factor / divisor without overflow on the way, held at the limits of
// the type. The divisor isn't 0.
int64_t Scale(int64_t value, int64_t factor, int64_t divisor);

}  // namespace playcore
