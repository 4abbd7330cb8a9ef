// The results and event codes of graphs, filters and pins.
#pragma once

#include "platform/win32/types.h"

// These have the top bit clear, so SUCCEEDED accepts them. A caller to whom the difference matters
// must compare with S_OK or with the code itself.
inline constexpr HRESULT VFW_S_NO_MORE_ITEMS = 0x00040103;
inline constexpr HRESULT VFW_S_DUPLICATE_NAME = 0x0004022D;
// From a sample's GetTime when only the start is set; the end it gives is then start + 1.
inline constexpr HRESULT VFW_S_NO_STOP_TIME = 0x00040270;

// From here on the top bit is set, which makes an HRESULT negative and a failure. Written as plain
// literals the values would not fit a signed 32-bit number, hence ResultCode.
inline constexpr HRESULT VFW_E_ENUM_OUT_OF_SYNC = ResultCode(0x80040203);
inline constexpr HRESULT VFW_E_ALREADY_CONNECTED = ResultCode(0x80040204);
inline constexpr HRESULT VFW_E_NO_ACCEPTABLE_TYPES = ResultCode(0x80040207);
inline constexpr HRESULT VFW_E_INVALID_DIRECTION = ResultCode(0x80040208);
inline constexpr HRESULT VFW_E_NOT_CONNECTED = ResultCode(0x80040209);
inline constexpr HRESULT VFW_E_NO_ALLOCATOR = ResultCode(0x8004020A);
// MemAllocator's samples return this for a data length that is negative or larger than the buffer.
inline constexpr HRESULT VFW_E_BUFFER_OVERFLOW = ResultCode(0x8004020D);
inline constexpr HRESULT VFW_E_BADALIGN = ResultCode(0x8004020E);
inline constexpr HRESULT VFW_E_ALREADY_COMMITTED = ResultCode(0x8004020F);
// The properties of an allocator can't change while a sample is out, even after Decommit.
inline constexpr HRESULT VFW_E_BUFFERS_OUTSTANDING = ResultCode(0x80040210);
// Also what a GetBuffer that is already waiting returns when Decommit ends its wait.
inline constexpr HRESULT VFW_E_NOT_COMMITTED = ResultCode(0x80040211);
// From Commit while the buffer count or size is still 0.
inline constexpr HRESULT VFW_E_SIZENOTSET = ResultCode(0x80040212);
inline constexpr HRESULT VFW_E_NO_CLOCK = ResultCode(0x80040213);
inline constexpr HRESULT VFW_E_NOT_FOUND = ResultCode(0x80040216);
inline constexpr HRESULT VFW_E_NOT_STOPPED = ResultCode(0x80040224);
inline constexpr HRESULT VFW_E_WRONG_STATE = ResultCode(0x80040227);
inline constexpr HRESULT VFW_E_START_TIME_AFTER_END = ResultCode(0x80040228);
// Among others, the answer of an in-place filter whose two sides differ in type.
inline constexpr HRESULT VFW_E_TYPE_NOT_ACCEPTED = ResultCode(0x8004022A);
inline constexpr HRESULT VFW_E_NOT_IN_GRAPH = ResultCode(0x8004025F);
inline constexpr HRESULT VFW_E_UNKNOWN_FILE_TYPE = ResultCode(0x80040240);
// No start time is set; for GetMediaTime, no media times.
inline constexpr HRESULT VFW_E_SAMPLE_TIME_NOT_SET = ResultCode(0x80040249);
inline constexpr HRESULT VFW_E_UNSUPPORTED_AUDIO = ResultCode(0x8004025C);
inline constexpr HRESULT VFW_E_NO_TRANSPORT = ResultCode(0x80040266);

// Events of a graph, with their two parameters.
inline constexpr LONG EC_COMPLETE = 1;              // result, 0: every renderer has finished
inline constexpr LONG EC_USERABORT = 2;             // 0, 0
inline constexpr LONG EC_ERRORABORT = 3;            // result, 0
inline constexpr LONG EC_STREAM_ERROR_STOPPED = 6;  // result, 0: a stream broke off, or has a hole
inline constexpr LONG EC_QUALITY_CHANGE = 11;       // 0, 0
inline constexpr LONG EC_SNDDEV_OUT_ERROR = 0x201;  // what the device did, result
