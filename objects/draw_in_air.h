#pragma once

#include "engine/render/node.h"

class LiveObject;

// Draws a model that stands where the object does, in the haze of its location.
void DrawInAir(const LiveObject& object, N5tNode& model, DWORD flags, DrawExtra extra);
