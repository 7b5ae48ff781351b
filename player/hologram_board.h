#pragma once

#include "engine/core/matrix.h"
#include "player/light_paint.h"
#include "player/radar_ball.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

class N5tScene;

// The instruments of a cockpit: those nodes of its model that are light in the air. What the model lacks
// isn't shown, and nothing else goes with it.
class HologramBoard {
public:
    HologramBoard(const ShipTarn& ship, const N5tScene& model, bool hasRadar);

    void Draw(float lines); // in the cockpit's frame; how strong its lines are, from 0 to 1
    bool HasRadar() const { return radar.has_value(); }

private:
    struct Part {
        N5tNode* node;
        N5mMatrix stand; // of its parent in the cockpit
    };
    void ShowReadings();
    const int* FindCell(const N5tNode* mesh) const; // null: it shows its whole picture

    const ShipTarn& ship;
    std::vector<Part> parts;
    std::unordered_map<std::string_view, N5tNode*> instruments; // each of which is one cell, by its name
    std::unordered_map<const N5tNode*, int> cells;              // that they show now
    const N5tNode* const radarPane;                             // what the ball hangs in
    N5mMatrix radarStand;
    std::optional<RadarBall> radar;
    const LightPaint paint{"CabinaPanel"};
};
