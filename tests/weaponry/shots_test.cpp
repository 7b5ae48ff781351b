#include "ships/ship_parts.h"
#include "tests/ai/fights.h"
#include "weaponry/weapons.h"

// Guns and launchers of the game's own ships.

namespace {

class Gunnery : public Fights {
protected:
    // Fires at what passes by, as somebody does who knows where it will be. Gives what that costs the target.
    double ShootAtPassing(const char* weapon, Weapon::Kind kind, double frames) {
        SetUp();
        field->game.clock.fixedStep = static_cast<float>(1 / frames);
        Ship& target = field->Add("Ship Mule", "Target", Enemy, field->At(0, 0, 900));
        const char* const gun = kind == Weapon::Primary ? weapon : "Stilet";
        Ship& shooter = field->Add("Ship Kestrel", "Shooter", Friend, field->At(0, 0, 0), "", 3,
                                   {gun, gun, kind == Weapon::Secondary ? weapon : "Hornet"});
        target.SetPhysicsEnabled(false);
        shooter.SetPhysicsEnabled(false);
        Weapons& weapons = shooter.GetWeapons();
        weapons.SetTargetAll(&target);
        weapons.StartLockSecondary();
        const N5mVector motion{90, 0, 0};
        for (double time = 0; time < 12; time += 1 / frames) {
            target.SetPosition(field->At(90 * (time - 6), 0, 900));
            target.SetVelocity(motion);
            shooter.GetParts().power.energy = 66;
            if (kind == Weapon::Secondary) {
                weapons.Fire(ShotTarget(&target), kind);
            } else {
                const double away = (target.GetPosition() - shooter.GetPosition()).Length();
                const float speed = weapons[0].GetShotSpeed(),
                            flight = speed > 0 ? static_cast<float>(away) / speed : 0;
                weapons.Fire(ShotTarget(target.GetPosition() + Widen(motion * flight)), kind);
            }
            field->Step();
        }
        double taken = 0;
        for (const N5cHandle& event : field->game.vm->PostedEvents())
            if (event.Member("type").GetString() == "ShipHit")
                taken += event.Member("damage").GetNumber();
        TearDown();
        return taken;
    }

private:
    void SetUp() override {
        if (!field)
            Fights::SetUp();
    }
    void TearDown() override {
        if (field)
            Fights::TearDown();
    }
};

} // namespace

TEST_F(Gunnery, HurtsAsMuchAtAnyFrameRate) {
    for (const auto& [weapon, kind] : {std::pair{"Stilet", Weapon::Primary},
                                       {"Talon", Weapon::Primary},
                                       {"Rattle", Weapon::Primary},
                                       {"Anvil", Weapon::Primary},
                                       {"Wasp", Weapon::Secondary},
                                       {"Hornet", Weapon::Secondary}}) {
        const double usual = ShootAtPassing(weapon, kind, 60);
        EXPECT_GT(usual, 0) << weapon;
        for (const double frames : {20, 200})
            EXPECT_NEAR(ShootAtPassing(weapon, kind, frames) / usual, 1, 0.1)
                << weapon << " " << frames << " " << usual;
    }
}
