/*
 * Keeps this machine's game in step with the others of a session. Messages come in through
 * ProcessTask and Hear, which change the foreign ships, the clock, the asteroid field or the
 * pager; Update, once a frame, sends out time, lost asteroids and ships. An announcement just
 * leaves an entry in foreign, and ShowShips builds the mirror from it once the player is at that
 * place. Ships flown here are kept in own, as SharedShip objects that do their own talking.
 */
#include "app/net/net_manager.h"

#include "app/game_app.h"
#include "app/net/game_session.h"
#include "app/net/view_state.h"
#include "engine/gui/script_console.h"
#include "engine/script/vm.h"
#include "game/net/session.h"
#include "objects/location.h"
#include "objects/physics/turning_ground.h"
#include "objects/scenario.h"
#include "platform/clock.h"
#include "ships/ship_events.h"
#include "universe/asteroid_place.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/ship.h"
#include "world/world.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr std::size_t MostForeignShips = 4096;
constexpr char NumberMark = '@'; // before a ship's number in the session

} // namespace

TarnNetManager::TarnNetManager(GameApp& game)
    : game(game) {}

TarnNetManager::~TarnNetManager() = default;

// ---- Names

std::string TarnNetManager::GetName(const LiveObject* object) const {
    if (!object)
        return "";
    // MakeShip may give a ship another description name than it has at its owner, so a ship in the
    // session goes by its number: 12 becomes "@12" on both machines. An own ship that isn't
    // registered at the moment falls back to its description's name.
    const auto* mirror = dynamic_cast<const NetShip*>(object);
    const auto shared = std::ranges::find_if(
        own, [&](const auto& ship) { return ship->GetSession() && ship->GetShip() == object; });
    if (mirror || shared != own.end())
        return NumberMark + std::to_string(mirror ? mirror->GetId() : (*shared)->GetId());
    return object->GetDescription() ? object->GetDescription()->Name.CharPtr() : "";
}

LiveObject* TarnNetManager::FindByName(const std::string& name) const {
    if (name.empty())
        return nullptr;
    if (name[0] != NumberMark) {
        for (LiveObject* object : AllCollection<LiveObject>::Array)
            if (object->GetDescription() && object->GetDescription()->Name == name)
                return object;
        return nullptr;
    }
    // from_chars leaves id at -1 when no number follows the mark or when it doesn't fit.
    std::int32_t id = -1;
    std::from_chars(name.data() + 1, name.data() + name.size(), id);
    if (const auto found = foreign.find(id); found != foreign.end())
        return found->second.ship;
    for (const auto& ship : own)
        if (ship->GetId() == id)
            return ship->GetShip();
    return nullptr;
}

// ---- What comes in

bool TarnNetManager::ProcessTask(const N5nTask& task) {
    // The end is just noted in hasEnded. Data shorter than four bytes has no room for the kind
    // that Hear reads first.
    if (task.kind == N5nTask::SessionEnd)
        hasEnded = true;
    else if (task.kind == N5nTask::UserData && task.data.size() >= 4)
        Hear(task.data);
    return true;
}

// Unknown kinds are dropped, as is a message that its reader can't make sense of. A departure with
// an empty place is taken as an explosion; with a place, the ship has just gone.
void TarnNetManager::Hear(std::span<const BYTE> message) {
    switch (NumberAt(message, 0)) {
    case NetScriptConsole::ChatLine:
        return ShowLine(message.subspan(4));
    case ShipAnnouncement::Kind:
        if (const auto ship = ShipAnnouncement::Read(message))
            Announce(*ship);
        return;
    case ShipDeparture::Kind:
        if (const auto ship = ShipDeparture::Read(message))
            Leave(ship->id, ship->location.empty());
        return;
    case WorldTime::Kind:
        if (const auto time = WorldTime::Read(message))
            FollowTime(time->seconds);
        return;
    case LostAsteroids::Kind:
        if (const auto lost = LostAsteroids::Read(message))
            Remove(*lost);
        return;
    case ViewStateMessage:
        return ApplyViewState(game, message);
    case N5nSession::PeerLeft:
        if (message.size() == 8)
            LeaveAll(static_cast<std::int32_t>(NumberAt(message, 4)));
        return;
    }
}

