#pragma once

#include "engine/render/render_targets.h"
#include "player/cabin.h"
#include "player/cabin_digits.h"
#include "player/cabin_panel.h"
#include "player/hologram.h"

class N5tSwitch;

// A cockpit whose instruments are a hologram, which flickers now and then. They stand at the node "Panel".
//
// The model may have instruments of its own: the nodes "Roll" and "Tang" turn with the ship, about their Z,
// and the switches "sh" and "P01" show other children while the gear is out and while the engines work.
// Digits and gauges (cabin_digits.h) stand on the panel in the place of its texts.
class CabinaGolo final : public CabinaBase {
public:
    CabinaGolo(ShipTarn& ship, const std::string& model, const std::string& imagesFolder);
    ~CabinaGolo() override;

    void Update(float time, float strain) override;
    IDirect3DTexture9* GetCursor() const override { return cursor.get(); }

private:
    void DrawModel() override;
    void DrawInstruments() override;

    const std::unique_ptr<CabinDigits> digits; // null without
    CabinPanel panel;
    const TextureHolder cursor;
    N5tNode *const place, *const roll, *const pitch;
    N5tSwitch *const gear, *const engines; // null without
    RenderTargetSet* picture = nullptr;    // of the instruments
    const bool hasLines;
    Hologram hologram;

    struct Flicker {
        float time = 0, length = 0, period = 0; // seconds
        bool isOn = true;
        void Update(float seconds);
        bool IsFlickering() const { return time < length; }
    } flicker;
};
