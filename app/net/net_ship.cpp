/*
 * Carries ships across a session, with one class for each end. SharedShip accompanies a ship flown
 * here: Tell, called once a frame, sends its state, damage and end, while shots and new weapons
 * are sent when they happen. NetShip is the copy on another machine: OnMessage applies what the
 * owner sends, and hits on the copy go back to the owner's SharedShip, which does the damage. The
 * ship's number in the session joins the two; rockets, which outlive the ship, are told apart by
 * weapon index and shot number.
 */
#include "app/net/net_ship.h"

#include "app/game_app.h"
#include "app/net/net_manager.h"
#include "effects/drawing.h"
#include "effects/effect_scene.h"
#include "game/net/session.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "ships/ship_parts.h"
#include "stations/port.h"
#include "weaponry/launcher.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>

// ---- The mirror

NetShip::NetShip(GameApp& game, TarnNetManager& manager)
    : Ship(game)
    , multiplayer(game.multiplayer)
    , manager(manager) {
    // The owner's messages place the mirror, so its own physics is off. As listener of its weapons
    // it learns in OnRocketGone when a rocket ends here.
    SetPhysicsEnabled(false);
    GetWeapons().remote = true;
    GetWeapons().events = this;
}

NetShip::~NetShip() {
    Unload();
    if (multiplayer.followedObject == this)
        multiplayer.followedObject = nullptr;
    RemoveRecord();
}

void NetShip::RemoveRecord() {
    dmLocationObject* const record = GetDescription();
    // The ship lets go of the record before the location removes it, so that it doesn't point to
    // one that is gone. After RemoveFromWorld has done this, the destructor's call finds no
    // record.
    LiveObject::InitFromDescription(nullptr);
    if (record && record->location)
        record->location->RemoveObject(record);
}

// Whatever a ship does by itself, this one stays where it was told to be.
void NetShip::Update() {
    Ship::Update();
    if (IsExploded())
        GetWeapons().Update();
    // Until the first ShipState there is no place to hold, and the ship stays where its record put
    // it.
    if (!isPlaced)
        return;
    SetPosition(place);
    SetOrientation(turn);
}

static bool HasRockets(const Weapons& weapons) {
    for (int i = 0; i < weapons.Count(); ++i)
        if (const auto* launcher = dynamic_cast<const Launcher*>(&weapons[i]);
            launcher && launcher->HasRockets())
            return true;
    return false;
}

// While its rockets fly, nobody else finds what is left of it.
void NetShip::RemoveFromWorld() {
    // A wreck whose rockets still fly gives up its record and references and schedules its removal
    // anew, which leads back here until the last rocket is gone.
    if (IsBusy() || !IsExploded() || !HasRockets(GetWeapons()))
        return Ship::RemoveFromWorld();
    RemoveRecord();
    ForgetReferences();
    ScheduleRemoval(); // which asks again
}

void NetShip::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    if (!IsExploded())
        return; // it is drawn with the others
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix drawn;
    drawn = GetOrientation().ToMatrix(drawn) * viewer.turn;
    drawn.t = viewer.ToScene(GetPosition());
    const WorldPlace placed(drawn);
    GetWeapons().DrawAll(0, {});
}

// From the guns of a port, in which he sits.
static bool IsFiredByPlayer(const Collidable::WeaponHit& hit) {
    const auto* const port = dynamic_cast<const Port*>(hit.attacker);
    return port && std::ranges::any_of(port->GetTowers(), [&](const auto& tower) {
               return tower->IsManned() && std::ranges::count(tower->weapons, hit.weapon) > 0;
           });
}

// The mirror takes no damage by itself: the hit is reported, and its effect comes back with the
// owner's ShipDamage or ShipEnd.
void NetShip::OnHit(const WeaponHit& hit) {
    if (IsExploded() || !hit.weapon)
        return;
    if (!dynamic_cast<const Ship*>(hit.attacker) && !IsFiredByPlayer(hit))
        return; // stations fire on every machine: those of its owner hurt it
    const dmWeaponInfo* type = hit.type;
    ShipHit report;
    // In the ship's own frame the point stays on the same spot of the hull, even if the owner's
    // ship has moved or turned when the report arrives.
    report.point = ToBody(GetOrientation(), (hit.point - GetPosition()).ToFloat());
    report.damage = hit.weapon->GetDamageFactor() * hit.damage;
    report.energyShare = type ? type->ShieldDamageFactor : 0;
    report.attacker = manager.GetName(hit.attacker);
    Send(report.Write());
}

