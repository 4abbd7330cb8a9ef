// What the stream over a DSD source tells its reader besides the bytes.
#pragma once

#include "playcore/include/source_stream.h"

enum SuperCDMediaKind : int32_t {
  kNoSuperCDMedia = 0,
  kSacdMedia = 1,    // a disc, or its image
  kDsdiffMedia = 2,  // a DSDIFF file
  kDsfMedia = 3,     // a DSF file
};

struct ISuperCDStream : ISourceStream {
  static constexpr IID kIid = GUID::Parse("0CA713F4-9759-4161-973E-9AD0C3156378");

  // The track to play, from 0.
  virtual int32_t GetTrackIndex() = 0;
  virtual SuperCDMediaKind GetMediaKind() = 0;

 protected:
  ~ISuperCDStream() = default;
};
