/*
 * Lets the player man a gun tower of the port from a room inside it. The constructor finds the
 * tower, moves its guns to the barrels of the cabin's model and listens for their shots; the
 * destructor gives the guns back as they were. Each Update() calms shake and recoil and, while the
 * player mans the guns, turns the tower and fires. A shot comes back through OnWeaponFired(),
 * which starts the recoil and the shake that the next pictures show. Without a tower it is a plain
 * room with the ship's view outside.
 */
#include "interiors/tower_room.h"

#include "engine/core/random.h"
#include "engine/core/string_table.h"
#include "game/input/action_bindings.h"
#include "game/input/input_system.h"
#include "game/profile.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "player/ship_tarn.h"
#include "stations/port.h"
#include "windows/window_helpers.h"
#include "world/interior.h"
#include "world/station_info.h"

#include <algorithm>

namespace {

// FindBarrels() makes as many entries, so the index of a gun from GetGuns() also fits the barrels.
constexpr std::size_t GunCount = 4; // with a barrel in the cabin

// Null when there is no port or room record, or when the index lies outside the port's towers.
TowerGuns* FindTower(const Port* port, const dmInteriorRoom* record) {
    const int index = port && record ? record->typeRoom->TowerIndex : -1;
    return index >= 0 && static_cast<std::size_t>(index) < port->GetTowers().size()
               ? port->GetTowers()[static_cast<std::size_t>(index)].get()
               : nullptr;
}

// From the barrels, which look along their -X and have their Z above, into the eye behind them.
constexpr N5mMatrix IntoEye{{0, 0, -1}, {-1, 0, 0}, {0, 1, 0}, {}};

N5mMatrix GetInverse(const N5mMatrix& matrix) {
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, matrix);
}

} // namespace

ExternTowerRoom::ExternTowerRoom(const Plan& plan)
    : InteriorRoom(plan)
    , port(dynamic_cast<Port*>(&plan.interior))
    , tower(FindTower(port, plan.interior.GetCurrentRoomRecord()))
    , eye(scene.views.empty() ? nullptr : scene.views.front().get()) {
    if (game.playerShip)
        game.playerShip->CenterCursor();
    // Must come before MountGuns(), which looks up a barrel for each gun.
    FindBarrels();
    if (!tower)
        return;
    tower.Get()->SetManned(true);
    MountGuns();
    sounds.Load(*port, "Sound/Weapons/Redirorofire.ogg");
    const char* const input =
        game.actionBindings ? game.actionBindings->GetInputName(Action::AutoMouseMode) : nullptr;
    if (input && game.scenario && !plan.restoring) // a saved game keeps the line
        game.scenario->pager.Add(FillIn(Localise("pager_gun_tower"), input), Pager::News,
                                 [manned = tower] { return manned && manned->IsManned(); });
}

ExternTowerRoom::~ExternTowerRoom() {
    if (!tower)
        return;
    const std::vector<Weapon*> guns = GetGuns();
    for (std::size_t i = 0; i < guns.size(); ++i) {
        guns[i]->SetFireListener(nullptr);
        // Relies on GetGuns() giving the same guns in the same order as in MountGuns(), where each
        // of them stored its mount, with or without a barrel.
        guns[i]->localMount = mountsBefore[i];
    }
    tower.Get()->SetManned(false);
}

std::vector<Weapon*> ExternTowerRoom::GetGuns() const {
    std::vector<Weapon*> guns = tower ? tower.Get()->weapons : std::vector<Weapon*>();
    guns.resize(std::min(guns.size(), GunCount));
    return guns;
}

const Weapon* ExternTowerRoom::GetGun() const { return tower ? tower.Get()->weapons.front() : nullptr; }

// ---- The barrels

void ExternTowerRoom::FindBarrels() {
    // Each name gets an entry, even when the scene has no such node, so that the numbers stay in
    // step with the guns. The search climbs from the node to the nearest parent that has a matrix
    // of its own, as that is what the recoil moves.
    for (const char* name : {"stvol_01", "stvol_02", "stvol_03", "stvol_04"}) {
        Barrel& barrel = barrels.emplace_back();
        for (N5tNode* node = scene.FindNode(name); node && !barrel.pose.node; node = node->parent)
            if (node->GetLocalMatrix())
                barrel.pose.node = node;
    }
}

// Puts each gun where its barrel is seen: a point 2 along the barrel's Y goes through the world
// into the eye's space, and from there back to the axes of the tower's aim. A gun without a barrel
// keeps its mount but is still listened to.
void ExternTowerRoom::MountGuns() {
    constexpr N5mVector muzzle{0, 2, 0};
    const std::vector<Weapon*> guns = GetGuns();
    for (std::size_t i = 0; i < guns.size(); ++i) {
        mountsBefore.push_back(guns[i]->localMount);
        guns[i]->SetFireListener(this);
        if (!barrels[i].pose.node || !eye)
            continue;
        N5mVector place;
        muzzle.TransformPoint(place, ComputeNodeWorldTransform(barrels[i].pose.node) * eye->camera);
        place.TransformPoint(guns[i]->localMount.origin, GetInverse(IntoEye));
    }
}

void ExternTowerRoom::DrawScene(DWORD flags, DrawExtra extra) {
    for (Barrel& barrel : barrels)
        barrel.pose.Apply(N5mMatrix().TranslationXYZ(0, -barrel.recoil, 0));
    InteriorRoom::DrawScene(flags, extra);
    for (Barrel& barrel : barrels)
        barrel.pose.Restore();
}

// ---- The gunner

void ExternTowerRoom::Skip() {
    if (talk.IsTalking() || film.IsPlaying())
        return InteriorRoom::Skip();
    // Takes the guns or leaves them; without a tower the player can't take them.
    manned = !manned && tower;
}