void TarnNetManager::ShowLine(std::span<const BYTE> message) const {
    constexpr D3DCOLOR white = 0xFFFFFFFF;
    constexpr std::size_t longest = 255; // letters: nobody fills the others' screens
    // Cutting comes before the search for the zero, so a text without one still ends.
    message = message.first(std::min(message.size(), longest));
    const std::string text(message.begin(), std::ranges::find(message, 0));
    if (game.playerShip && game.scenario)
        game.scenario->pager.Add(text, Pager::Speech);
    else if (game.console)
        game.console->Print(text, Console::OtherText, white);
}

static void Arm(dmShip& record, const ShipAnnouncement& news) {
    record.Weapons.Clear();
    for (const ShipAnnouncement::Slot& slot : news.weapons) {
        ShipWeapon& weapon = record.Weapons.Add();
        weapon.PortNumber = slot.port;
        weapon.WeaponName = slot.weapon.c_str();
        weapon.Enabled = slot.enabled;
        weapon.MissilesLeft = slot.missiles;
        weapon.Masked = slot.masked;
    }
}

void TarnNetManager::Rearm(Foreign& known, const ShipAnnouncement& news) {
    if (known.news.weapons == news.weapons)
        return;
    // Kept even when there is no mirror now, since MakeShip arms the next one from this news.
    known.news.weapons = news.weapons;
    auto* const ship = static_cast<NetShip*>(known.ship.Get());
    if (!ship || !ship->GetShipRecord())
        return;
    // Loading sets up the ship's parts on another thread, so the record's weapons must wait until
    // that is done.
    ship->WaitForLoad();
    Arm(*ship->GetShipRecord(), news);
    ship->ReloadWeapons();
}

// Ships are announced whenever somebody joins, and when they have other weapons. One that is back from its
// end begins anew.
void TarnNetManager::Announce(const ShipAnnouncement& ship) {
    // Numbers are dealt in blocks, one to a peer: 2 * BlockSize + 5 belongs to block 2. By this a
    // machine recognises its own ships and ignores them.
    const std::int32_t block = ship.id / N5nSession::BlockSize;
    // A known, connected ship is checked for other weapons and nothing else; where it is comes
    // with its state.
    if (const auto known = foreign.find(ship.id); ship.connected && known != foreign.end())
        return Rearm(known->second, ship);
    if (block == game.multiplayer.session->GetPeerIndex() || foreign.size() >= MostForeignShips)
        return;
    // For a known ship that is back from its end, the old mirror has to go before the entry is
    // replaced, or foreign would lose track of it.
    Leave(ship.id, false);
    foreign[ship.id].news = ship;
}

// Does nothing for a number that isn't in foreign. That is so after NetShip::End, which has
// forgotten it, so the goodbye that follows an end doesn't explode the ship twice.
void TarnNetManager::Leave(std::int32_t id, bool explodes) {
    const auto found = foreign.find(id);
    if (found == foreign.end())
        return;
    auto* const ship = static_cast<NetShip*>(found->second.ship.Get());
    foreign.erase(found);
    if (!ship)
        return;
    game.multiplayer.session->DetachRemoteObject(id);
    if (explodes)
        ship->Explode();
    if (!ship->IsBeingRemoved() && ship->GetDescription())
        game.scenario->RemoveObject(*ship->GetDescription(), explodes);
}

