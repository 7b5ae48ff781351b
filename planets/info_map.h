#pragma once

#include "engine/render/texture_image.h"

#include <string>

class PlanetConstructor;

// What lies where on half the globe, which the other half repeats: the folder's "GlobalInfoMap.tga". Red is
// the height, of which the alpha has the finer half; green says where forests may stand. The first row is the
// south pole. A planet without such a file, or with a damaged one, gets the land that its number stands for.
TextureImage LoadInfoMap(const std::string& folder, const PlanetConstructor& constructor);