// At the guns the mouse moves the ship's sight, which Turn() and Fire() read, and the room gets no
// input.
bool ExternTowerRoom::OnInput(std::uint32_t type, std::int32_t index, float value) {
    ShipTarn* const ship = game.playerShip;
    if (!manned || !ship)
        return InteriorRoom::OnInput(type, index, value);
    if (type == MouseX || type == MouseY)
        ship->sight.Move(type == MouseX ? N5mVector{value, 0, 0} : N5mVector{0, value, 0});
    return false;
}

void ExternTowerRoom::Update() {
    InteriorRoom::Update();
    if (talk.IsTalking()) // he needs the mouse for the answers
        manned = false;
    const float time = game.clock.frameTime;
    const auto tremble = [this] { return (RandomFraction() - 0.5f) * shakeStrength; };
    // A shot sets the strength to 0.01, so the shaking dies down in a third of a second.
    shakeStrength = std::max(shakeStrength - 0.03f * time, 0.0f);
    shake = N5mMatrix().RotationX(tremble()) * N5mMatrix().RotationY(tremble()) *
            N5mMatrix().RotationZ(tremble());
    for (Barrel& barrel : barrels)
        barrel.recoil =
            std::max(barrel.recoil - time / std::max(GetGun() ? GetGun()->GetReloadTime() : 0, 0.1f), 0.0f);
    if (!manned || !tower || !game.playerShip)
        return;
    Turn(time);
    Fire(time);
}

void ExternTowerRoom::Turn(float time) {
    constexpr float strength = 50 * 0.06f / 40;
    const ShipTarn& ship = *game.playerShip;
    const N5mVector turn = SteersByJoystick(game) ? ship.GetWantedTurn() : ship.sight.GetSteering();
    tower.Get()->TurnByHand(turn.x * strength * time, -turn.y * strength * time);
}

// As the trigger is held now, also when that began or ended in a menu.
void ExternTowerRoom::Fire(float time) {
    constexpr std::size_t leftButton = 0;
    // The rest below zero is carried into the next wait, which keeps the rate of fire even from
    // frame to frame. It is held to two frames at most, or a long pause would be followed by a
    // burst of volleys.
    untilVolley = std::max(untilVolley, -time) - time;
    const bool isHeld = game.inputSystem->GetHeld().mouseButtons[leftButton] ||
                        game.actionBindings->IsHeld(Action::PrimaryFire);
    if (!isHeld || !game.KeysTurnRoom() || untilVolley > 0)
        return;
    const std::vector<Weapon*> guns = GetGuns();
    // The halves fire in turn, half a reload time apart, so each one fires once per reload time.
    // Four guns split into 0, 1 and 2, 3; three into 0, 1 and 2; with a single gun every second
    // volley is empty.
    const std::size_t half = (guns.size() + 1) / 2;
    untilVolley += GetGun()->GetReloadTime() / 2;
    for (std::size_t i = secondPair ? half : 0; i < (secondPair ? guns.size() : half); ++i)
        guns[i]->Fire(game.playerShip->sight.GetTarget());
    secondPair = !secondPair;
}

// One shot for each order to fire.
void ExternTowerRoom::OnWeaponFired(Weapon& weapon) {
    const std::vector<Weapon*> guns = GetGuns();
    const auto number = static_cast<std::size_t>(std::ranges::find(guns, &weapon) - guns.begin());
    if (number < barrels.size())
        barrels[number].recoil = 1;
    shakeStrength = 0.01f;
    sounds.Play(GetPlace());
    weapon.StopFiring();
}

// ---- The picture

N5mMatrix ExternTowerRoom::GetViewMatrix() const { return eye ? eye->camera * shake : shake; }

N5mMatrix ExternTowerRoom::GetProjection() const {
    N5mMatrix projection;
    return eye ? N5mMatrix::PerspectiveFov(projection, GetFieldOfView(), RoomCamera::Aspect,
                                           eye->parameters[2], eye->parameters[3])
               : camera.GetProjection();
}

double ExternTowerRoom::GetFieldOfView() const { return eye ? eye->parameters[0] : RoomCamera::NormalFov; }

// The place of the aim is relative to the port, so it is turned with the port and added to its
// position.
TVector<double> ExternTowerRoom::GetPlace() const {
    return tower ? port->GetPosition() + Widen(ToWorld(port->GetOrientation(), tower.Get()->GetAim().t))
                 : game.playerShip->GetPosition();
}

ScreenView ExternTowerRoom::GetOutsideView() const {
    const TarnLocation::ClipPlanes planes = game.starSystem->GetFlightClipPlanes();
    // The same field of view as the room's, so that both pictures fit together, but with the clip
    // planes of flight.
    ScreenView outside;
    N5mMatrix::PerspectiveFov(outside.projection, GetFieldOfView(), RoomCamera::Aspect, planes.nearPlane,
                              planes.farPlane);
    const ShipTarn& ship = *game.playerShip;
    if (!tower) {
        outside.view = ship.GetViewMatrix();
        return outside;
    }
    N5mMatrix fromShip, fromPort, aim = tower.Get()->GetAim();
    // GetPlace() already holds this offset; left in, it would count twice.
    aim.t = {};
    ship.GetOrientation().ToMatrix(fromShip);
    port->GetOrientation().ToMatrix(fromPort);
    // The difference is taken in double and only then made float, as the positions themselves may
    // be too large for float to keep small distances.
    fromShip.t = (ship.GetPosition() - GetPlace()).ToFloat();
    // Read from left to right: from the ship's space to the world's axes around the guns, into the
    // tower's aim, into the eye, and then the same shake as in the room.
    outside.view = fromShip * GetInverse(aim * fromPort) * IntoEye * shake;
    return outside;
}
