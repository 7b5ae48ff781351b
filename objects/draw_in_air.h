#pragma once

#include "engine/render/node.h"

class StaticObject;

// Draws a model that stands where the object does, in the haze of its location.
void DrawInAir(const StaticObject& object, N5tNode& model, DWORD flags, DrawExtra extra);
