/*
 * Draws a ring that ships fly through, tells whether a path crosses it, and takes damage for it.
 * InitFromDescription reads the mirror axis, the radius and the turn of the linked gate;
 * CreateShadow then finds the model's moving nodes and loads the pictures that the drawing methods
 * use, until ReleaseShadow drops them. Render draws the ring, its mirrored half and the portal,
 * RenderEffects the swirl over it, and RenderTransparent the see-through parts of both halves. The
 * drawing methods change node matrices and device states that others share, so what they change
 * has to be put back in the same call.
 */
#include "stations/gates.h"

#include "effects/drawing.h"
#include "effects/mega_explosion.h"
#include "engine/render/material.h"
#include "engine/render/resource_cache.h"
#include "engine/render/state_scope.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/object_loading.h"
#include "objects/physics/body_frame.h"
#include "platform/files.h"
#include "platform/graphics.h"
#include "world/gate.h"
#include "world/location.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <optional>

Gates::Gates(GameScene& game)
    : ArtificialObject(game)
    , SolidBody(static_cast<ArtificialObject&>(*this)) {}

std::string Gates::GetMapFile(std::string_view gate) {
    return StaysInFolder(gate) ? "Resources\\GateMaps\\" + std::string(gate) + ".dds" : "";
}

void Gates::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    const auto* gate = dynamic_cast<const dmGate*>(record);
    if (!gate)
        return;
    // Only the first letter counts, in either case. An empty axis or an unknown letter ends up as
    // Z.
    const char axis = gate->MirrorAxis.IsEmpty() ? 'z' : gate->MirrorAxis.View()[0];
    const bool x = axis == 'x' || axis == 'X', y = axis == 'y' || axis == 'Y';
    // One factor is -1: "x" gives (-1, 1, 1), "z" gives (1, 1, -1). A single negative factor turns
    // the winding of triangles round, so whoever draws with this matrix must also reverse the
    // culling.
    mirror = ScalingMatrix(x ? -1 : 1, y ? -1 : 1, x || y ? 1 : -1);
    ringRadius = gate->RingRadius;
    // Not while it loads: the world's lists are the main thread's.
    const dmWorld* const world = gate->location ? gate->location->world : nullptr;
    // A gate without a link, or whose link names no object, leaves toOtherSide as it was.
    const N5String* const link = world ? world->FindGateLink(gate->Name.View()) : nullptr;
    if (const dmLocationObject* const exit = link ? world->FindObject(*link) : nullptr)
        exit->Orientation.ToMatrix(toOtherSide);
}

// The world's script knows where it stood at first. Once its location has turned, saved games must know
// better.
void Gates::Update() {
    ArtificialObject::Update();
    dmLocationObject* const record = GetDescription();
    if (record && !IsBeingRemoved() && GetLocationTurn() != 0)
        record->NeedSave = 1;
}

// ---- The model

void Gates::CreateShadow() {
    N5tNode* const model = GetModelNode();
    const auto* record = dynamic_cast<const dmGate*>(GetDescription());
    if (!model || !record)
        return;
    // A node without a local matrix counts as not found, because the drawing methods write through
    // GetLocalMatrix() without asking.
    const auto find = [model](const char* name) {
        N5tNode* node = model->FindByName(name);
        return node && node->GetLocalMatrix() ? node : nullptr;
    };
    cone = find("Cone01");
    box = find("Box01");
    mirrorGroup = find(record->MirrorGroup.CharPtr());
    const N5String texture = GetPathFolder(modelName.View()) + N5String("embm.tga");
    // The store lends this texture, so ReleaseShadow has to give it back there.
    swirl = GetModelStore()->AcquireTexture(texture.CharPtr());

    const dmWorld* const world = record->location ? record->location->world : nullptr;
    const N5String* const link = world ? world->FindGateLink(record->Name.View()) : nullptr;
    if (!link)
        return;
    // It stays null if the picture can't be read. DrawPortal then shows the cone's own texture,
    // without the other side.
    IDirect3DCubeTexture9* loaded = nullptr;
    D3DXCreateCubeTextureFromFile(DevGetDevice(), GetMapFile(link->View()).c_str(), &loaded);
    otherSide = graphics::Held<IDirect3DCubeTexture9>::Adopt(loaded);
}

