#pragma once

#include "platform/graphics_states.h"

#include <optional>
#include <string_view>

// The device's states and their values by name, as effect files and effect descriptions write them. Letter
// case and underscores don't count.

enum class StateValues : BYTE {
    Integer,
    Float,
    Switch, // true, false
    Fill,
    Shade,
    Blend,
    Cull,
    Compare,
    Fog,
    StencilOperation,
    BlendOperation,
    MaterialSource,
    VertexBlend,
    PatchEdge,
    Degree,
    Wrap,
    ColourWrite,
    Address,
    Filter,
    TextureOperation,
    TextureArgument,
    CoordinateIndex,
    TransformFlags,
};

struct NamedState {
    const char* name;
    DWORD state;
    StateValues values;
};

// Null when there is none of that name.
const NamedState* FindRenderState(std::string_view name);
const NamedState* FindSamplerState(std::string_view name);
const NamedState* FindTextureStageState(std::string_view name);

std::optional<DWORD> FindStateValue(StateValues values, std::string_view name);
