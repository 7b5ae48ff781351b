#pragma once

#include "player/light_paint.h"

#include <vector>

class N5tScene;
class ShipTarn;

// The space around the ship as a ball. Its grid turns as the ship does: the equator is the horizon. In it
// lies the plane of the ship's wings; what is above or below it stands on a stalk.
class RadarBall {
public:
    static constexpr float Ranges[] = {3000, 10000, 30000}; // metres to the ball's edge

    // Any of them may be missing, and with it what it shows. They are no longer drawn with the model.
    struct Nodes {
        N5tNode *shell, *grid, *plane, *point, *stalk;
        float radius; // metres, in the model
    };
    explicit RadarBall(const Nodes& nodes);

    void Draw(const ShipTarn& ship) const; // round the origin of the current world matrix

private:
    struct Contact {
        N5mVector place;
        D3DCOLORVALUE colour;
    };
    std::vector<Contact> FindContacts(const ShipTarn& ship) const;
    void DrawContact(const Contact& contact) const;

    const Nodes nodes;
    const LightPaint sphere{"RadarSphere"}, points{"RadarPoint"}, lines{"RadarLine"};
};
