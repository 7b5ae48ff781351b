#pragma once

#include "content/make/pictures.h"
#include "engine/core/vector.h"

Colour PaintGas(const N5mVector& way); // of the sky, in a direction of unit length