void Gates::ReleaseShadow() {
    if (ResourceCache* store = GetModelStore())
        store->ReleaseTexture(swirl);
    swirl = nullptr;
    otherSide = {};
    // They point into the model. With cone null HasPortal() is false, and Render falls back to the
    // plain drawing of the base class.
    cone = box = mirrorGroup = nullptr;
}

// ---- Drawing

namespace {

constexpr float PortalTurn = 0.1f, BoxTurn = 1, SwirlTurn = 0.2333f; // radians per second

// Draws a node as if it stood alone in this matrix.
void DrawAlone(N5tNode& node, const N5mMatrix& place, DWORD flags, DrawExtra extra) {
    // The node must have a local matrix. Callers pass a place that already includes the parents'
    // transforms, and the old matrix has to return, as the rest of the model is drawn with it.
    N5mMatrix& local = *node.GetLocalMatrix();
    const N5mMatrix before = std::exchange(local, place);
    node.Draw(flags, extra);
    local = before;
}

N5mMatrix FindCamera() { // as it stands to the gate
    // This depends on the world transform that the device holds at the call, which must be the
    // gate's. The translation of the result is the viewer's place in the gate's own axes.
    N5mMatrix world, view;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    return Inverse(world * view);
}
N5mVector FindViewer() { return FindCamera().t; }

// Ways to places of the portal, as a lens turns them that is the stronger the farther away one is: the way to
// its middle stays, and who stands in it sees what he would see if there were nothing.
N5mMatrix LookThroughLens(const N5mVector& middle) {
    // With the middle 1000 metres away, wider is 2: offsets square to the way there become three
    // times as long, those along it keep their length. At 500 metres they only double. Taking at
    // least one metre as the distance avoids a division by zero in the middle itself.
    constexpr float strength = 1 / 500.f; // a metre
    const float distance = std::max(middle.Length(), 1.0f), wider = strength * distance;
    const N5mVector way = middle * (1 / distance);
    const auto row = [&](const N5mVector& axis, float part) {
        return axis * (1 + wider) - way * (wider * part);
    };
    return {row({1, 0, 0}, way.x), row({0, 1, 0}, way.y), row({0, 0, 1}, way.z), {}};
}

// The second argument is the result of the stage before, so D3DTOP_SELECTARG2 passes that on
// unchanged. Whoever needs other arguments must set them after this call, which overwrites them.
void SetStage(DWORD stage, DWORD colour, DWORD alpha, DWORD first = D3DTA_TEXTURE) {
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetTextureStageState(stage, D3DTSS_COLOROP, colour);
    device.SetTextureStageState(stage, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    device.SetTextureStageState(stage, D3DTSS_COLORARG2, D3DTA_CURRENT);
    device.SetTextureStageState(stage, D3DTSS_ALPHAOP, alpha);
    device.SetTextureStageState(stage, D3DTSS_ALPHAARG1, first);
    device.SetTextureStageState(stage, D3DTSS_ALPHAARG2, D3DTA_CURRENT);
}

} // namespace

// The first child is needed too: DrawCone binds its streams and DrawPortal reads its material.
bool Gates::HasPortal() const { return !IsInstantiating() && cone && cone->firstChild && mirrorGroup; }

void Gates::Render(DWORD flags, DrawExtra extra) {
    if (!HasPortal())
        return ArtificialObject::Render(flags, extra);
    if (!IsVisible())
        return;
    // The cone must not appear with the rest of the model. It's enabled again before DrawPortal,
    // which draws it by itself with its own stages.
    cone->enabled = 0;
    DrawFrame(flags, extra);
    cone->enabled = 1;
    DrawMirrored(flags, extra);
    if (!(flags & DrawWithCallback))
        DrawPortal();
}

void Gates::DrawFrame(DWORD flags, DrawExtra extra) const {
    if (!box)
        return GetModelNode()->Draw(flags, extra);
    N5mMatrix& local = *box->GetLocalMatrix();
    const N5mMatrix before = local;
    // The turn comes first in the product, so the box spins about its own Z before it is put in
    // its place. The angle follows from the whole game time, 10 radians after 10 seconds, so the
    // matrix has to be restored or the turns would add up.
    local = RotationZMatrix(BoxTurn * game.clock.gameTime) * before;
    GetModelNode()->Draw(flags, extra);
    local = before;
}

void Gates::DrawMirrored(DWORD flags, DrawExtra extra) const {
    DevSetRenderState(StateCull, D3DCULL_CCW);
    // The mirror stands between the group's own matrix and its parent's, so the half is reflected
    // in the axes of the parent, wherever the gate is.
    DrawAlone(*mirrorGroup,
              *mirrorGroup->GetLocalMatrix() * mirror * ComputeNodeWorldTransform(mirrorGroup->parent), flags,
              extra);
    DevSetRenderState(StateCull, D3DCULL_CW);
}

// It always faces who looks at it.
void Gates::DrawCone() const {
    std::optional<WorldPlace> turned;
    // Scaling by (1, -1, -1) is half a turn about X and no reflection, so the culling can stay.
    // The turn is held in the optional until the function ends, and so covers the drawing below.
    if (FindViewer().y > 0)
        turned.emplace(ScalingMatrix(1, -1, -1));
    cone->firstChild->BindStreams();
    DrawAlone(*cone, RotationZMatrix(PortalTurn * game.clock.gameTime) * ComputeNodeWorldTransform(cone),
              DrawWithCallback, {});
}

// From a place that the camera sees to where that lies for whoever comes out of the other gate. Ships leave
// it along its Y, from whichever side they came.
N5mMatrix Gates::FindWayThrough() const {
    N5mMatrix toGate = FindCamera();
    // The middle of the gate as the camera sees it. It must be taken before the translation is
    // cleared below; that goes because a cube map is looked up by direction alone.
    const N5mVector middle = Inverse(toGate).t;
    const bool comesBack = toGate.t.y > 0;
    toGate.t = {};
    // A viewer at positive Y looks through along -Y. Half a turn about X makes that +Y, the way
    // ships leave the other gate.
    if (comesBack)
        toGate = toGate * ScalingMatrix(1, -1, -1);
    return LookThroughLens(middle) * toGate * toOtherSide;
}

// The nearer the viewer, the more he sees of the other side, whose sky is dark: it's shown up to twice as
// bright as it is, but snow isn't burnt.
void Gates::DrawPortal() const {
    constexpr float far = 6000; // metres
    IDirect3DDevice9& device = *DevGetDevice();
    // 1 in the middle of the gate, 0 from 6000 metres on. At 1500 metres it's 0.75, which gives a
    // blend factor of 191 below.
    const float nearness = 1 - std::min(FindViewer().Length() / far, 1.0f);
    const auto* material = cone->firstChild->GetMaterial();
    DevApplyStagePreset(0);
    DevSetRenderState(StateLighting, 0);
    SetStage(0, D3DTOP_SELECTARG1, D3DTOP_SELECTARG1);
    // With a picture of the other side, stage 1 keeps the colour and only multiplies the alpha.
    // Without one it adds the cone's texture to itself, and the chain ends at stage 2.
    SetStage(1, otherSide ? D3DTOP_SELECTARG2 : D3DTOP_ADD, D3DTOP_MODULATE);
    // The factor's alpha f mixes the cube map over the cone's texture. The alpha a becomes f * f +
    // a * (1 - f), so the portal is opaque when f is 1.
    SetStage(2, otherSide ? D3DTOP_BLENDFACTORALPHA : D3DTOP_DISABLE,
             otherSide ? D3DTOP_BLENDFACTORALPHA : D3DTOP_DISABLE, D3DTA_TFACTOR);
    SetStage(3, otherSide ? D3DTOP_ADDSMOOTH : D3DTOP_DISABLE,
             otherSide ? D3DTOP_SELECTARG2 : D3DTOP_DISABLE);
    // Both arguments are now the colour c so far, and the smooth sum is 2c - c * c: 0.2 becomes
    // 0.36, while 1 stays 1. It has to follow SetStage, which put the texture there.
    device.SetTextureStageState(3, D3DTSS_COLORARG1, D3DTA_CURRENT);
    SetStage(4, D3DTOP_DISABLE, D3DTOP_DISABLE);
    device.SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    for (const DWORD stage : {0, 1})
        DevSetTexture(material ? material->textures[0] : nullptr, stage);
    if (otherSide) {
        device.SetRenderState(D3DRS_TEXTUREFACTOR, DWORD(nearness * 255) << 24);
        // The cone's points in camera space serve as coordinates, and FindWayThrough turns them
        // into directions in the cube map.
        device.SetTextureStageState(2, D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACEPOSITION);
        device.SetTextureStageState(2, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3);
        DevSetTransform(TransformTexture0 + 2, FindWayThrough());
        DevSetTexture(otherSide.Get(), 2);
    }
    DrawCone();
    if (otherSide) {
        // Stage 2 gets its usual coordinates back, or whatever uses it next would still be mapped
        // by camera position.
        device.SetTextureStageState(2, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_DISABLE);
        device.SetTextureStageState(2, D3DTSS_TEXCOORDINDEX, 2);
        DevSetTexture(nullptr, 2);
    }
    for (const DWORD stage : {2, 3})
        SetStage(stage, D3DTOP_DISABLE, D3DTOP_DISABLE);
    DevSetRenderState(StateLighting, 1);
    device.SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 1);
    DevApplyStagePreset(0);
}

