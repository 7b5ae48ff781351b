/*
 * Runs a dome whose condition lives in its location record: the state number, how far the roof is
 * open, the shield, and where the fallen piece lies. CreateShadow collects the shapes, ShowState
 * picks one by state, and Update moves the roof and makes the fallen piece whenever the state is
 * broken and no piece exists. Drawing and segment tests both turn the roof petals on the model for
 * one call and put them back. A bomb or torpedo on the closed dome fills the record first and then
 * throws the piece from it.
 */
#include "stations/domna.h"

#include "effects/mega_explosion.h"
#include "engine/core/ini_cache.h"
#include "engine/core/spherical.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "objects/game_scene.h"
#include "objects/object_loading.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"
#include "stations/domna_part.h"
#include "weaponry/weapon.h"
#include "world/domna.h"

#include <algorithm>

Domna::Domna(GameScene& game)
    : ArtificialObject(game)
    , SolidBody(static_cast<ArtificialObject&>(*this))
    , dust(PuffCloud::Dust, {10, 3, 200, 0.4f, 100, 1, 0.5f}, {}, 0, "Resources\\domnaDust.tga") {}

Domna::~Domna() {
    LeaveList();
    // The piece holds a plain pointer to this dome, so it has to be cut off before the dome is
    // gone.
    DropPart();
}

dmDomna* Domna::GetRecord() const { return dynamic_cast<dmDomna*>(GetDescription()); }
// Without a dome record the state reads as closed, so callers need no null check of their own.
int Domna::GetState() const { return GetRecord() ? GetRecord()->State : int{Closed}; }

void Domna::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    if (!record || !record->typeRecord)
        return;
    const N5String& ini = record->typeRecord->Model;
    constexpr const char* keys[ShapeCount] = {"Model_close", "Model_open", "Model_break", "Model_damage"};
    for (std::size_t i = 0; i < files.size(); ++i)
        IniGetN5String(files[i], ini, "Model", keys[i]);
    // The closed shape becomes the object's own model, which is why CreateShadow loads only the
    // shapes after it.
    modelName = files[ClosedShape];
}

void Domna::SaveToDescription() {
    ArtificialObject::SaveToDescription();
    dmDomna* const record = GetRecord();
    const DomnaPart* const fallen = part.Get();
    if (!record || !fallen)
        return;
    // The piece moves in the dome's frame, but the record keeps its place outside that frame,
    // together with the ground turn at this moment. ThrowPart needs all three values to put it
    // back after the planet has turned on.
    record->DamagePosition =
        (GetPosition() + Widen(ToWorld(GetOrientation(), fallen->GetPosition()))).ToFloat();
    fallen->GetOrientation().MultiplyNormalized(record->DamageOrientation, GetOrientation());
    record->DamageTurn = record->location->GetGroundTurn();
}

// ---- Shapes. All are loaded together: nothing is read from a file when it breaks.

void Domna::CreateShadow() {
    shapes[ClosedShape] = GetModelNode();
    for (std::size_t i = OpenShape; i < shapes.size(); ++i)
        shapes[i] = files[i].IsEmpty() ? nullptr : GetModelStore()->AcquireModel(files[i].CharPtr());
    // The eight petals are the nodes Mesh02 to Mesh09 of the open shape.
    if (N5tNode* const open = shapes[OpenShape])
        for (std::size_t i = 0; i < petalNodes.size(); ++i)
            petalNodes[i] = open->FindByName(("Mesh0" + std::to_string(i + 2)).c_str());
    // This has to be set before ShowState, which does nothing while the shapes are not ready.
    isReady = true;
    ShowState();
}

// The base releases its own one.
void Domna::OnRemovingFromScene() {
    if (isReady)
        SetModel(shapes[ClosedShape]);
}

void Domna::ReleaseShadow() {
    // The piece draws a shape borrowed from the dome, so its pointer is cleared before that shape
    // is released.
    if (DomnaPart* const fallen = part.Get())
        fallen->SetModel(nullptr);
    if (ResourceCache* store = GetModelStore(); store && isReady)
        for (std::size_t i = OpenShape; i < shapes.size(); ++i)
            store->ReleaseModel(shapes[i]);
    shapes = {};
    petalNodes = {};
    isReady = false;
}

void Domna::ShowState() {
    if (!isReady)
        return;
    const int state = GetState();
    // Closing still shows the open shape, because its petals are what moves. The closed shape
    // returns once Update has brought the position to 0.
    SetModel(shapes[state == Closed ? ClosedShape : IsBroken(state) ? BrokenShape : OpenShape]);
}

void Domna::SetState(int state) {
    if (dmDomna* record = GetRecord())
        record->State = state;
    ShowState();
}

// ---- The roof

void Domna::OpenRoof() {
    dmDomna* const record = GetRecord();
    if (!record)
        return;
    record->AnimationPosition = 0;
    SetState(Open);
}

void Domna::CloseRoof() {
    // Broken and Settled are left alone: Closing would lead on to Closed and make the dome whole
    // again.
    if (!IsBroken(GetState()))
        SetState(Closing);
}