void TarnNetManager::LeaveAll(std::int32_t block) {
    // Leave erases from foreign, which would invalidate the iterator of a loop over it, so the
    // numbers are gathered first.
    std::vector<std::int32_t> ids;
    for (const auto& [id, ship] : foreign)
        if (id / N5nSession::BlockSize == block)
            ids.push_back(id);
    for (const std::int32_t id : ids)
        Leave(id, false);
}

// ---- Every frame

void TarnNetManager::Update() {
    if (!game.world || !game.scenario || !game.starSystem || game.multiplayer.session->GetPeerIndex() < 0)
        return;
    if (game.multiplayer.session->GetServer() && game.multiplayer.type == MultiplayerState::SharedWorld)
        ShareTime();
    if (!game.multiplayer.IsFurtherMonitor()) {
        ShareLostAsteroids();
        ShareShips();
    }
    ShowShips();
}

// All have the host's time. It doesn't stand still while he looks at his menu.
void TarnNetManager::ShareTime() {
    constexpr double pause = 1; // seconds
    const double now = ClockSeconds(), passed = now - toldAt;
    if (passed < pause)
        return;
    // The host's own clock is caught up before it is told. If 100 was told and GameTime has stood
    // still for 1.1 seconds since, it moves to 101.1, and the others get that. The first time
    // there is nothing to count from.
    if (toldAt > 0)
        FollowTime(toldTime + passed);
    toldAt = now;
    toldTime = game.world->GameTime;
    game.multiplayer.session->SendUserData(WorldTime{toldTime}.Write());
}

// Whoever has come later, or has looked at his menu, is behind. Who stands on an asteroid goes along with it.
void TarnNetManager::FollowTime(double seconds) const {
    // Time moves forward only: a clock that is ahead, or less than 0.2 seconds behind, is left
    // alone, so that small differences don't make the world jump.
    constexpr double same = 0.2;
    const double late =
        game.world && !game.multiplayer.IsFurtherMonitor() ? seconds - game.world->GameTime : 0;
    if (late < same)
        return;
    game.world->GameTime = seconds;
    // The skipped time turns asteroids too. A ship on one has its offset from the asteroid's
    // middle rotated by the same turn, and its orientation as well; otherwise the ground would
    // turn away from under it.
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array) {
        auto* const ground = dynamic_cast<TurningGround*>(ship->GetCollidable());
        TurningGround::Turn asteroid;
        if (!ground || !ground->FindTurn(ship->GetPosition(), late, asteroid))
            continue;
        N5mMatrix turn;
        TVector<double> offset = ship->GetPosition() - asteroid.middle;
        ship->SetPosition(asteroid.middle + offset.TransformPoint(offset, asteroid.turn.ToMatrix(turn)));
        ship->SetOrientation(N5mQuaternion(ship->GetOrientation()).MultiplyInPlace(asteroid.turn));
    }
}

static CollidableAsteroid* FindAsteroids() { // where the player is
    for (std::uint32_t i = 0; i < Collidable::CollidableArray.Count(); ++i)
        if (auto* found = dynamic_cast<CollidableAsteroid*>(Collidable::CollidableArray[i]);
            found && found->IsInCollisions())
            return found;
    return nullptr;
}

// Again and again: somebody may have come since.
void TarnNetManager::ShareLostAsteroids() {
    constexpr double pause = 1; // seconds
    if (ClockSeconds() < nextNews)
        return;
    // Set before the checks below, so that a place without asteroids isn't searched again every
    // frame.
    nextNews = ClockSeconds() + pause;
    const CollidableAsteroid* const here = FindAsteroids();
    const dmLocation* const place = game.starSystem->GetDescription();
    LostAsteroids lost;
    if (!here || !place)
        return;
    for (const CGAsteroids::Asteroid& asteroid : here->field.GetRemoved())
        if (lost.asteroids.size() < LostAsteroids::Most)
            lost.asteroids.push_back({asteroid.special, asteroid.cell, asteroid.index});
    lost.place = place->Name.CharPtr();
    if (!lost.asteroids.empty())
        game.multiplayer.session->SendUserData(lost.Write());
}