// It bends the picture by parts of the screen. Where the portal covers little of it, as from afar or from
// aside, so much would tear what is seen in it.
float Gates::FindSwirlStrength() const {
    N5mMatrix projection;
    DevGetTransform(TransformProjection, projection);
    const N5mVector viewer = FindViewer();
    // The radius by the distance is the ring's apparent size, and |y| by the distance is how
    // squarely it is seen. With a radius of 500, a projection factor of 1 and a viewer 1000 metres
    // straight ahead it's 0.5; at 45 degrees aside 0.35; in the ring's plane 0.
    const float narrowest =
        ringRadius * std::abs(viewer.y) / std::max(viewer.LengthSquared(), 1.0f) * projection.x.x;
    return std::min(narrowest, 1.0f);
}

// The air before it swirls, in two layers that turn against each other.
void Gates::RenderEffects() {
    if (!HasPortal() || !IsVisible() || !swirl)
        return;
    const auto strength = DWORD(255 * FindSwirlStrength());
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    DevSetRenderState(StateLighting, 0);
    // Red and green carry the strength, 127 each for 0.5.
    device.SetRenderState(D3DRS_TEXTUREFACTOR, 0xFF000000 | strength << 16 | strength << 8);
    StateScope states;
    states.Render(D3DRS_ZWRITEENABLE, 0);
    // It takes no light, whatever its blue is.
    states.Render(D3DRS_COLORWRITEENABLE, D3DCOLORWRITEENABLE_RED | D3DCOLORWRITEENABLE_GREEN);
    SetStage(0, D3DTOP_MODULATE, D3DTOP_SELECTARG1);
    // The strength replaces the stage's second colour argument, so this must come after SetStage.
    device.SetTextureStageState(0, D3DTSS_COLORARG2, D3DTA_TFACTOR);
    SetStage(1, D3DTOP_MODULATE, D3DTOP_SELECTARG1);
    SetStage(2, D3DTOP_DISABLE, D3DTOP_DISABLE);
    device.SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    for (const DWORD stage : {0, 1})
        DevSetTexture(swirl, stage);
    TurnTexture(SwirlTurn * game.clock.gameTime);
    DrawCone();
    device.SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 1);
    DevSetRenderState(StateLighting, 1);
    DevApplyStagePreset(0);
}

