#pragma once

#include "platform/graphics.h"

#include <optional>

// What described effects know about the device's states.

// Whether a device with these capabilities does what the value asks for.
bool SupportsRenderState(const D3DCAPS9& caps, DWORD state, DWORD value);
bool SupportsStageState(const D3DCAPS9& caps, DWORD state, DWORD value);
bool SupportsSamplerState(const D3DCAPS9& caps, DWORD state, DWORD value);

// The value that an effect's end puts back, whatever was there before. None: the state stays as it is.
std::optional<DWORD> UsualRenderState(DWORD state);
std::optional<DWORD> UsualStageState(DWORD stage, DWORD state);
std::optional<DWORD> UsualSamplerState(DWORD state);
