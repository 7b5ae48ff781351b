#pragma once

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
CabinReadings ReadCabin(const ShipTarn& ship);
float ReadHull(const ShipTarn& ship); // with its armour: 1 is whole, 0 breaks

// Which cell of its picture a node shows: eight in a row, counted from the left upper corner. Nodes that show
// nothing are left out.
struct CabinCell {
    const char* node;
    int cell;
};
std::vector<CabinCell> FindCells(const CabinReadings& readings);
std::vector<const char*> ListCellNodes(); // all that there are
