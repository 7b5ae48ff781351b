#pragma once

#include "engine/gui/window.h"

// Where windows put their texts. Fonts count in parts of the screen, windows in hundredths.

// Added to the places of all texts, in parts of the screen. For whoever draws panels elsewhere.
void N5wSetTextOffset(float x, float y);

// Back buffer / target while a GUI is drawn into a smaller render target, then 1, 1 again.
void N5wSetRenderScale(float x, float y);

// From parts of the back buffer to those of the scaled target, which fonts count in.
N5wPoint N5wGetTextScale();

// A point on the screen of windows, as a font takes it: with the text offset, in the scaled target.
N5wPoint N5wToTextPlace(const N5wPoint& position);
