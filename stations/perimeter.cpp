/*
 * Keeps a ring of beacons around an area, draws a beam and a lamp at each, and tells scripts when
 * a ship crosses the border. InitFromDescription brings the record's corners into the object's own
 * frame, and SetBeacons adds more along the sides. From then on Update moves beacons onto the
 * ground and compares where the ships are with the list of insiders. Beacons are relative to the
 * object, so StandUp must settle its orientation before they are used.
 */
#include "stations/perimeter.h"

#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "world/perimeter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr unsigned Batch = 200; // beams in one draw

// Corners of all beams: across, upwards, and the number.
const MeshData& Beams() {
    return GetSharedMesh(
        {"PerimeterLight", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLELIST, 2 * Batch, 1, [] {
             constexpr float width = 50, height = 1500; // metres
             std::vector<float> vertices;
             // Two triangles for each beam: x of 0 and 1 becomes -25 and 25 metres, y becomes 0
             // and 1500. The third number is the beam's place in the batch, like the index of its
             // foot in Render.
             for (unsigned beam = 0; beam < Batch; ++beam)
                 for (const auto& [x, y] : {std::pair{0, 1}, {1, 1}, {0, 0}, {1, 1}, {1, 0}, {0, 0}})
                     vertices.insert(vertices.end(), {(float(x) - 0.5f) * width, float(y) * height,
                                                      float(beam), float(x), float(y)});
             return vertices;
         }});
}

void PostCrossing(const char* type, const dmPerimeter& record, dmLocationObject& ship) {
    const N5cHandle event = MakeEvent(type);
    event.Member("name").Set(record.Event.CharPtr());
    event.Member("perimeter").Set(MakeObjectValue(const_cast<dmPerimeter*>(&record)));
    event.Member("ship").Set(MakeObjectValue(&ship));
    N5cVM::Instance()->PostEvent(event);
}

} // namespace

Perimeter::Perimeter(GameScene& game)
    : ArtificialObject(game)
    , effect(LoadEffect("PerimeterLight"))
    , texture(LoadEffectTexture("Resources\\Perimeter_Light.tga"))
    , lamps(game) {}

// ---- The record

// Orientations of records are those of the location, with Z up in their place. One that only turns about the
// location's axis turns the corners instead, before these are laid on the ground.
void Perimeter::StandUp() {
    constexpr float same = 0.9999f; // as a cosine
    const N5mQuaternion turn = GetOrientation();
    const N5mVector up = Normalized(GetPosition().ToFloat());
    // Nothing to do when z already points up, when the turn tilts the y axis and so is not about y
    // alone, or when there is no up. The cosine leaves about 0.8 degrees of play.
    if (ToWorld(turn, {0, 0, 1}).DotWith(up) > same || ToWorld(turn, {0, 1, 0}).y < same ||
        up.LengthSquared() == 0)
        return;
    // Close to the y axis the cross product would shrink to nothing, so z serves as east there.
    const N5mVector east = std::abs(up.y) < same ? Normalized(Cross(up, {0, 1, 0})) : N5mVector{0, 0, 1},
                    south = Cross(up, east);
    const auto lay = [&](const N5mVector& axis) {
        const N5mVector turned = ToWorld(turn, axis);
        return south * turned.x + up * turned.y + east * turned.z;
    };
    // The rows say where the object's x, y and z go: the record's z, x and y, in the order in
    // which InitFromDescription swaps the corners. A corner (100, 0, 50) becomes (50, 100, 0):
    // without a turn, 50 metres east and 100 south.
    SetOrientation(N5mQuaternion().FromMatrix({lay({0, 0, 1}), lay({1, 0, 0}), lay({0, 1, 0}), {}}));
}

void Perimeter::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    StandUp();
    UpdatePlacement(true);
    insiders.clear();
    awaited.clear();
    std::vector<N5mVector> corners;
    if (const auto* perimeter = dynamic_cast<const dmPerimeter*>(record)) {
        for (const N5mVector& point : perimeter->Points)
            corners.push_back({point.z, point.x, point.y});
        // Names alone, as the ships may not exist yet. Watch moves them to the insiders when they
        // turn up, without an event.
        for (const N5String& name : perimeter->Insiders)
            awaited.push_back(name);
    }
    SetBeacons(corners);
}

void Perimeter::SaveToDescription() {
    ArtificialObject::SaveToDescription();
    auto* const record = dynamic_cast<dmPerimeter*>(GetDescription());
    if (!record)
        return;
    record->Insiders.Clear();
    // Ships that have not turned up since loading are written again, or a second save would forget
    // them.
    for (const N5String& name : awaited)
        record->Insiders.Add(name);
    for (const LiveObjectPointer& ship : insiders)
        if (ship && ship->GetDescription())
            record->Insiders.Add(ship->GetDescription()->Name);
}

// ---- Beacons: one on each corner, and some in between

void Perimeter::SetBeacons(const std::vector<N5mVector>& corners) {
    constexpr float distance = 1000; // metres, at least
    beacons.clear();
    cornerBeacons.clear();
    nextBeacon = 0;
    placed = false;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const N5mVector side = corners[(i + 1) % corners.size()] - corners[i];
        cornerBeacons.push_back(beacons.size());
        beacons.push_back(corners[i]);
        // Rounded down, so that gaps do not fall below the distance: 3500 metres give 3 parts of
        // 1167, hence two beacons between the corners. Sides under 2000 metres get none.
        const int parts = static_cast<int>(std::min(side.Length() / distance, 1000.0f));
        for (int part = 1; part < parts; ++part)
            beacons.push_back(corners[i] + side * (static_cast<float>(part) / static_cast<float>(parts)));
    }
}

