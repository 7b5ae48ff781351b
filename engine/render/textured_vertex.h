#pragma once

#include "engine/core/vector.h"
#include "platform/graphics.h"

// A corner of a picture in space, and its layout for shaders.
struct TexturedVertex {
    N5mVector position;
    float u, v;
};
inline constexpr D3DVERTEXELEMENT9 TexturedLayout[] = {
    {0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
    {0, 12, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
    D3DDECL_END()};