void Domna::Update() {
    ArtificialObject::Update();
    dmDomna* const record = GetRecord();
    if (!record || IsInstantiating())
        return;
    const float step = 0.2f * game.clock.frameTime; // it takes five seconds
    dust.Update(game.clock.frameTime);
    if (record->State == Open) {
        record->AnimationPosition = std::min(record->AnimationPosition + step, 1.0f);
    } else if (record->State == Closing) {
        record->AnimationPosition = std::max(record->AnimationPosition - step, 0.0f);
        if (record->AnimationPosition == 0)
            SetState(Closed);
    }
    // A dome that enters the scene already broken has the state but no piece yet, so the piece is
    // made here from the record.
    if (IsBroken(record->State) && !part)
        ThrowPart();
    // The shapes come and go with the scene, so the piece is handed the current one at each
    // update, or null while there is none.
    if (DomnaPart* const fallen = part.Get())
        fallen->SetModel(shapes[Piece]);
}

Domna::Petals Domna::TurnPetals() {
    constexpr float widest = 0.43633232f; // radians
    Petals petals;
    if (!isReady || (GetState() != Open && GetState() != Closing))
        return petals;
    N5mMatrix turn;
    // The position runs from 0 to 1, and 1 means 25 degrees. Half open, 0.5 * 0.436 gives 0.218
    // radians, or 12.5 degrees.
    turn.RotationX(GetRecord()->AnimationPosition * widest);
    for (std::size_t i = 0; i < petals.size(); ++i) {
        petals[i].node = petalNodes[i];
        petals[i].Apply(turn);
    }
    return petals;
}

void Domna::Render(DWORD flags, DrawExtra extra) {
    if (!GetModelNode() || IsInstantiating() || IsBeingRemoved())
        return;
    Petals petals = TurnPetals();
    ArtificialObject::Render(flags, extra);
    for (NodePose& petal : petals)
        petal.Restore();
    if (DomnaPart* const fallen = part.Get(); fallen && !(flags & DrawWithCallback))
        fallen->Draw(flags);
    if (!(flags & DrawWithCallback))
        dust.Render();
}

// Whoever flies in meets the roof where he sees it.
bool Domna::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                        CollisionKinds kinds) {
    Petals petals = TurnPetals();
    const bool met = SolidBody::TestSegment(start, end, hit, kinds);
    for (NodePose& petal : petals)
        petal.Restore();
    return met;
}

// ---- The end

void Domna::OnHit(const WeaponHit& hit) {
    dmDomna* const record = GetRecord();
    const dmWeaponInfo* const type = hit.type;
    if (!record || !type || !IsHitBy(hit) || record->State != Closed)
        return;
    // Only a closed dome gets this far. A subtype that contains "Bombs", or is exactly "Torpedo",
    // breaks it whatever shield is left; other weapons only lower the shield.
    if (type->SubType.View().find("Bombs") != std::string_view::npos || type->SubType == "Torpedo")
        Break(hit);
    else
        record->Shield -= GetDamage(hit);
}

void Domna::Break(const WeaponHit& hit) {
    constexpr float roof = 665.528f; // metres above its centre
    // OnHit has already made sure that there is a record.
    dmDomna& record = *GetRecord();
    record.Armor = -1;
    // ThrowPart reads the start of the fall from the record, so place, orientation and ground turn
    // must be written before it is called.
    record.DamagePosition = (GetPosition() + Widen(ToWorld(GetOrientation(), {0, 0, roof}))).ToFloat();
    record.DamageOrientation = GetOrientation();
    record.DamageTurn = record.location->GetGroundTurn();
    MegaExplosion::Start(game, hit.point, 200);
    SetState(Broken);
    ThrowPart();
    PostObjectDestroyed(record, hit.attacker);
}

// The planet may have turned since the record was written.
void Domna::ThrowPart() {
    DropPart();
    const dmDomna& record = *GetRecord();
    // The angle by which the ground has turned since the record was written. Recorded at 1.0 and
    // read at 1.2, the place and the orientation are both carried 0.2 further round the globe's
    // axis. Straight after Break it is 0, and the piece starts at about {0, 0, 665.5} in the
    // dome's frame.
    const double turned = record.location->GetGroundTurn() - record.DamageTurn;
    const N5mVector place = ToBody(
        GetOrientation(), (TurnWithGlobe(Widen(record.DamagePosition), turned) - GetPosition()).ToFloat());
    N5mQuaternion fallen = record.DamageOrientation, back, turn;
    fallen.RotateAroundAxis({0, 1, 0}, turned);
    // Takes the dome's own turn off again, the reverse of the product in SaveToDescription.
    fallen.MultiplyNormalized(turn, GetOrientation().Inverse(back));
    auto* const made = new DomnaPart(*this, place, turn);
    made->SetModel(shapes[Piece]);
    part = made;
    game.AddTask(made);
    if (game.physicsSolver)
        game.physicsSolver->AddCollidable(made);
}

// It goes with the dome, and when the next one falls.
void Domna::DropPart() {
    if (DomnaPart* const fallen = part.Get()) {
        // The piece stays among the tasks until it is deleted there. Without a dome its Update and
        // its tests return at once, so it can do no more in between.
        fallen->LeaveDome();
        fallen->LeaveCollisions();
        fallen->flags = Deleting;
    }
}

void Domna::AddDust(const N5mVector& place) { dust.EmitAt(place); }
