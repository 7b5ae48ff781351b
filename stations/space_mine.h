#pragma once

#include "objects/artificial_object.h"
#include "stations/solid_body.h"

class dmSpaceMine;
struct dmSpaceMineInfo;

// Waits for a cruiser of the other side. When one stays near it for long enough, the mine flies at it,
// straight ahead. What becomes of it stands in its record.
class SpaceMine : public ArtificialObject, public SolidBody {
public:
    explicit SpaceMine(GameScene& game)
        : ArtificialObject(game)
        , SolidBody(static_cast<ArtificialObject&>(*this)) {}
    ~SpaceMine() override { LeaveList(); }

    LiveObject* GetTarget() const { return target; }
    bool IsFlying() const { return !waits; } // for tests

    float GetRadius() const override { return 2 * ArtificialObject::GetRadius(); } // pilots keep clear of it
    bool Fights(const LiveObject& other) const override;
    void Update() override;
    void LeaveSolver() override { LeaveCollisions(); }
    void OnHit(const WeaponHit& hit) override;

private:
    void Approach(dmSpaceMine& record, const dmSpaceMineInfo& type);
    bool MayHit(const LiveObject& other) const;
    void Launch();
    void Search(dmSpaceMine& record, const dmSpaceMineInfo& type);
    double MeasureDistance() const; // to the target's hull
    void Detonate(const TVector<double>& place);

    LiveObjectPointer target;
    TVector<double> direction;
    bool waits = true;
    bool foundEnemy = false; // and wasn't told by its record whom to hit
};
