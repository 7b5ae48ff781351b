#pragma once

#include "engine/render/texture_holder.h"
#include "player/cabin.h"
#include "player/hologram_board.h"

class N5tSwitch;

// A cockpit whose instruments are a hologram, which flickers now and then. They are nodes of its model:
// hologram_board.h. The nodes "Roll" and "Tang" turn with the ship, about their Z, and switches are lamps.
class CabinaGolo final : public CabinaBase {
public:
    struct Kind {
        std::string model, imagesFolder;
        bool hasRadar;
    };
    CabinaGolo(ShipTarn& ship, const Kind& kind);

    void Update(float time, float strain) override;
    IDirect3DTexture9* GetCursor() const override { return cursor.get(); }
    bool ShowsRadar() const override { return board.HasRadar(); }
    float FindTop(float left, float right) const override;

private:
    void DrawModel(DWORD flags, DrawExtra extra) override;
    void DrawInstruments() override;
    void SetLamps();

    const TextureHolder cursor;
    N5tNode *const roll, *const pitch;
    const bool hasLines;
    HologramBoard board;

    struct Lamp {
        N5tSwitch* node;
        int type; // which line of the table
    };
    std::vector<Lamp> lamps;

    struct Flicker {
        float time = 0, length = 0, period = 10; // seconds; it begins steadily
        bool isOn = true;
        void Update(float seconds);
        bool IsFlickering() const { return time < length; }
    } flicker;
};
