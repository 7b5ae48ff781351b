#pragma once

#include "objects/artificial_object.h"
#include "stations/solid_body.h"
#include "weaponry/turret.h"
#include "weaponry/weapons.h"

#include <vector>

class dmGroundMateriel;
struct dmGroundMaterielInfo;

// An armed vehicle on a planet's ground. Alone it waits for enemies, drives up to them and fires; scripts
// send it somewhere, or name those that it shall attack.
class GroundMateriel : public ArtificialObject, public AllCollection<GroundMateriel>, public SolidBody {
public:
    enum Order { Wait = 0, Move = 1, MoveAndFight = 2, Attack = 3 };

    explicit GroundMateriel(GameScene& game);
    ~GroundMateriel() override {
        LeaveList();
        Unload();
    }

    void SetOrder(const TVector<double>& point, bool fights); // metres, in the location
    // One of them after the other, until none is left.
    void ChooseTarget(const TArray<dmLocationObject*>& list);
    void LaunchPhotoRocket(); // straight up
    Order GetOrder() const { return order; }
    LiveObject* GetTarget() const { return target; }

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void Update() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void ReleaseShadow() override { weapons.BindToModel(nullptr); }
    void LeaveSolver() override { LeaveCollisions(); }
    void OnHit(const WeaponHit& hit) override;

protected:
    void OnLoaded() override;

private:
    dmGroundMateriel* GetRecord() const;
    const dmGroundMaterielInfo* GetType() const;
    void ResumeOrder(const dmGroundMateriel& record);
    void DriveTo(const TVector<double>& point, double nearness = 1); // metres
    double GetRoom(const GroundMateriel& other) const;               // metres that the two keep between them
    const GroundMateriel* FindInWay(const TVector<double>& way) const;
    const ArtificialObject* FindBuildingInWay(const TVector<double>& way, const TVector<double>& there) const;
    TVector<double> PassBy(const LiveObject& other) const; // the direction for it
    void StandOnGround(const N5mVector& ahead, float time);
    void FollowOrder(dmGroundMateriel& record);
    void Fight(float time);
    void SetTarget(LiveObject* object);
    bool IsEnemy(const LiveObject& object) const;
    void FindTarget();
    void TakeNextFromList();

    Weapons weapons{*this};
    Turret turret{*this, weapons};
    Order order = Wait;
    TVector<double> orderPoint;
    TVector<double> heading; // a direction; 0 while it stands
    TVector<double> goal;    // to which it drives, or has driven
    bool isThere = true;     // or as near as others let it come
    float hindered = 0;      // seconds, by others in its way
    std::vector<WeakReference<dmLocationObject>> list;
    LiveObjectPointer target;
    float targetTime = 0; // seconds
    bool owesPhoto = false;
};