void NetShip::OnRammed(const Ship*) { Send(ShipKill().Write()); }

void NetShip::OnRocketGone(Weapons& set, Weapon& weapon, std::uint32_t shot) {
    const auto end = ShipRocketEnd{set.IndexOf(weapon), shot}.Write();
    // The number may belong to the owner's new ship by now, so a wreck sends under the one it had
    // when it was destroyed.
    if (wreckNumber >= 0 && multiplayer.session)
        multiplayer.session->AppendObjectRecord(wreckNumber, end);
    else
        Send(end);
}

// The index comes from another machine, whose weapon list may differ from this one for a while.
static void EndRocket(const Weapons& weapons, const ShipRocketEnd& end) {
    if (end.weapon >= 0 && end.weapon < weapons.Count())
        weapons[end.weapon].EndRocket(end.shot);
}

// One that he has fired before his last end is with the wreck.
void NetShip::EndRocketOfOwner(const ShipRocketEnd& rocket) const {
    // Say ship 7 has exploded and its owner has a new ship 7. The message reaches the new mirror,
    // but the rocket may belong to the wreck with wreckNumber 7, so both are asked for that shot.
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
        if (auto* const other = dynamic_cast<NetShip*>(ship);
            other && !other->IsLoading() && (other == this || other->wreckNumber == GetId()))
            EndRocket(other->GetWeapons(), rocket);
}

void NetShip::OnMessage(std::span<const BYTE> message) {
    // Rocket ends are read before the check for an explosion, because rockets fly on after it.
    if (const auto rocket = ShipRocketEnd::Read(message))
        return EndRocketOfOwner(*rocket);
    if (IsExploded())
        return; // its number may be that of another ship by now
    if (const auto state = ShipState::Read(message))
        Follow(*state);
    else if (const auto damage = ShipDamage::Read(message))
        Show(*damage);
    else if (const auto end = ShipEnd::Read(message))
        End(*end);
    else if (const auto shot = ShipShot::Read(message))
        Show(*shot);
}

void NetShip::Follow(const ShipState& state) {
    place = state.position;
    turn = state.orientation;
    isPlaced = true;
    SetPosition(place);
    SetOrientation(turn);
    SetVelocity(state.velocity);
    photonThrust = state.orbitalThrust;
    planetaryThrust = state.planetaryThrust;
    // What is set above doesn't touch the parts; glow, gear, engines and hull below do.
    if (IsLoading()) // on another thread, which sets up its parts
        return;
    SetShieldGlow(state.shieldGlow);
    SetGearPosition(state.gear);
    // Flames come as fractions and are scaled by this engine's own maximum: 0.5 of 200 gives 100.
    for (std::size_t i = 0; i < state.flames.size(); ++i)
        GetEngine(PitchUp + static_cast<int>(i)).current =
            state.flames[i] * GetEngine(PitchUp + static_cast<int>(i)).maximum;
    SetHullBurning(state.burns);
}

// What it has when it is first seen has happened before.
void NetShip::Show(const ShipDamage& damage) {
    if (!IsLoaded())
        return;
    // exchange gives false the first time and true from then on, so the first report sets the
    // conditions without counting as news.
    bool& isNews = GetParts().damage.isNews;
    isNews = std::exchange(showsDamage, true);
    const int count = std::min(GetDamageNodeCount(), static_cast<int>(damage.nodes.size()));
    for (int i = 0; i < count; ++i)
        SetNodeCondition(i, damage.nodes[static_cast<std::size_t>(i)]);
    isNews = true;
}

void NetShip::End(const ShipEnd& end) {
    WaitForLoad(); // nothing explodes before
    if (!IsLoaded())
        return; // of a kind that this machine doesn't know: the farewell that follows removes it
    // Looked up before Forget, since a ship that destroyed itself could not be found by its own
    // number afterwards.
    LiveObject* const destroyer = manager.FindByName(end.destroyer);
    wreckNumber = GetId();
    manager.Forget(GetId()); // else it would be shown again until it has left
    ExplodeBy(destroyer);
}

