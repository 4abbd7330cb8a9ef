// The plain types and result codes that interfaces are written in.
//
// LONG, DWORD, HRESULT and BOOL have 32 bits; handles have a pointer's width.
#pragma once

#include <cstdint>
#include <cstring>

using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using LONGLONG = int64_t;
using BOOL = int32_t;
using HRESULT = int32_t;
using HWND = void*;

struct SIZE {
  LONG cx;
  LONG cy;
};

#ifndef TRUE  // GTK's are macros
// With a macro of this name in place, the line would declare a number instead of a name and not
// compile.
inline constexpr BOOL TRUE = 1;
inline constexpr BOOL FALSE = 0;
#endif

// Codes from 0x80000000 up don't fit a signed 32-bit type, so the cast turns them negative:
// 0x80004005 becomes -2147467259.
inline constexpr HRESULT ResultCode(uint32_t code) { return static_cast<HRESULT>(code); }

inline constexpr HRESULT S_OK = 0;
// Counts as a success, so a comparison with S_OK tells it apart where SUCCEEDED doesn't.
// ASPManager::StopRecording returns it when there was nothing to stop.
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = ResultCode(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = ResultCode(0x80004002);
inline constexpr HRESULT E_POINTER = ResultCode(0x80004003);
inline constexpr HRESULT E_ABORT = ResultCode(0x80004004);
inline constexpr HRESULT E_FAIL = ResultCode(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = ResultCode(0x8000FFFF);
inline constexpr HRESULT E_OUTOFMEMORY = ResultCode(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = ResultCode(0x80070057);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = ResultCode(0x80040154);
inline constexpr HRESULT CLASS_E_NOAGGREGATION = ResultCode(0x80040110);
inline constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = ResultCode(0x80040111);

// The sign alone decides. Don't use a result as a truth value: S_OK is 0.
constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }
