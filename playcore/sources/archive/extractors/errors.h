// How readers and extractors fail: with a short text. Null is success.
#pragma once

namespace playcore {

using ExtractError = const char*;

inline constexpr char kOutOfMemory[] = " out of memory";
inline constexpr char kFileNotFound[] = " file not found";
inline constexpr char kCannotOpenFile[] = " couldn't open file";
inline constexpr char kReadWriteError[] = " read/write error";
inline constexpr char kWrongFileType[] = " wrong file type";
inline constexpr char kCorruptFile[] = " corrupt file";
inline constexpr char kTruncatedFile[] = " truncated file";
inline constexpr char kUnsupportedFeature[] = " unsupported file feature";
inline constexpr char kUsageBug[] = " internal usage bug";
inline constexpr char kUserAborted[] = "user aborted.";

}  // namespace playcore