void NetShip::Show(const ShipShot& shot) {
    Weapons& weapons = GetWeapons();
    if (!IsLoaded() || shot.weapon < 0 || shot.weapon >= weapons.Count())
        return;
    LiveObject* target = manager.FindByName(shot.target);
    Weapon& weapon = weapons[shot.weapon];
    // For shot number 7 the count is set to 6, and firing raises it to 7. The rocket then has the
    // same number on both machines, which ShipRocketEnd relies on.
    weapon.shotCount = shot.number - 1; // this one counts itself
    weapon.FireRemote(target ? ShotTarget(target, shot.part) : ShotTarget(shot.point));
}

std::string NetShip::GetDebugText(std::string text) const {
    return text + " " + (GetDescription() ? GetDescription()->Name.CharPtr() : "");
}

// ---- The original

SharedShip::SharedShip(GameApp& game, TarnNetManager& manager, Ship& ship)
    : game(game)
    , manager(manager)
    , pointer(&ship) {
    ship.GetWeapons().events = this;
}

// Clearing events keeps the weapons from calling a listener that is gone. Unregistering here, and
// not in the base's destructor, lets OnUnregister still reach this class and say goodbye.
SharedShip::~SharedShip() {
    if (Ship* ship = GetShip())
        ship->GetWeapons().events = nullptr;
    if (N5nSession* session = GetSession())
        session->UnregisterNetObject(*this);
}

Ship* SharedShip::GetShip() const { return static_cast<Ship*>(pointer.Get()); }

void SharedShip::Tell() {
    if (GetShip()->IsExploded())
        return TellOfEnd();
    // A docked ship is taken out of the session. Once it leaves the dock, Register finds no
    // session and puts it in again.
    if (IsInDock()) {
        if (GetSession())
            GetSession()->UnregisterNetObject(*this);
        return;
    }
    // Register and OnNotice must still see exploded as true, so it is reset afterwards. Thus a
    // ship back from its end is registered anew and announced as not connected, by which the
    // others know its return.
    Register();
    exploded = false;
    SendState();
    SendDamage();
}

// The player may stay for long, in the shop, say. Meanwhile others dock at the same place. Further monitors
// belong to him and look on.
bool SharedShip::IsInDock() const {
    return game.multiplayer.type == MultiplayerState::SharedWorld && GetShip()->IsPlayer() &&
           GetShip()->GetDocking().IsDocked();
}

void SharedShip::Register() {
    const dmLocation* const here = GetShip()->GetShipRecord()->location;
    // The location starts as null, so the first call counts as new, too. A ship that is new here
    // but still registered is taken out, then registered again below.
    const bool isNew = std::exchange(location, here) != here || exploded;
    if (GetSession() && isNew)
        GetSession()->UnregisterNetObject(*this);
    if (!GetSession())
        game.multiplayer.session->RegisterNetObject(*this);
    location = here;
}

// It keeps its number: the ends of its rockets are still to be told.
void SharedShip::TellOfEnd() {
    // exchange lets this through once for each end. It also sets exploded before SayGoodbye, which
    // then sends an empty place.
    if (std::exchange(exploded, true) || !GetSession())
        return;
    Send(ShipEnd{manager.GetName(GetShip()->GetDestroyer())}.Write());
    SayGoodbye(DPNID_ALL_PLAYERS_GROUP);
}

void SharedShip::SendState() {
    Ship& ship = *GetShip();
    ShipState state;
    state.position = ship.GetPosition();
    state.orientation = ship.GetViewOrientation();
    state.orbitalThrust = std::max(ship.photonThrust, ship.GetOrbitalEngineState());
    state.planetaryThrust = std::max(ship.planetaryThrust, ship.GetForwardFraction());
    state.shieldGlow = ship.GetShieldGlow();
    // Orbital thrust counts by what exceeds 1, and speed fades the glow in up to 100. With orbital
    // thrust 1.5, planetary thrust 0.2 and speed 40 this is 0.5 * 0.4 = 0.2.
    state.engineGlow = std::max(std::max(state.orbitalThrust - 1, 0.0f), state.planetaryThrust) *
                       std::min(0.01f * ship.GetSpeed(), 1.0f);
    state.gear = ship.GetGearPosition();
    state.velocity = ship.GetVelocity();
    for (std::size_t i = 0; i < state.flames.size(); ++i)
        state.flames[i] = ship.GetEngine(PitchUp + static_cast<int>(i)).GetThrustFraction();
    state.burns = ship.IsHullBurning();
    Send(state.Write());
}

