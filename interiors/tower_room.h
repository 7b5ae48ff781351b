#pragma once

#include "interiors/room.h"
#include "player/gun_post.h"
#include "weaponry/shot_sounds.h"
#include "weaponry/weapon.h"

#include <vector>

class Port;
class TowerGuns;

// The cabin of a port's gun tower, over the space outside. Its room type's TowerIndex says which tower. Space
// mans the guns: the mouse turns the tower and the left button fires, two of four barrels at a time.
//
// The model has a camera and the nodes "stvol_01" to "stvol_04", the barrels, which point along their Y.
class ExternTowerRoom final : public InteriorRoom, public GunPost, Weapon::AttackEvent {
public:
    explicit ExternTowerRoom(const Plan& plan);
    ~ExternTowerRoom() override;

    void Update() override;
    void Skip() override; // takes the guns, or lets go of them
    bool OnInput(std::uint32_t type, std::int32_t index, float value) override;
    bool IsFree() const override { return !manned && InteriorRoom::IsFree(); }
    bool IsHidden() const override { return true; }

    N5mMatrix GetViewMatrix() const override;
    N5mMatrix GetProjection() const override;
    void DrawScene(DWORD flags, DrawExtra extra) override;

    // ---- What is outside, seen along the barrels

    double GetFieldOfView() const override;
    ScreenView GetOutsideView() const override;
    TVector<double> GetPlace() const override;
    std::vector<Weapon*> GetGuns() const override;
    const Weapon* GetGun() const override;
    Port* GetPort() const override { return port; }

private:
    struct Barrel {
        NodePose pose;
        float recoil = 0; // metres
    };

    void FindBarrels();
    void MountGuns(); // so that the shots leave the barrels that he sees
    void Turn(float time);
    void Fire(float time);
    void OnWeaponFired(Weapon& weapon) override;

    Port* const port; // whose room this is; null in another object
    const WeakReference<TowerGuns> tower;
    const N5tView* eye = nullptr;
    std::vector<Barrel> barrels;
    std::vector<Weapon::Mount> mountsBefore;
    ShotSounds sounds;
    N5mMatrix shake;
    float shakeStrength = 0; // radians
    float untilVolley = 0;   // seconds
    bool manned = false;
    bool secondPair = false; // fires next
};
