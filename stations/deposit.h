#pragma once

#include "engine/core/all_collection.h"
#include "objects/artificial_object.h"
#include "objects/physics/collidable.h"

class ArtificialObjectList;
class IDirect3DTexture9;

// A place where metal can be mined, under a shield that holds off everybody but its own side, and their
// shots. The shield lives on what is installed there: when that can't take any more, it is gone. Its model is
// the shield, a sphere with a radius of a kilometre.
class Deposit : public ArtificialObject, public Collidable, public AllCollection<Deposit> {
public:
    using ArtificialObject::ArtificialObject;
    ~Deposit() override { LeaveList(); }

    bool IsShieldActive() const { return shieldActive; }      // for tests
    float GetRadius() const override { return shieldRadius; } // metres
    bool DarkensGround() const override { return false; }     // it is a shield

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void CreateShadow() override;
    void ReleaseShadow() override;
    void Update() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void RenderTransparent(int) override {} // nobody marks the whole sphere
    void LeaveSolver() override { LeaveCollisions(); }

    bool GetBounds(TVector<double>& centre, double& radius) const override;
    bool CollidesWith(PhysicalObject& object) override;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override;
    void OnHit(const WeaponHit& hit) override;

private:
    bool LetsThrough(const LiveObject* object) const;
    void DrawShield(IDirect3DTexture9* texture, float strength) const;

    float shieldRadius = 1000;
    bool shieldActive = false;
    IDirect3DTexture9* ripples = nullptr; // of the model store
    float rippleLevel = 0;                // 1 at the moment of a hit
    N5mVector rippleDirection{0, 0, 1};
};

// Null when there is none.
Deposit* FindNearestDeposit(ArtificialObjectList* objects, const TVector<double>& place);

// What is installed on a deposit. It unfolds before it works, and folds before it is taken away.
class DepositObject : public ArtificialObject {
public:
    enum State { New = 0, Working = 1, Packed = 2, Packing = 3, Unpacking = 4 };

    using ArtificialObject::ArtificialObject;
    ~DepositObject() override {
        LeaveList();
        Unload();
    }

    State GetState() const { return state; }
    virtual void SetState(State newState);
    bool isPlayers = false; // scripts hear when it works, and it goes when it has been packed

    void InitFromDescription(dmLocationObject* record) override;
    void Update() override;

private:
    void TellScripts(bool installed) const;
    void TakeAway();

    State state = New;
};

// Keeps the shield up, and does nothing else.
class DepositShield : public DepositObject {
public:
    using DepositObject::DepositObject;
};
