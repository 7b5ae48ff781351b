#pragma once

#include "platform/graphics.h"

#include <vector>

namespace graphics {

D3DCAPS9 Capabilities(float largestPoint);

D3DDISPLAYMODE DesktopMode();
// The display's own modes, and sizes of 4:3 that presenting scales to the desktop.
std::vector<D3DDISPLAYMODE> DisplayModes(D3DFORMAT format);

// Asks the driver, with the context current.
void MeasureVideoMemory();

} // namespace graphics
