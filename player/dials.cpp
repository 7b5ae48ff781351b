/*
 * Draws round instruments from flat boxes. AddBox and AddDisc only queue them, and each quads.Draw
 * puts out the queue with one picture, so the ring has to be drawn before boxes of the plain
 * picture are added. Sizes are parts of the target's height, so widths are divided by its aspect
 * to keep circles round.
 */
#include "player/dials.h"

#include "engine/gui/font.h"
#include "engine/render/texture_loading.h"
#include "objects/physics/body_frame.h"
#include "player/cabin_colours.h"
#include "player/ship_tarn.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace {

constexpr DWORD Wings = DevMakeColor(255, 235, 90, 255);

TextureHolder LoadPicture(const char* name) {
    return TextureHolder(LoadTextureFile((std::string("Models\\Cabin\\") + name + ".tga").c_str()));
}

// Asked at each use, since the dials may be drawn on targets of different shapes.
float GetAspect() {
    const N5fFont::ScreenSize target = N5fFont::GetScreenSize();
    return target.width / target.height;
}

} // namespace

Dials::Dials(const ShipTarn& ship)
    : ship(ship)
    , quads("Hud")
    , plain(LoadPicture("plain"))
    , ring(LoadPicture("ring")) {}

void Dials::AddBox(float x, float y, float width, float height, DWORD colour, float angle) {
    quads.Add({x, y, width, height / ScreenQuads::Aspect, angle, colour});
}

void Dials::AddDisc(float x, float y, float diameter, DWORD colour) {
    AddBox(x, y, diameter / GetAspect(), diameter, colour);
}

void Dials::DrawRing(float x, float y, float size) {
    AddDisc(x, y, size, BoardLine);
    quads.Draw(ring.get());
}

void Dials::DrawHorizon(float x, float y, float size) {
    DrawRing(x, y, size);
    // Up as the ship sees it: x and y tell how it rolls, z how it pitches.
    const N5mVector up = ToBody(ship.GetOrientation(), ship.GetLocalUp());
    const float level = std::hypot(up.x, up.y), roll = std::atan2(up.x, up.y);
    // Rounding may push z a little over 1, for which asin has no result. A pitch of 0.4 moves the
    // line by a quarter of the dial.
    const float pitch = std::asin(std::clamp(up.z, -1.0f, 1.0f)), down = 0.625f * pitch * size;
    // Flying straight up or down, the roll has no meaning, and beyond the rim there is no line to
    // show.
    if (level > 0.05f && std::abs(down) < size / 2) {
        // The chord of the disc at this height: for size 1 and 0.3 down it is 0.8, which is then
        // cut to 0.7.
        const float width = 2 * std::sqrt(size * size / 4 - down * down);
        // Turned about its own middle, which the quads do in pixels.
        AddBox(x + std::sin(roll) * down / GetAspect(), y + std::cos(roll) * down,
               std::min(width, 0.7f * size) / GetAspect(), 0.02f * size, BoardText, -roll);
    }
    for (const float side : {-1.0f, 1.0f}) // the ship's wings
        AddBox(x + side * 0.148f * size / GetAspect(), y, 0.114f * size / GetAspect(), 0.023f * size, Wings);
    quads.Draw(plain.get());
}
