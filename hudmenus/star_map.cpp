/*
 * Shows a map in three modes: a picture of the galaxy, a picture of the star system, or a chart
 * which the mouse can move and zoom. Open loads both pictures for the player's present location
 * and hands them on through SetMode, which shows or hides the picture lying over the chart.
 * DrawChart paints the chart into a render target of its own and makes that the window's texture,
 * so it has to run before the windows are drawn.
 */
#include "hudmenus/star_map.h"

#include "engine/core/ini_cache.h"
#include "engine/gui/font.h"
#include "engine/render/render_target_scope.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "world/location.h"
#include "world/location_system.h"

#include <algorithm>
#include <cmath>

namespace {

RenderTargetSet* MakeView(const N5wRectangle& place) {
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    const auto pixels = [](float percent, float whole) {
        // A place 50 per cent wide on a screen of 1920 gives 960 pixels. A tiny place still gets
        // one, since a texture cannot have a side of zero.
        return std::max(static_cast<UINT>(std::lround(percent * whole / 100)), 1u);
    };
    return AcquireRenderTargets(pixels(place.Width(), screen.width), pixels(place.Height(), screen.height),
                                TextureA8R8G8B8, 1, 0);
}

} // namespace

Map::Map(RunningGame& game, N5fFont& font, const N5wRectangle& place)
    : N5wTextureText(0, "Map", place, {0, 1, 0, 1}, nullptr) // a target begins with its first row
    , game(game)
    , font(font)
    , chart(game)
    , picture(new N5wTextureText(0, "TextureText", {0, place.Width(), 0, place.Height()}, N5wWholeTexture,
                                 nullptr))
    , arrow(new N5wTextureText(0, "Own place", {}, N5wWholeTexture,
                               pictures.GetAs("Models/Map/Objects/Ship.tga", 0, 1, "./")))
    , view(MakeView(place)) {
    AddChild(picture);
    picture->AddChild(arrow);
}

Map::~Map() {
    if (view)
        ReleaseRenderTargets(view);
}

IDirect3DTexture9* Map::LoadPicture(const char* section, std::string_view key) {
    std::string file;
    IniGetString(file, "./map.ini", section, key);
    // Null makes SetMode hide the picture.
    return file.empty() ? nullptr : pictures.GetAs(file.c_str(), 0, 1, "./");
}

void Map::Open() {
    const dmLocation* const location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    galaxy = LoadPicture("Global", "GlobalStars");
    starSystem =
        location && location->system ? LoadPicture("Systems", location->system->Name.View()) : nullptr;
    chart.Open();
    // The mode stays as it was, but this puts the new textures and the arrow in place.
    SetMode(mode);
}

void Map::SetMode(int newMode) {
    mode = newMode;
    picture->textures[0] = mode == Galaxy ? galaxy : starSystem;
    mode != Planet && picture->textures[0] ? picture->Show() : picture->Hide();
    PointAtPlayer();
    hand = Nothing;
}

// From below, where no names stand.
void Map::PointAtPlayer() {
    const dmLocation* const location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    std::string place = location && location->system ? std::string(location->system->Name) : "";
    // The galaxy's keys are the system's name with X or Y; the system's picture needs the location
    // too, as in "A.BX" and "A.BY".
    if (mode == System && location)
        place += "." + std::string(location->Name);
    N5wPoint at;
    if (!IniGetFloat(at.x, "./map.ini", "Places", place + "X") ||
        !IniGetFloat(at.y, "./map.ini", "Places", place + "Y"))
        return arrow->Hide();
    // The factor 4/3 makes the arrow square on a 4:3 screen: 3 per cent of 800 and 4 per cent of
    // 600 are both 24 pixels.
    constexpr float width = 3, height = width * 4 / 3, away = 2.5f; // per cent of the screen
    const N5wRectangle& size = picture->GetRectangle();
    const float x = at.x * size.Width(), top = at.y * size.Height() + away;
    arrow->SetRectangle({x - width / 2, x + width / 2, top, top + height});
    arrow->Show();
}

void Map::DrawChart() {
    if (!view)
        return;
    {
        const RenderTargetScope target(*view->Own(0));
        DevClear(ClearTarget, DevMakeColor(0, 0, 0, 255));
        DevApplyStagePreset(0);
        DevSetDepthTest(0);
        chart.Draw(font);
        DevSetDepthTest(1);
    }
    textures[0] = view->Own(0); // another one after a reset of the device
}

// ---- The mouse

void Map::OnMouseMove(float x, float y) {
    // Dragging passes on the movement as a share of the window: 10 in a window 50 wide is 0.2.
    // Zooming by 1 downwards gives the factor 1.2; 5 upwards would give zero, hence the lower
    // limit.
    if (hand == Dragging)
        chart.Move((x - last.x) / GetRectangle().Width(), (y - last.y) / GetRectangle().Height());
    else if (hand == Zooming)
        chart.Zoom(std::max(1 + 0.2f * (y - last.y), 0.1f));
    // Kept up without a button too, so that a drag starts from where the mouse is and does not
    // jump.
    last = {x, y};
}
void Map::OnMouseLeave(float, float) { hand = Nothing; }
void Map::OnLeftButtonDown(float, float) {
    if (mode == Planet && hand == Nothing)
        hand = Dragging;
}
void Map::OnRightButtonDown(float, float) {
    if (mode == Planet && hand == Nothing)
        hand = Zooming;
}
void Map::OnLeftButtonUp(float, float) {
    // Releasing the left button must not end a zoom held by the right one.
    if (hand == Dragging)
        hand = Nothing;
}
void Map::OnRightButtonUp(float, float) {
    if (hand == Zooming)
        hand = Nothing;
}

int Map::OnMouseWheel(int delta) {
    // The factors cancel out, 1.25 * 0.8 = 1, so a step back undoes a step forward.
    if (mode == Planet && delta != 0) // a smooth wheel begins with parts of one
        chart.Zoom(delta > 0 ? 1.25f : 0.8f);
    return 1;
}
