#pragma once

#include "engine/render/texture_holder.h"
#include "player/cabin.h"
#include "windows/screen_quads.h"

#include <map>
#include <memory>
#include <string_view>
#include <vector>

class ShipTarn;

// What a cockpit shows on nodes of its own, each of which is one digit, one unit or one gauge.
struct CabinReadings {
    float speed = 0; // metres a second
    bool hasGround = false;
    float altitude = 0;                 // metres
    double latitude = 0, longitude = 0; // radians, east from 0 to a whole turn
    // From 0 to 1
    float planetaryThrust = 0, orbitalThrust = 0, energy = 1, fuel = 1, oxygen = 1, shield = 1;
};

// Which cell of its picture a node shows: eight in a row, counted from the left upper corner. Nodes that show
// nothing are left out.
struct CabinCell {
    enum Picture { Digits, Thrust, Level, PictureCount } picture;
    const char* node;
    int cell;
};
std::vector<CabinCell> FindCells(const CabinReadings& readings);

// Digits and gauges on the board of a cockpit that has nodes for them.
class CabinDigits {
public:
    // Null when a picture is missing.
    static std::unique_ptr<CabinDigits> Make(const ShipTarn& ship, const CabinaBase& cabin,
                                             const std::string& imagesFolder);

    void Draw(); // over the whole of the current target

private:
    CabinDigits(const ShipTarn& ship, const CabinaBase& cabin, const std::string& imagesFolder);

    CabinReadings Read() const;
    const CabinPlace& GetPlace(const char* node);
    void NameGauges();

    const ShipTarn& ship;
    const CabinaBase& cabin;
    std::map<std::string_view, CabinPlace> places;
    std::array<TextureHolder, CabinCell::PictureCount> pictures;
    ScreenQuads quads;
};
