#include "player/dials.h"

#include "engine/gui/font.h"
#include "engine/render/texture_loading.h"
#include "objects/physics/body_frame.h"
#include "player/cabin_colours.h"
#include "player/ship_tarn.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace {

constexpr DWORD Faint = DevMakeColor(60, 200, 215, 70);
constexpr DWORD SideColours[] = {DevMakeColor(255, 235, 90, 255), DevMakeColor(90, 255, 110, 255),
                                 DevMakeColor(255, 80, 60, 255)};

TextureHolder LoadPicture(const char* name) {
    return TextureHolder(LoadTextureFile((std::string("Models\\Cabin\\") + name + ".tga").c_str()));
}

float GetAspect() {
    const N5fFont::ScreenSize target = N5fFont::GetScreenSize();
    return target.width / target.height;
}

bool IsSeen(const LiveObject& object, const ShipTarn& ship) {
    const dmLocationObject* const record = object.GetDescription();
    const auto* const other = dynamic_cast<const DynamicShip*>(&object);
    return record && (record->flags != 0 || record->ShowInHud) && &object != &ship &&
           !(other && other->IsStealthed());
}

} // namespace

Dials::Dials(const ShipTarn& ship)
    : ship(ship)
    , quads("Hud")
    , plain(LoadPicture("plain"))
    , ring(LoadPicture("ring"))
    , dot(LoadPicture("dot")) {}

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

// What is higher or lower stands on a line.
void Dials::DrawRadar(float x, float y, float size) {
    AddDisc(x, y, size / 2, Faint);
    DrawRing(x, y, size);
    if (!ship.IsSystemWorking(NavigationSystem))
        return;
    struct Contact {
        float x, y, height;
        DWORD colour;
    };
    std::vector<Contact> contacts;
    const auto& all = AllCollection<LiveObject>::Array;
    for (std::uint32_t i = 0; i < all.Count(); ++i) {
        const LiveObject& object = *all[i];
        if (!IsSeen(object, ship))
            continue;
        const N5mVector way =
            ToBody(ship.GetOrientation(), (object.GetPosition() - ship.GetPosition()).ToFloat()) *
            (1 / Ranges[ship.radarRange]);
        if (way.Length() < 0.95f)
            contacts.push_back({x + way.x * size / 2 / GetAspect(), y - way.z * size / 2, way.y * size / 2,
                                SideColours[std::clamp(object.GetDescription()->Hostility, 0, 2)]});
    }
    for (const Contact& contact : contacts)
        AddBox(contact.x, contact.y - contact.height / 2, 0.002f, std::abs(contact.height), contact.colour);
    quads.Draw(plain.get());
    const float mark = 0.0625f * size;
    for (const Contact& contact : contacts)
        AddDisc(contact.x, contact.y - contact.height, mark, contact.colour);
    AddDisc(x, y, mark, BoardText);
    quads.Draw(dot.get());
}

void Dials::DrawHorizon(float x, float y, float size) {
    DrawRing(x, y, size);
    const N5mVector up = ToBody(ship.GetOrientation(), ship.GetLocalUp());
    const float level = std::hypot(up.x, up.y), roll = std::atan2(up.x, up.y);
    const float pitch = std::asin(std::clamp(up.z, -1.0f, 1.0f)), down = 0.625f * pitch * size;
    if (level > 0.05f && std::abs(down) < size / 2) {
        const float width = 2 * std::sqrt(size * size / 4 - down * down);
        // Turned about its own middle, which the quads do in pixels.
        AddBox(x + std::sin(roll) * down / GetAspect(), y + std::cos(roll) * down,
               std::min(width, 0.7f * size) / GetAspect(), 0.02f * size, BoardText, -roll);
    }
    for (const float side : {-1.0f, 1.0f}) // the ship's wings
        AddBox(x + side * 0.148f * size / GetAspect(), y, 0.114f * size / GetAspect(), 0.023f * size,
               SideColours[0]);
    quads.Draw(plain.get());
}
