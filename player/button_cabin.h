#pragma once

#include "engine/render/render_targets.h"
#include "engine/render/texture_holder.h"
#include "player/cabin.h"
#include "player/dials.h"

#include <string>

// A cockpit with buttons and screens instead of the menu's drawers: the mouse presses them while it points.
// Each is seen where its node is, on its mesh if it has one. When none has a mesh, all lie on a board, the
// node "Panel". A small screen unfolds beside the window while somebody is on the phone.
class CabinaHud final : public CabinaBase {
public:
    CabinaHud(ShipTarn& ship, const std::string& model, const std::string& imagesFolder);
    ~CabinaHud() override;

    void Update(float time, float strain) override;

    bool ShowsMenu() const override { return picture != nullptr; }
    bool ShowsCaller() const override { return caller != nullptr; }
    float GetCallerBottom() const override;
    float FindTop(float left, float right) const override;
    bool Press() override;
    void LetGo() override;
    bool Scroll(int rows) override;

private:
    static constexpr int ButtonCount = 15, None = -1;

    using Places = std::vector<std::pair<std::string, CabinPlace*>>; // of instruments, by their nodes
    void LayOutBoard(const Places& places);
    void LayOutMeshes(const Places& places);
    bool FindCursor(float& x, float& y) const; // in the picture; false while the mouse steers
    int FindButton() const;                    // under the cursor
    void Send(int button) const;

    void DrawModel(DWORD flags, DrawExtra extra) override;
    void DrawInstruments() override;
    void DrawButtons();
    void DrawLabels() const;
    void DrawSystems() const;
    void DrawTargets();
    void DrawFlight() const;
    void DrawWeapons() const;
    struct Cell {
        std::string text;
        DWORD colour = 0;
    };
    struct Row {
        Cell name, value; // at both ends
    };
    int CountRows(const CabinPlace& place) const; // for which there is room
    // In smaller letters where there is too little room beside each other.
    void WriteRows(const CabinPlace& place, const std::vector<Row>& rows) const;

    N5mMatrix GetCallerStand() const;

    RenderTargetSet* picture = nullptr; // of all instruments
    std::vector<Face> faces;            // that show it
    N5wStrip strip, callerFace;
    N5tNode* const screen;     // that unfolds
    N5tNode* const caller;     // whose head is seen on it
    N5mMatrix callerStand;     // on the screen
    const N5tNode* const lamp; // lights all that the sun doesn't reach
    std::array<CabinPlace, ButtonCount> buttons;
    CabinPlace systems, targets, flight, weapons, dial;

    Dials dials;
    ScreenQuads quads;
    enum Look { Out, Over, Pressed, Down, LookCount }; // Down: what it stands for is chosen
    std::array<TextureHolder, LookCount> looks;
    int held = None;     // of those that act when they are let go
    int firstTarget = 0; // the row of the list on top
    float folded = 1;    // of the screen: 0 is open
};