// Both halves of the ring. What turns in it lies inside.
void Gates::RenderTransparent(int kind) {
    if (!HasPortal())
        return ArtificialObject::RenderTransparent(kind);
    const auto showInside = [this](int on) {
        cone->enabled = on;
        if (box)
            box->enabled = on;
    };
    showInside(0);
    ArtificialObject::RenderTransparent(kind);
    N5mMatrix& half = *mirrorGroup->GetLocalMatrix();
    // As in DrawMirrored, the mirror follows the group's own matrix. Here the matrix stays changed
    // over a whole pass of the base class, and is restored before the inside is shown again.
    const N5mMatrix before = std::exchange(half, half * mirror);
    DevSetRenderState(StateCull, D3DCULL_CCW);
    ArtificialObject::RenderTransparent(kind);
    DevSetRenderState(StateCull, D3DCULL_CW);
    half = before;
    showInside(1);
}

// ---- The way through

N5mVector Gates::ToGate(const TVector<double>& place) const {
    // The difference is taken in doubles and only then narrowed, so places far from the origin
    // lose no precision.
    return ToBody(GetOrientation(), (place - GetPosition()).ToFloat());
}

ArtificialObject* Gates::TestCrossing(const TVector<double>& from, const TVector<double>& to,
                                      bool pointOnly) {
    constexpr float depth = 150; // metres
    const auto isInRing = [this](const N5mVector& place) {
        return place.x * place.x + place.z * place.z <= ringRadius * ringRadius;
    };
    const N5mVector start = ToGate(from);
    // Here only the first place counts; the second isn't looked at.
    if (pointOnly)
        return std::abs(start.y) <= depth && isInRing(start) ? this : nullptr;
    const N5mVector end = ToGate(to);
    // Both ends on the same side can't cross. A path almost parallel to the plane is left out too,
    // since the difference is the divisor below.
    if (start.y * end.y > 0 || std::abs(start.y - end.y) <= 0.00001f)
        return nullptr;
    // Where the path meets the plane: from y = 30 to y = -10 that's 30 / 40, three quarters of the
    // way.
    return isInRing(start + (end - start) * (start.y / (start.y - end.y))) ? this : nullptr;
}

bool Gates::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                        CollisionKinds kinds) {
    // On entry hit.collidable is the one who asks. Other kinds of query, and the player's ship,
    // still meet the ring.
    const auto* asker = dynamic_cast<const DynamicShip*>(hit.collidable);
    if (hit.queryKind == RayHit::SolverQuery && asker && !asker->IsPlayer())
        return false;
    return SolidBody::TestSegment(start, end, hit, kinds);
}

// ---- Fighting

MultitargetObject::TargetPoint Gates::GetTargetPoint(int index) const {
    // In the gate's own axes, so the points turn with it. Index 0 is the side called "left".
    const N5mVector place{index == 0 ? 500.0f : -500.0f, 0, 0};
    return {GetPosition() + Widen(ToWorld(GetOrientation(), place)), 300, false};
}

void Gates::OnHit(const WeaponHit& hit) {
    auto* const record = dynamic_cast<dmGate*>(GetDescription());
    if (!record || record->Immortal || !IsHitBy(hit))
        return;
    record->Hull -= GetDamage(hit);
    record->NeedSave = 1;
    // A hull of exactly 0 still holds: with 10 left, a hit of 10 leaves the gate standing and one
    // of 11 ends it.
    if (record->Hull >= 0)
        return;
    MegaExplosion::Start(game, GetPosition(), 1200, {}, MegaExplosion::OfStation);
    EndObject(*this, hit.attacker);
}