// Now and then without a change, too: somebody may have come since, or only now be ready to show it.
void SharedShip::SendDamage() {
    constexpr double often = 1; // seconds
    const Ship& ship = *GetShip();
    ShipDamage damage;
    for (int i = 0; i < ship.GetDamageNodeCount(); ++i)
        damage.nodes.push_back(ship.GetNodeCondition(i));
    // A change goes out at once, an unchanged list when the frame times have added up to a second.
    sinceDamage += game.clock.frameTime;
    if (damage.nodes == toldDamage && sinceDamage < often)
        return;
    Send(damage.Write());
    toldDamage = std::move(damage.nodes);
    sinceDamage = 0;
}

void SharedShip::OnNotice(DPNID player) {
    const Ship* ship = GetShip();
    const dmShip* record = ship && !ship->IsExploded() ? ship->GetShipRecord() : nullptr;
    if (!record)
        return;
    ShipAnnouncement news;
    news.id = GetId();
    record->GetIndexPath(&news.system, &news.location, nullptr);
    news.hostility = record->Hostility;
    news.name = record->Name.CharPtr();
    news.model = record->Model.CharPtr();
    news.asteroid = record->AsteroidIndex;
    news.connected = !exploded;
    news.position = ship->GetPosition();
    news.orientation = ship->GetOrientation();
    // A player's ship goes by his name in the session, if he has one. An empty owner tells
    // MakeShip that it is no player's ship.
    news.owner = ship->IsPlayer() && !game.multiplayer.playerName.empty() ? game.multiplayer.playerName
                                                                          : record->Owner.CharPtr();
    for (const ShipWeapon& weapon : record->Weapons)
        news.weapons.push_back({weapon.PortNumber, weapon.WeaponName.CharPtr(), weapon.Enabled,
                                weapon.MissilesLeft, weapon.Masked});
    GetSession()->SendUserData(news.Write(), player);
}

void SharedShip::OnUnregister(DPNID player) { SayGoodbye(player); }

void SharedShip::SayGoodbye(DPNID player) const {
    GetSession()->FlushPacket(); // what it said before comes first
    // Receivers take an empty place for an explosion, and any other for a ship that has just left.
    const bool left = !exploded && game.starSystem && game.starSystem->GetDescription();
    const std::string location = left ? game.starSystem->GetDescription()->Name.CharPtr() : "";
    GetSession()->SendUserData(ShipDeparture{GetId(), location}.Write(), player);
}

void SharedShip::OnReloaded(Weapons&) {
    // Others that know the number come to Rearm with this, and keep their mirror.
    if (GetSession())
        OnNotice(DPNID_ALL_PLAYERS_GROUP);
}

void SharedShip::OnWeaponFired(Weapons& set, Weapon& weapon) {
    // Both the target's name and the point go out: a machine that can't find the target fires at
    // the point.
    const ShotTarget& aim = weapon.GetLastAim();
    Send(ShipShot{set.IndexOf(weapon), aim.ResolvePoint(), aim.part, manager.GetName(aim.object),
                  weapon.shotCount}
             .Write());
}

void SharedShip::OnRocketGone(Weapons& set, Weapon& weapon, std::uint32_t shot) {
    Send(ShipRocketEnd{set.IndexOf(weapon), shot}.Write());
}

void SharedShip::OnMessage(std::span<const BYTE> message) {
    Ship* const ship = GetShip();
    if (!ship || !ship->IsLoaded())
        return;
    // As with the mirror, rocket ends are heard even after the explosion.
    if (const auto rocket = ShipRocketEnd::Read(message))
        return EndRocket(ship->GetWeapons(), *rocket);
    if (ship->IsExploded())
        return;
    if (ShipKill::Read(message))
        return ship->OnRammed(nullptr);
    const auto hit = ShipHit::Read(message);
    if (!hit)
        return;
    // The point is in the ship's own frame, as NetShip::OnHit sends it. The attacker is null when
    // its name finds nothing here.
    ship->DamageByShot(manager.FindByName(hit->attacker), hit->point, hit->damage, hit->energyShare);
}