void TarnNetManager::Remove(const LostAsteroids& lost) const {
    CollidableAsteroid* const here = FindAsteroids();
    // Cells and indices count within one place's field, so a list from elsewhere would remove the
    // wrong asteroids. The sender repeats its list about every second, so asteroids that are
    // already gone come again.
    const dmLocation* const place = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    if (!here || !place || place->Name != lost.place.c_str())
        return;
    for (const LostAsteroids::Asteroid& asteroid : lost.asteroids)
        here->Remove({asteroid.special, asteroid.cell, asteroid.index});
}

void TarnNetManager::ShareShips() {
    // Entries whose ship is gone must go first, as Tell uses its ship without asking for null.
    std::erase_if(own, [](const auto& ship) { return ship->IsOver(); });
    for (DynamicShip* object : AllCollection<DynamicShip>::Array) {
        // A ship is taken in while it is loaded and whole, but keeps its entry when it explodes,
        // so that Tell can still report the end.
        auto* const ship = dynamic_cast<Ship*>(object);
        const bool isMine = ship && !dynamic_cast<NetShip*>(object) && ship->IsLoaded() &&
                            !ship->IsExploded() && ship->GetShipRecord() && !ship->IsBeingRemoved();
        if (!isMine || std::ranges::any_of(own, [&](const auto& known) { return known->GetShip() == ship; }))
            continue;
        own.push_back(std::make_unique<SharedShip>(game, *this, *ship));
    }
    for (const auto& ship : own)
        ship->Tell();
}

void TarnNetManager::ShowShips() {
    for (auto& [id, ship] : foreign)
        if (ship.ship.IsNull() && FindPlace(*game.world, ship.news.system, ship.news.location) ==
                                      game.starSystem->GetDescription()) {
            ship.ship = MakeShip(ship.news);
            ship.news.connected = true; // he is back from his end once, also when we come here again
        }
}

NetShip* TarnNetManager::MakeShip(const ShipAnnouncement& news) {
    auto record = std::make_unique<dmShip>();
    const SphericalPosition place = SphericalPosition::FromPoint(news.position);
    // Ships of several players may have the same name, so the local one can differ from the
    // announced one. The test for "PlayerShip" below therefore looks at the news.
    record->Name = game.world->MakeUniqueName(news.name);
    record->Brand = (news.owner.empty() ? news.name : news.owner).c_str();
    record->Owner = news.owner.c_str();
    record->Model = news.model.c_str();
    record->typeRecord = game.world->FindEquipment(news.model);
    record->Hostility = news.hostility;
    record->AsteroidIndex = news.asteroid;
    record->Latitude = place.Latitude;
    record->Longitude = place.Longitude;
    record->Altitude = place.distance;
    record->Orientation = news.orientation;
    record->GodsMode = 1; // its owner knows what can harm it
    Arm(*record, news);
    // The location takes the record over, and from here on it is reached through added. The ship
    // has it as its description before the session can reach the ship by its number.
    dmLocationObject* const added = game.starSystem->GetDescription()->AddObject(std::move(record));
    auto* const ship = new NetShip(game, *this);
    game.scenario->RegisterObject(*ship);
    ship->InitFromDescription(added);
    game.multiplayer.session->RegisterRemoteObject(news.id, *ship);
    // Without an owner's name it is no player's ship. ShowShips sets connected after this call, so
    // PlayerRespawned is posted once for a return, however often the mirror is built again.
    const char* const event = news.owner.empty() ? "ShipCreated"
                              : news.connected   ? "PlayerConnected"
                                                 : "PlayerRespawned";
    game.vm->PostEvent(MakeShipEvent(event, *ship));
    if (game.multiplayer.type == MultiplayerState::MultiMonitor && news.name == "PlayerShip")
        game.multiplayer.followedObject = ship;
    return ship;
}
