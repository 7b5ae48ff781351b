#pragma once

#include <cstdint>

// The plain types and general result codes that all parts of platform/ share.

using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using UINT = std::uint32_t;
using BOOL = int;
using LONG = std::int32_t;
using HRESULT = std::int32_t;

struct POINT {
    LONG x, y;
};

struct RECT {
    LONG left, top, right, bottom;
};

// A window is a window of the machine below. Nobody above platform/ looks into it.
struct SDL_Window;
using HWND = SDL_Window*;

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_NOTIMPL = HRESULT(0x80004001);
constexpr HRESULT E_FAIL = HRESULT(0x80004005);
constexpr HRESULT E_OUTOFMEMORY = HRESULT(0x8007000E);
constexpr HRESULT E_INVALIDARG = HRESULT(0x80070057);

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }
