/*
 * Runs the shield over a deposit, which stops what is not of its own side and lives on what is
 * installed, and moves installed objects through their states. A shot that TestSegment stops gets
 * the deposit as its collidable; OnHit spends the damage and sets the ripple's direction and
 * level, which Render draws and Update lets fade. When the installed objects can't absorb a hit,
 * shieldActive goes false, and that flag turns off drawing, collisions and further hits alike.
 */
#include "stations/deposit.h"

#include "effects/drawing.h"
#include "engine/render/material.h"
#include "engine/render/resource_cache.h"
#include "engine/render/state_scope.h"
#include "engine/script/vm.h"
#include "objects/artificial_object_list.h"
#include "objects/game_scene.h"
#include "objects/object_loading.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/sphere_tests.h"
#include "weaponry/weapon.h"
#include "world/deposit.h"

#include <algorithm>
#include <cmath>

// ---- The record

void Deposit::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    // A record of another type leaves the defaults: no shield, and a radius of 1000.
    if (const auto* deposit = dynamic_cast<const dmDeposit*>(record)) {
        shieldActive = deposit->ShieldActive != 0;
        shieldRadius = deposit->ShieldRadius;
    }
}

void Deposit::SaveToDescription() {
    ArtificialObject::SaveToDescription();
    if (auto* deposit = dynamic_cast<dmDeposit*>(GetDescription())) {
        // Written back so that a shield that has been shot down stays down when the record is
        // loaded again.
        deposit->ShieldActive = shieldActive;
        deposit->ShieldRadius = shieldRadius;
    }
}

// ---- The shield

void Deposit::CreateShadow() {
    const N5String file = GetPathFolder(modelName.View()) + N5String("ripples.tga");
    ripples = GetModelStore()->AcquireTexture(file.CharPtr());
}

void Deposit::ReleaseShadow() {
    if (ResourceCache* store = GetModelStore())
        store->ReleaseTexture(ripples);
    ripples = nullptr;
}

void Deposit::Update() {
    ArtificialObject::Update();
    // A hit sets the level to 1, so ripples last until the frame times add up to 1.
    rippleLevel = std::max(rippleLevel - game.clock.frameTime, 0.0f);
}

void Deposit::Render(DWORD flags, DrawExtra) {
    N5tNode* const sphere = GetModelNode() ? GetModelNode()->FindByName("GeoSphere01_OBJT") : nullptr;
    const N5tMaterial* const material = sphere ? sphere->GetMaterial() : nullptr;
    // DrawShield uses the model and its sphere without asking, so it relies on this check.
    if (!material || !shieldActive || !IsVisible() || IsInstantiating() || flags & DrawWithCallback)
        return;
    constexpr float modelled = 1000; // metres
    constexpr float faint = 0.12f;
    const WorldPlace placed(ScalingMatrix(shieldRadius / modelled));
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE); // ships are inside as well
    DevSetRenderState(StateLighting, 0);
    DrawShield(material->textures[0], faint);
    if (rippleLevel > 0 && ripples)
        DrawShield(ripples, rippleLevel);
    DevSetRenderState(StateLighting, 1);
    DevApplyStagePreset(0);
}

// Adds its light. The net turns slowly, and ripples spread from where the last shot hit.
void Deposit::DrawShield(IDirect3DTexture9* texture, float strength) const {
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    // The faint net, at 0.12, gives 30 and the grey 0xFF1E1E1E. Without the limit of 1 a greater
    // strength would spill from one colour byte into the next.
    const auto light = DWORD(std::min(strength, 1.0f) * 255);
    device.SetRenderState(D3DRS_TEXTUREFACTOR, 0xFF000000 | light << 16 | light << 8 | light);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    device.SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    DevSetTexture(texture, 0);
    const bool ripple = texture == ripples;
    if (ripple) {
        N5mMatrix world, view, toHit;
        DevGetTransform(TransformWorld, world);
        DevGetTransform(TransformView, view);
        // Builds axes with the last hit straight ahead. When that direction is nearly vertical,
        // its cross product with the y axis would be close to zero, so the x axis takes over.
        const N5mVector ahead = rippleDirection,
                        side = WithLength(
                            Cross(std::abs(ahead.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}, ahead),
                            1);
        // The ring in the picture grows as the level falls.
        const float scale = 0.6f + 2.4f * rippleLevel * rippleLevel;
        N5mMatrix::Inverse(toHit, {side, Cross(ahead, side), ahead, {}});
        N5mMatrix back = world * view;
        // Normals have a direction but no place, so the translation is dropped before inverting.
        // The result takes camera space normals back to the space of the model.
        back.t = {};
        N5mMatrix::Inverse(back, back);
        // Turned into the axes of the hit, the sideways parts of a normal become texture
        // coordinates. The factor scale is 3 at level 1, 1.2 at 0.5 and 0.6 at 0, and smaller
        // coordinates spread the picture wider.
        N5mMatrix coordinates =
            back * ScalingMatrix(shieldRadius / 1000) * toHit * ScalingMatrix(scale, scale, 1);
        // Moves the spot that was hit from the corner of the picture to its middle.
        coordinates.t = {0.5f, 0.5f, 0};
        device.SetTextureStageState(0, D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACENORMAL);
        device.SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT2);
        DevSetTransform(TransformTexture0, coordinates);
    } else {
        TurnTexture(game.clock.gameTime / 15);
    }
    // The ripple picture must not repeat, while the net does; wrapping is put back after the draw
    // for whatever comes next.
    device.SetSamplerState(0, D3DSAMP_ADDRESSU, ripple ? D3DTADDRESS_CLAMP : D3DTADDRESS_WRAP);
    device.SetSamplerState(0, D3DSAMP_ADDRESSV, ripple ? D3DTADDRESS_CLAMP : D3DTADDRESS_WRAP);
    GetModelNode()->FindByName("GeoSphere01_OBJT")->BindStreams();
    GetModelNode()->Draw(DrawWithCallback);
    device.SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
    device.SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);
    DevEnableTextureTransform(false, 0);
}

// ---- Hits

bool Deposit::GetBounds(TVector<double>& centre, double& radius) const {
    centre = GetPosition();
    radius = shieldActive ? shieldRadius : 0;
    return true;
}

bool Deposit::LetsThrough(const LiveObject* object) const {
    const dmLocationObject *other = object ? object->GetDescription() : nullptr, *own = GetDescription();
    // Without an object, or without a record on either side, nothing is let through.
    return other && own && other->Hostility == own->Hostility;
}

// Pieces of ships fall through it.
bool Deposit::CollidesWith(PhysicalObject& object) {
    return shieldActive && object.GetDescription() && !LetsThrough(&object);
}

bool Deposit::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                          CollisionKinds kinds) {
    // On entry hit.collidable names the one that asks; it has to be compared here, before a hit
    // overwrites it with the deposit.
    if (!shieldActive || IsBeingRemoved() || hit.queryKind == RayHit::NoQuery ||
        !(kinds & (IsOnGround() ? CollidesAsObject : CollidesAsFreeObject)) ||
        LetsThrough(dynamic_cast<const LiveObject*>(hit.collidable)))
        return false;
    // From inside, shots and ships go out.
    const bool isMet =
        hit.queryKind == RayHit::SolverQuery
            ? MeetSolidSphere(GetPosition(), shieldRadius, start, end, hit.point, hit.normal)
            : (start - GetPosition()).Length() >= shieldRadius &&
                  IntersectSegmentSphere(GetPosition(), shieldRadius, start, end, hit.point, hit.normal);
    if (!isMet)
        return false;
    hit.collidable = this;
    hit.surfaceVelocity = {};
    return true;
}

// Pilots fly round it. Who wants to something inside comes near enough to shoot, and turns away before it.
bool Deposit::TestSphere(const Sweep& sweep, SweepHit& hit) {
    constexpr double shy = 500; // metres
    const double away = (sweep.start - GetPosition()).Length() - shieldRadius;
    // Who starts inside meets nothing. With a radius of 1000 and a goal inside, a pilot 1700 from
    // the centre is 700 away and the shield is ignored; at 1400 he is 400 away and it counts.
    if (!shieldActive || IsBeingRemoved() || LetsThrough(sweep.steered) || away < 0 ||
        (away > shy && (sweep.end - GetPosition()).Length() < shieldRadius))
        return false;
    hit.centre = GetPosition();
    hit.radius = shieldRadius;
    // A moving sphere is tested as a line against a shield enlarged by the sphere's radius.
    if (away >= sweep.radius)
        return IntersectSegmentSphere(hit.centre, shieldRadius + sweep.radius, sweep.start, sweep.end,
                                      hit.point, hit.normal);
    // It touches the shield already, so the contact is its starting point, with the normal
    // straight outwards.
    hit.point = sweep.start;
    hit.normal = WithLength((sweep.start - GetPosition()).ToFloat(), 1);
    return true;
}

// Everything that is installed takes all of the damage; what it can't take is left for the next.
void Deposit::OnHit(const WeaponHit& hit) {
    auto* const record = dynamic_cast<dmDeposit*>(GetDescription());
    if (!hit.weapon || !shieldActive || !record)
        return;
    rippleLevel = 1;
    TVector<double> direction;
    // Kept in body space, so that the ripples stay on the same spot of the shield.
    rippleDirection = ToBody(GetOrientation(),
                             TVector<double>::GetNormalized(direction, hit.point - GetPosition()).ToFloat());
    const float damage = hit.weapon->GetDamageFactor() * hit.damage;
    float remaining = damage;
    for (const auto& reference : record->depositObjects) {
        dmDepositObject* const installed = reference.Get();
        if (!installed || installed->ShieldArmor <= 0)
            continue;
        // A hit of 100 on armours of 30, 50 and 40 leaves 70, 20 and -20: all three fall to 0, but
        // the shield holds until the next hit. An armour of 150 in front would keep 50 and end the
        // loop, with the others untouched.
        remaining -= installed->ShieldArmor;
        installed->ShieldArmor = std::max(installed->ShieldArmor - damage, 0.0f);
        if (remaining <= 0)
            return;
    }
    // OnHit returns early while this is false, so a fallen shield is announced once.
    shieldActive = false;
    const N5cHandle event = MakeEvent("ShipDestroyed");
    event.Member("deposit").Set(MakeObjectValue(record));
    N5cVM::Instance()->PostEvent(event);
}

Deposit* FindNearestDeposit(ArtificialObjectList* objects, const TVector<double>& place) {
    Deposit* nearest = nullptr;
    double least = HUGE_VAL;
    for (int i = 0; objects && i < objects->Count(); ++i) {
        auto* const deposit = dynamic_cast<Deposit*>(objects->ListAt(i));
        // Other objects get HUGE_VAL, which is not less than the starting value of least, so they
        // are not chosen.
        const double away = deposit ? (deposit->GetPosition() - place).Length() : HUGE_VAL;
        if (away < least) {
            least = away;
            nearest = deposit;
        }
    }
    return nearest;
}

// ---- What is installed

void DepositObject::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    Load({});
}

// The new state is stored in any case, but isPlayers must be set before the change: an event that
// was skipped is not made up for later.
void DepositObject::SetState(State newState) {
    if (std::exchange(state, newState) == newState || !isPlayers)
        return;
    if (state == Working)
        TellScripts(true);
    if (state == Packed)
        TakeAway();
}

void DepositObject::TellScripts(bool installed) const {
    const N5cHandle event = MakeEvent("GeoEquipmentInstalled");
    event.Member("equipment").Set(MakeObjectValue(GetDescription()));
    event.Member("installed").Set(installed ? 1 : 0);
    N5cVM::Instance()->PostEvent(event);
}

void DepositObject::TakeAway() {
    TellScripts(false);
    ScheduleRemoval();
    LeaveList();
    LeaveSolver();
}

// One without animations unfolds and folds at once.
void DepositObject::Update() {
    ArtificialObject::Update();
    // A New object starts to work on its first update, and by way of SetState this also tells the
    // scripts when isPlayers is set.
    if (state == New || state == Unpacking)
        SetState(Working);
    else if (state == Packing)
        SetState(Packed);
}