// The ground comes into being as somebody comes near: some look again in each frame.
void Perimeter::FollowGround() {
    constexpr std::size_t atOnce = 7;
    if (beacons.empty() || !game.starSystem || game.starSystem->Radius() <= 0)
        return;
    // The first pass places them all; later ones take up to 7 and go on where the last stopped.
    // With 70 beacons, each has its turn every tenth frame.
    const std::size_t count = std::exchange(placed, true) ? std::min(atOnce, beacons.size()) : beacons.size();
    for (std::size_t i = 0; i < count; ++i, nextBeacon = (nextBeacon + 1) % beacons.size())
        PutOnGround(beacons[nextBeacon]);
}

void Perimeter::PutOnGround(N5mVector& beacon) const {
    constexpr double foot = 10; // metres above the ground
    const double above = game.starSystem->Radius() * 1000.0 + 10000;
    TVector<double> up;
    TVector<double>::GetNormalized(up, GetPosition() + Widen(ToWorld(GetOrientation(), beacon)));
    // Measured downwards from 10 kilometres above the radius. With a radius of 1000 km and a
    // distance of 9800 metres, the ground is 1000200 metres from the centre and the beacon
    // 1000210. The direction stays, so repeated passes move it just up and down.
    const double height = above - game.starSystem->SurfaceDistance(up * above, nullptr) + foot;
    beacon = ToBody(GetOrientation(), (up * height - GetPosition()).ToFloat());
}

// ---- Who comes and goes

bool Perimeter::Contains(const LiveObject& ship) const {
    return std::ranges::any_of(insiders, [&](const LiveObjectPointer& one) { return one == &ship; });
}

// Seen from inside, the corners go once round.
bool Perimeter::Surrounds(const TVector<double>& place) const {
    constexpr float depth = 3000; // metres below it that still count
    const auto* const record = dynamic_cast<const dmPerimeter*>(GetDescription());
    const N5mVector at = ToBody(GetOrientation(), (place - GetPosition()).ToFloat());
    if (!record || cornerBeacons.empty() || at.z <= -depth || at.z >= record->Height)
        return false;
    float turned = 0;
    N5mVector before = beacons[cornerBeacons.back()] - at;
    for (const std::size_t corner : cornerBeacons) {
        const N5mVector next = beacons[corner] - at;
        // The signed angle between the lines to two neighbouring corners, in the ground plane.
        // Inside they add up to a full turn either way, four times 90 degrees in the middle of a
        // square; outside they cancel out. Half a turn tells the two apart.
        turned += std::atan2(before.x * next.y - before.y * next.x, before.x * next.x + before.y * next.y);
        before = next;
    }
    return std::abs(turned) > std::numbers::pi_v<float>;
}

void Perimeter::Watch(LiveObject& ship) {
    dmLocationObject* const record = ship.GetDescription();
    if (!record || record->kind != ObjectKind::Ship)
        return;
    // One that was inside when saved joins silently. If it is outside by now, the code below drops
    // it again and posts the exit.
    if (std::erase(awaited, record->Name) > 0 && !Contains(ship))
        insiders.emplace_back(&ship);
    const bool isInside = Surrounds(ship.GetPosition());
    if (isInside == Contains(ship))
        return;
    if (isInside)
        insiders.emplace_back(&ship);
    else
        std::erase_if(insiders, [&](const LiveObjectPointer& one) { return one == &ship; });
    // The cast to a reference would throw for a record of another class; Update checks that before
    // it watches any ship.
    PostCrossing(isInside ? "PerimeterEnter" : "PerimeterExit", dynamic_cast<dmPerimeter&>(*GetDescription()),
                 *record);
}

void Perimeter::Update() {
    ArtificialObject::Update();
    FollowGround();
    if (!dynamic_cast<dmPerimeter*>(GetDescription()))
        return;
    // Ships that are gone leave without an event, as they have no record left to put in it.
    std::erase_if(insiders, [](const LiveObjectPointer& ship) { return !ship || !ship->GetDescription(); });
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i)
        Watch(*AllCollection<LiveObject>::Array[i]);
}

// ---- Drawing

void Perimeter::DrawLamps() {
    constexpr float farthest = 40000; // metres
    constexpr int effectOfLamps = 5;
    if (!lamps.Show(static_cast<int>(beacons.size())))
        return;
    const TVector<double>& viewer = game.camera.worldPosition;
    for (std::size_t i = 0; i < beacons.size(); ++i)
        lamps.Set(static_cast<int>(i), true, beacons[i],
                  MeasureDistance(GetPosition(), GetOrientation(), beacons[i], viewer), effectOfLamps,
                  farthest);
}

void Perimeter::Render(DWORD flags, DrawExtra) {
    if (flags & DrawWithCallback || !IsVisible() || beacons.empty())
        return;
    DrawLamps();
    if (!effect)
        return;
    effect->SetTexture("LightTexture", texture);
    D3DXVECTOR4 feet[Batch];
    for (std::size_t first = 0; first < beacons.size(); first += Batch) {
        // 450 beacons take draws of 200, 200 and 50; the triangle count follows, so the mesh's
        // spare beams stay undrawn.
        const unsigned count = unsigned(std::min<std::size_t>(Batch, beacons.size() - first));
        for (unsigned i = 0; i < count; ++i)
            feet[i] = {beacons[first + i].x, beacons[first + i].y, beacons[first + i].z, 1};
        effect->SetVectorArray("Position", feet, count);
        DrawWithEffect(effect.get(), Beams(), 2 * count);
    }
    DevApplyStagePreset(0);
}
