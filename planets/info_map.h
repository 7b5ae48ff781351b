#pragma once

#include "engine/render/texture_image.h"

#include <string>

class PlanetConstructor;

// What lies where on half the globe, which the other half repeats: the folder's "GlobalInfoMap.tga". The
// first row is the south pole. Red is the height; on a moon the alpha has its finer half. On a planet to land
// on green is land where it is more than the sea's part of the amplitude, and blue says where woods may stand
// (see GroundMap). A planet without such a file, or with a damaged one, gets the land that its number stands
// for.
TextureImage LoadInfoMap(const std::string& folder, const PlanetConstructor& constructor, bool isMoon);
