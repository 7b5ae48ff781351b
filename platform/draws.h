#pragma once

class IDirect3DDevice9;

// Drivers make code for each kind of draw. For the first one of its kind on a machine that takes up to 200 ms.
// Draws one of those that "Resources/Draws.txt" lists and this machine hasn't had, and nobody sees it. False
// when there is none left whose shaders are loaded.
bool PrepareNextDraw(IDirect3DDevice9& device);
