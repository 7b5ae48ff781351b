#pragma once

#include <cstddef>

class IDirect3DDevice9;

// Drivers make code for each kind of draw. For the first one of its kind on a machine that takes up to 200
// ms. Draws one of those that "Resources/Draws.txt" lists and this machine hasn't had, and nobody sees it.
// Gives how many are left whose shaders are loaded, with this one; 0 when nothing was to be drawn.
std::size_t PrepareNextDraw(IDirect3DDevice9& device);

// Software renderers begin only when they have to. Now they draw what they have been given until now, while
// the calling thread goes on.
void StartDraws(IDirect3DDevice9& device);
