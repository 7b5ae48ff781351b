/*
 * Draws the ball of the radar from five nodes of a model, which stay switched off except while one
 * of them is drawn. For each picture the living objects are filtered, turned into the ship's frame
 * and scaled to the ball. Each then becomes a stalk from the plane and a point at its end.
 */
#include "player/radar_ball.h"

#include "engine/core/cross.h"
#include "engine/render/device.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>

namespace {

// Indexed by Hostility, which is clamped first: a 5 is shown in the red of 2.
constexpr D3DCOLORVALUE ContactColours[] = {{1, 0.92f, 0.35f, 1}, {0.35f, 1, 0.43f, 1}, {1, 0.31f, 0.24f, 1}};

bool IsOnRadar(const LiveObject& object, const ShipTarn& ship) {
    const dmLocationObject* const record = object.GetDescription();
    const auto* const other = dynamic_cast<const DynamicShip*>(&object);
    return record && (record->flags != 0 || record->ShowInHud) && &object != &ship &&
           !(other && other->IsStealthed());
}

// From a space whose Z is up into the ship's frame. Y points north.
N5mMatrix GetHorizon(const ShipTarn& ship) {
    const N5mVector up = ship.GetLocalUp();
    // When up is almost along Y the cross product would vanish, so Z serves as north.
    const N5mVector north = std::abs(up.y) < 0.999f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1};
    N5mMatrix horizon;
    horizon.z = up;
    N5mVector::Normalize(horizon.x, Cross(north, up));
    // North needn't be at a right angle to up, so Y is made anew from the other two axes.
    horizon.y = Cross(up, horizon.x);
    for (const unsigned axis : {0u, 1u, 2u})
        horizon.Row(axis) = ToBody(ship.GetOrientation(), horizon.Row(axis));
    return horizon;
}

} // namespace

RadarBall::RadarBall(const Nodes& nodes)
    : nodes(nodes) {
    for (N5tNode* const node : {nodes.shell, nodes.grid, nodes.plane, nodes.point, nodes.stalk})
        if (node)
            node->enabled = 0;
    // They stand wherever the contact is, not where the model has them.
    for (N5tNode* const node : {nodes.shell, nodes.grid, nodes.plane, nodes.point, nodes.stalk})
        if (N5mMatrix* const place = node ? node->GetLocalMatrix() : nullptr)
            place->t = {};
}

std::vector<RadarBall::Contact> RadarBall::FindContacts(const ShipTarn& ship) const {
    std::vector<Contact> contacts;
    const auto& all = AllCollection<LiveObject>::Array;
    for (std::uint32_t i = 0; i < all.Count(); ++i) {
        const LiveObject& object = *all[i];
        if (!IsOnRadar(object, ship))
            continue;
        // The positions are subtracted before the change to float, so only the difference is
        // rounded. At a range of 10000, an object 5000 metres away gets a length of 0.5 and lands
        // halfway to the edge.
        const N5mVector way =
            ToBody(ship.GetOrientation(), (object.GetPosition() - ship.GetPosition()).ToFloat()) *
            (1 / Ranges[ship.radarRange]);
        if (way.Length() < 1)
            contacts.push_back(
                {way * nodes.radius, ContactColours[std::clamp(object.GetDescription()->Hostility, 0, 2)]});
    }
    return contacts;
}

static void DrawIn(const N5mMatrix& place, const LightPaint& paint, N5tNode* node,
                   const LightPaint::Look& look = {}) {
    if (!node)
        return;
    DevPushWorldMatrix(place, 1);
    node->enabled = 1;
    paint.Draw(*node, look);
    node->enabled = 0;
    DevPopWorldMatrix();
}

void RadarBall::DrawContact(const Contact& contact) const {
    constexpr float unit = 100; // a stalk in the model is a centimetre long
    N5mMatrix stretched;
    // A contact 0.02 high stretches the stalk of 0.01 by 2. A negative height turns it over, so
    // that it hangs from the plane.
    stretched.Scaling(1, contact.place.y * unit, 1).t = {contact.place.x, 0, contact.place.z};
    LightPaint::Look look{contact.colour};
    look.colour.a = contact.place.y < 0 ? 0.6f : 0.85f;
    DrawIn(stretched, lines, nodes.stalk, look);
    look.colour.a = 1;
    DrawIn(N5mMatrix().Translation(contact.place), points, nodes.point, look);
}

// From below to above: the eye is above the plane.
void RadarBall::Draw(const ShipTarn& ship) const {
    // When the navigation system fails the ball is still drawn, but empty.
    const std::vector<Contact> contacts =
        ship.IsSystemWorking(NavigationSystem) ? FindContacts(ship) : std::vector<Contact>();
    DrawIn({}, sphere, nodes.shell);
    DrawIn(GetHorizon(ship), sphere, nodes.grid);
    for (const Contact& contact : contacts)
        if (contact.place.y < 0)
            DrawContact(contact);
    // The plane is drawn over the contacts below it and under the others. A height of exactly 0
    // belongs to the second group, so no contact is drawn twice.
    DrawIn({}, sphere, nodes.plane);
    for (const Contact& contact : contacts)
        if (contact.place.y >= 0)
            DrawContact(contact);
}
