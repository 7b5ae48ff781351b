#pragma once

#include "engine/render/render_targets.h"
#include "player/cabin.h"
#include "player/cabin_panel.h"
#include "player/hologram.h"

// A cockpit whose instruments are a hologram, which flickers now and then. They stand at the node "Panel".
class CabinaGolo final : public CabinaBase {
public:
    CabinaGolo(ShipTarn& ship, const std::string& model);
    ~CabinaGolo() override;

    void Update(float time, float strain) override;

private:
    void DrawInstruments() override;

    CabinPanel panel;
    N5tNode* const place;
    RenderTargetSet* picture = nullptr; // of the instruments
    const bool hasLines;
    Hologram hologram;

    struct Flicker {
        float time = 0, length = 0, period = 0; // seconds
        bool isOn = true;
        void Update(float seconds);
        bool IsFlickering() const { return time < length; }
    } flicker;
};
