#pragma once

#include "engine/gui/texture_window.h"
#include "engine/render/render_targets.h"
#include "engine/render/texture_cache.h"
#include "hudmenus/map_chart.h"

// Pictures of the galaxy and the star system, and the chart of the planet, which the mouse moves and zooms.
class Map final : public N5wTextureText {
public:
    Map(RunningGame& game, N5fFont& font, const N5wRectangle& place);
    ~Map() override;

    enum Mode { Galaxy, System, Planet };
    void SetMode(int newMode);
    int GetMode() const { return mode; }

    void Open();      // where the player is now
    void DrawChart(); // before the windows are drawn

    void OnMouseMove(float x, float y) override;
    void OnMouseLeave(float x, float y) override;
    void OnLeftButtonDown(float x, float y) override;
    void OnLeftButtonUp(float x, float y) override;
    void OnRightButtonDown(float x, float y) override;
    void OnRightButtonUp(float x, float y) override;
    int OnMouseWheel(int delta) override;

private:
    IDirect3DTexture9* LoadPicture(const char* section, std::string_view key);
    void PointAtPlayer();

    RunningGame& game;
    N5fFont& font;
    MapChart chart;
    TextureCache pictures;
    IDirect3DTexture9 *galaxy = nullptr, *starSystem = nullptr;
    N5wTextureText* const picture; // over the chart
    N5wTextureText* const arrow;   // on the picture, at where the player is
    RenderTargetSet* const view;
    int mode = Galaxy;
    enum { Nothing, Dragging, Zooming } hand = Nothing; // by the left and the right button
    N5wPoint last = {0, 0};                             // of the mouse
};
