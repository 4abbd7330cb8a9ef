/*
 * Turns a status of the unpacking code into the extractor's error text, or into the error kept
 * from the file or an abort where the input failed.
 */
#include "playcore/sources/archive/extractors/unpack_input.h"

namespace playcore {

ExtractError UnpackInput::TextOf(unpack::Status status) const {
  using enum unpack::Status;
  switch (status) {
    case kOk: return nullptr;
    // Qualified, because the using enum above hides the text of the same name.
    case kOutOfMemory: return playcore::kOutOfMemory;
    case kCannotOpen: return kCannotOpenFile;
    case kWrongType: return kWrongFileType;
    case kCorrupt: return kCorruptFile;
    case kEncrypted: return " unsupported file feature; RAR encryption not supported";
    case kSplit: return " unsupported file feature; RAR segmentation not supported";
    case kOldCompression: return " unsupported file feature; Old RAR compression not supported";
    case kNewCompression: return " unsupported file feature; RAR uses unknown newer compression";
    case kUnsupported: return kUnsupportedFeature;
    case kInputFailed: break;
  }
  // A read that worked leaves error_ null, so the fallback keeps a failure from looking like
  // success.
  return error_ ? error_ : kReadWriteError;
}

}  // namespace playcore
