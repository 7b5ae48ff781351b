#pragma once

#include "engine/gui/strip.h"
#include "engine/render/render_targets.h"
#include "player/cabin_panel.h"

#include <memory>
#include <string>
#include <vector>

class N5tNode;
class N5tScene;
class ShipTarn;

// What the pilot sees of his own ship from inside. The model's origin is between his eyes; its node "Panel"
// says where the instruments are: their middle, and half of their width and height along its first two axes.
class CabinaGolo {
public:
    CabinaGolo(ShipTarn& ship, const std::string& model);
    ~CabinaGolo();

    void Update(float time, float strain); // it trembles, and what hangs there swings
    void Draw();             // in the ship's frame

    void AddScene(const N5String& model); // that a mission puts there
    void ClearScenes();

    CabinPanel panel;

private:
    // Hangs on a cord: its angles about three axes in radians, and how fast they change.
    struct Ornament {
        float angles[3] = {}, speeds[3] = {};
        void Swing(float x, float y, float time);
    };

    void DrawPanel();

    ShipTarn& ship;
    const std::unique_ptr<N5tScene> scene;
    std::vector<std::unique_ptr<N5tScene>> added;
    N5tNode* place = nullptr; // of the instruments
    N5tNode* ornamentNode = nullptr;
    Ornament ornament;
    N5mMatrix shake;
    RenderTargetSet* picture = nullptr; // of the instruments
    const EffectHolder effect;
    N5wStrip screen; // the instruments' place
};
