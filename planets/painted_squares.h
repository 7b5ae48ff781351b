#pragma once

#include "planets/planet_painter.h"

#include <string>

// Pictures of planets from the places where games have begun lately: the next one often begins there, too.
// Only the main thread may ask.

// Differs as soon as anything does that the pictures of a planet are painted from. The radius in kilometres.
std::string DescribePainted(const std::string& folder, const GroundMap& map, double radius);

// Null when there is none. It stays until the next one is kept.
const std::vector<std::uint32_t>* FindPaintedSquare(const std::string& planet,
                                                    const PlanetPainter::Square& square);
void KeepPaintedSquare(const std::string& planet, const PlanetPainter::Square& square,
                       const std::vector<std::uint32_t>& pixels);
