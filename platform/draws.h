#pragma once

#include "platform/graphics.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

// Drivers make code for each kind of draw. For the first one of its kind on a machine that takes up to 200
// ms. Draws one of those that "Resources/Draws.txt" lists and this machine hasn't had, and nobody sees it.
// Gives how many are left whose shaders are loaded, with this one; 0 when nothing was to be drawn.
std::size_t PrepareNextDraw(IDirect3DDevice9& device);

// Several parts of the bound indices at once.
struct IndexPart {
    std::uint32_t begin, primitives;
};
void DrawIndexedParts(IDirect3DDevice9& device, D3DPRIMITIVETYPE type, std::span<const IndexPart> parts);

// Software renderers begin only when they have to. Now they draw what they have been given until now, while
// the calling thread goes on.
void StartDraws(IDirect3DDevice9& device);

// Fills what is drawn to with a picture of its size and the light over it, which may be smaller. What is
// bright already takes less of that. Without a picture the light comes over what is there. Only some software
// renderers do it, much faster than in a usual draw: false when nothing was drawn.
bool DrawLit(IDirect3DDevice9& device, IDirect3DTexture9* picture, IDirect3DTexture9& light);

// The first pixel of a target as it is now, its red in the lowest byte: draws that are on their way aren't
// waited for. In the game that is the picture before the last one, or the last. Only software renderers tell
// it.
std::optional<std::uint32_t> LookAtFirstPixel(IDirect3DTexture9& target);
