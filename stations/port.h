#pragma once

#include "interiors/interior.h"
#include "objects/multitarget_object.h"
#include "stations/approach_lights.h"
#include "stations/gun_towers.h"
#include "stations/hull_lights.h"
#include "stations/solid_body.h"
#include "stations/station_armour.h"
#include "stations/station_kinds.h"
#include "weaponry/weapons.h"

#include <memory>
#include <vector>

class GameScene;
class Ship;
class dmPort;

// A station with gun towers. Ships land on it and park in its places; the player is let in where he stands.
// Everything that belongs to a type of port stands in one description, see content/files/Models/Port.
class Port : public PortBase, public Interior, public SolidBody, public MultitargetObject, public LitHull {
public:
    explicit Port(GameScene& game);
    ~Port() override;
    using LiveObject::game; // not that of the rooms

    dmPort* GetPortRecord() const; // null when nothing describes it
    bool IsDestroyed() const { return destroyed; }
    void LaunchShip(Ship& ship); // out of its rooms, over the exit
    // On a free place, or over the exit when there is none. Players of a session who arrive at the same time
    // don't know of each other yet: each counts the free places up to his number.
    void ParkShip(Ship& ship, int playerNumber = 0);

    Weapons weapons;
    StationArmour armour;
    void ApplyHit(const N5mVector& point, float damage, float energyShare); // the place in its own frame
    LiveObject* GetLastAttacker() const { return lastAttacker; }            // while a hit is dealt with

    bool Fights(const LiveObject& other) const override;
    const DamageSystem* GetDamageSystem() const override { return &armour.system; }
    const std::vector<std::unique_ptr<TowerGuns>>& GetTowers() const { return towers.GetAll(); }
    void RetargetTowers(); // after the targets of its record have changed

    // ---- Its life

    void Update() override;
    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void RemoveFromScene() override;
    void Explode() override; // once
    bool HasShadow() const override { return true; }
    void Render(DWORD flags, DrawExtra extra) override;

    // ---- Where ships stand

    int GetParkingPlaceCount() const override;
    N5mVector GetParkingPlacePosition(int index) const override;
    N5mVector GetExitPosition() const override { return IsLoaded() ? exitPosition : N5mVector(); }

    // ---- What meets it

    bool TestSphere(const Sweep& sweep, SweepHit& hit) override;
    void OnHit(const WeaponHit& hit) override;

    // ---- Where others aim at it: its towers

    MultitargetObject* GetMultitarget() override { return this; }
    int GetTargetCount() const override { return IsLoaded() ? static_cast<int>(GetTowers().size()) : 0; }
    int GetTargetGroup(int index) const override { return IsLoaded() ? index + 1 : None; }
    bool IsTargetInGroup(int index, int group) const override;
    int GetTargetGroupByName(std::string_view name) const override;
    TargetPoint GetTargetPoint(int index) const override;

    HullLights& GetHullLights() override { return lights; }

protected:
    void LaunchPlayer(bool withFilm, bool leavesInterior) override;
    void OnLoading() override;
    void OnLoaded() override;

private:
    bool HoldsWhatIsInside() const override { return false; }
    bool IsAlive() const { return IsLoaded() && !destroyed; }
    void ReadPlaces();
    void FindParkedShips(const Ship& newcomer);
    N5mQuaternion GetShipOrientation() const; // of those that stand on it
    void BindModel();
    void ChooseShotTests();
    bool MayFire() const;
    double GetPlayerDistance() const; // metres; 0 without a player

    N5String dataFile;
    N5mVector exitPosition;
    N5mMatrix exitMatrix;
    GunTowers towers;
    LiveObjectPointer lastAttacker;
    HullLights lights;
    std::vector<std::unique_ptr<ApproachLights>> approachLights;
    N5tNode* boundModel = nullptr;
    bool destroyed = false;
};
