/*
 * Declares the painter of the picture behind the menu.
 */
#pragma once

#include "content/make/painter.h"

Canvas PaintMenuSky();
