#pragma once

#include "effects/emblems.h"
#include "ships/ship.h"

#include <optional>

struct dmShipEmblem;

// What the ship's description paints on its hull.
class ShipEmblems {
public:
    explicit ShipEmblems(Ship& ship)
        : ship(ship) {}

    void BindModel(N5tNode* model); // null: there is none any more
    void Update();                  // puts them on, once the model is there
    void PutOn();                   // all of them, anew

    // One that has changed or gone in the description.
    void PutOn(const dmShipEmblem& emblem);
    void TakeOff(int group, int place);

    // Around drawing the model, which all ships of the type share.
    void Prepare();
    void Restore();

private:
    Ship& ship;
    std::optional<Emblems> emblems; // with a model
    bool arePending = false;
};

// For all ships, after a reset of the device.
void UpdateAllShipEmblems();
