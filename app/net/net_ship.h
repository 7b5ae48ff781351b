#pragma once

#include "game/net/net_object.h"
#include "game/net/ship_messages.h"
#include "ships/ship.h"
#include "weaponry/weapons.h"

class GameApp;
class TarnNetManager;
struct MultiplayerState;

// A ship that another machine flies. It is where its owner says; hits are told to him. Its rockets outlive
// it, as they do on his machine.
class NetShip final : public Ship, public N5nNetObject, Weapons::Events {
public:
    NetShip(GameApp& game, TarnNetManager& manager);
    ~NetShip() override; // with its record

    void Update() override;
    void RemoveFromWorld() override;
    using Ship::Render;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;
    void OnHit(const WeaponHit& hit) override;
    void OnRammed(const Ship* by) override; // tells its owner
    void OnMessage(std::span<const BYTE> message) override;
    std::string GetDebugText(std::string text) const override;

protected:
    void OnDestroyed() override {} // its owner says when it is over

private:
    void OnRocketGone(Weapons& set, Weapon& weapon, std::uint32_t shot) override;
    void RemoveRecord();
    void EndRocketOfOwner(const ShipRocketEnd& rocket) const;
    void Follow(const ShipState& state);
    void End(const ShipEnd& end);
    void Show(const ShipDamage& damage);
    void Show(const ShipShot& shot);

    MultiplayerState& multiplayer;
    TarnNetManager& manager;
    TVector<double> place;
    N5mQuaternion turn;
    bool isPlaced = false, showsDamage = false;
    std::int32_t wreckNumber = -1; // in the session, also when its owner has a new ship with that number
};

// The network part of a ship of this machine.
class SharedShip final : public N5nNetObject, Weapons::Events {
public:
    SharedShip(GameApp& game, TarnNetManager& manager, Ship& ship);
    ~SharedShip() override; // tells the others

    bool IsOver() const { return !GetShip(); }
    Ship* GetShip() const;
    void Tell(); // the others where it is, that it has exploded, that it is back

    void OnMessage(std::span<const BYTE> message) override;
    void OnNotice(DPNID player) override;
    void OnUnregister(DPNID player) override;

private:
    void OnReloaded(Weapons& set) override;
    void OnWeaponFired(Weapons& set, Weapon& weapon) override;
    void OnRocketGone(Weapons& set, Weapon& weapon, std::uint32_t shot) override;
    bool IsInDock() const; // where nobody sees it
    void TellOfEnd();
    void SayGoodbye(DPNID player) const;
    void Register(); // anew in each location
    void SendState();
    void SendDamage();

    GameApp& game;
    TarnNetManager& manager;
    LiveObjectPointer pointer;
    const dmLocation* location = nullptr; // in which the others know it
    bool exploded = false;                // and not back yet
    std::vector<float> toldDamage;
    double sinceDamage = 0; // seconds since they were told
};
