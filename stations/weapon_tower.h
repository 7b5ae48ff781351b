#pragma once

#include "stations/deposit.h"
#include "stations/solid_body.h"
#include "weaponry/turret.h"
#include "weaponry/weapons.h"

// A gun turret that guards a deposit. It fires at whoever fights its side; its shield takes a tenth of each
// hit as long as it lasts, then its armour takes the rest.
class WeaponTower : public DepositObject, public SolidBody {
public:
    explicit WeaponTower(GameScene& game);
    ~WeaponTower() override {
        LeaveList();
        Unload();
    }

    bool IsActive() const { return active; }
    void SetActive(bool on) { active = on; }
    void SetMissFactor(float metres) { turret.missFactor = metres; }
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
    N5tNode& FindSolidPart(N5tNode& model, const RayHit& hit) const override {
        return FindColumn(model, hit);
    }
    void Fight(float time);
    void ChooseTarget();

    Weapons weapons{*this};
    Turret turret{*this, weapons};
    bool active = true;
    LiveObjectPointer target;
    float targetTime = 0; // seconds since it was chosen
};
