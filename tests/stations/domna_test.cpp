/*
 * Takes a dome through its states: closed, open and closed again, then broken by a bomb, with a
 * loose part that falls and settles, saved, loaded, mended and broken once more. Roof and part
 * move on while Wait lets time pass. The record in the world stays when a dome is removed, so it
 * carries the state from one dome to the next.
 */
#include "stations/domna.h"

#include "stations/domna_part.h"
#include "tests/stations/site.h"
#include "world/domna.h"

TEST_F(Site, DomesOpenAndClose) {
    auto& dome = Bring<Domna>("Greenhouse");
    Wait(0.1f);
    Look("dome.png", dome, {900, -1700, 1000}, {0, 0, 200});
    // A straight line from 900 down to 30 metres that meets nothing, neither the roof nor what
    // stands below it.
    const auto isWayFree = [&](float aside) { // down into the town
        RayHit hit;
        return !dome.TestSegment(Beside(dome, {aside, 0, 900}), Beside(dome, {aside, 0, 30}), hit,
                                 AllCollisionKinds);
    };
    constexpr float street = 32;
    EXPECT_FALSE(isWayFree(street) || isWayFree(200));
    dome.OpenRoof();
    Wait(5.2f);
    EXPECT_TRUE(isWayFree(street));
    // The record has the position already, though nothing has been saved here.
    EXPECT_FLOAT_EQ(dynamic_cast<dmDomna&>(*dome.GetDescription()).AnimationPosition, 1);
    Look("dome_open.png", dome, {900, -1700, 1000}, {0, 0, 200});
    dome.CloseRoof();
    // Closing takes more than 4.8 seconds and at most 5.2, in which the roof also opened.
    Wait(4.8f);
    EXPECT_EQ(dome.GetState(), Domna::Closing);
    Wait(0.4f);
    EXPECT_EQ(dome.GetState(), Domna::Closed);
}

TEST_F(Site, DomesBreakAndTheirPieceComesToRest) {
    for (const float frame : {0.05f, 0.0166f, 0.005f}) {
        SCOPED_TRACE(frame);
        auto& dome = Bring<Domna>("Greenhouse");
        auto& record = dynamic_cast<dmDomna&>(*dome.GetDescription());
        Ship& attacker = BringShip("Guard", Beside(dome, {0, 0, 1500}), Enemy);
        Weapon& gun = attacker.GetWeapons()[0];
        // The gun passes for a bomb during one shot only. Its kind is put back because the plain
        // shots of the next round must not break the dome.
        const auto bomb = [&](Domna& target) {
            auto* const type = const_cast<dmWeaponInfo*>(gun.GetInfo());
            const N5String kind = std::exchange(type->SubType, N5String("Bombs"));
            Shoot(target, gun, attacker, Beside(target, {0, 0, 560}), 1);
            type->SubType = kind;
        };
        TakeEvents();
        Shoot(dome, gun, attacker, Beside(dome, {0, 0, 560}), 100);
        EXPECT_EQ(dome.GetState(), Domna::Closed) << "only bombs break it";
        bomb(dome);
        ASSERT_EQ(dome.GetState(), Domna::Broken);
        EXPECT_EQ(TakeEvents(), "ObjectDestroyed ");
        Wait(2, frame);
        if (frame > 0.04f)
            Look("dome_breaks.png", dome, {900, -1700, 1000}, {0, 0, 200});
        // Stops as soon as the part has settled, and gives up after 90 seconds.
        for (int second = 0; second < 90 && dome.GetState() == Domna::Broken; ++second)
            Wait(1, frame);
        EXPECT_EQ(dome.GetState(), Domna::Settled);
        // Measured from the dome itself, so that z is the height above or below its base.
        const N5mVector place = dome.GetPart()->GetPosition();
        EXPECT_LT(place.Length(), 2500) << "not over the hills";
        EXPECT_LT(std::abs(place.z), 300) << "on the ground, and not on the roof";
        if (frame > 0.04f)
            Look("dome_settled.png", dome, {900, -1700, 1000}, {0, 0, 200});

        // A saved game has it where it lies, also when the planet has turned since.
        dome.SaveToDescription();
        game->RemoveTask(&dome);
        Wait(0.1f);
        const double turn = frame > 0.04f ? 0.01 : 0; // 60 kilometres, to where other hills are
        // The ground turns one way and the longitude goes back by the same angle, with the
        // orientation following. Other ground then lies under the part, which may so end up 300
        // metres from its old place instead of 2.
        dynamic_cast<dmPlanet&>(*record.location).GroundTurn += turn;
        record.Longitude -= turn;
        record.Orientation.RotateAroundAxis({0, 1, 0}, turn);
        auto& again = Bring<Domna>("Greenhouse");
        Wait(0.5f, frame);
        ASSERT_TRUE(again.GetPart());
        EXPECT_LT((again.GetPart()->GetPosition() - place).Length(), turn > 0 ? 300 : 2);

        // A mission may mend it, until it breaks once more.
        const WeakReference<DomnaPart> piece = again.GetPart();
        again.OpenRoof();
        again.CloseRoof();
        Wait(0.1f, frame);
        bomb(again);
        Wait(0.1f, frame);
        ASSERT_EQ(again.GetState(), Domna::Broken);
        // The second break makes a new part, and the old one must be gone by then.
        EXPECT_TRUE(again.GetPart() && !piece.Get());
        game->RemoveTask(&again);
        Wait(0.1f);
        // The next round brings its dome from this same record and needs it whole.
        record.State = Domna::Closed;
        game->RemoveTask(&attacker);
    }
}
