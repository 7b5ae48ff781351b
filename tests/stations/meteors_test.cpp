/*
 * Runs a live Meteors task against a scenario whose shower the test turns up and down, and watches
 * how many meteors there are, how brightly they are drawn and what they do to the ship. Wait moves
 * the game on, so a change to the shower shows in the frames after it. The steps build on one
 * another: the meteors left by one are those that the next one counts.
 */
#include "stations/meteors.h"

#include "effects/near_far_split.h"
#include "objects/meteor_shower.h"
#include "objects/scenario.h"
#include "tests/stations/site.h"

namespace {

struct OnlyMeteors final : Scenario {
    const MeteorShower* GetMeteors() const override { return &meteors; }
    void Update() override {}
    void RemoveObject(dmLocationObject&, bool) override {}
    void RenderShips(const ShipView&, const ShipFilter&, bool, DWORD, DrawExtra) override {}
    void RenderPointSiluettes(const ShipView&, const ShipFilter&, SilhouetteMarker&,
                              SilhouettePoints&) override {}

    MeteorShower meteors;
};

} // namespace

TEST_F(Site, MeteorsStreamPastThePlayerAndHitHim) {
    auto made = std::make_unique<OnlyMeteors>();
    // Taken before the move: just the pointer changes hands, so this reference holds until the
    // scenario is reset at the end.
    MeteorShower& shower = made->meteors;
    game->scenario = std::move(made);
    ship->SetSynchronous(true);
    ship->InitFromDescription(game->world->FindObject("Guard"));
    ship->Instantiate();
    auto* const meteors = new Meteors(*game);
    game->AddTask(meteors);
    Wait(0.2f);
    EXPECT_EQ(meteors->Count(), 0);

    shower.SetDensity(7);
    EXPECT_EQ(shower.density, 1);
    shower.SetDensity(0.5f);
    Wait(0.15f);
    EXPECT_GT(meteors->Count(), 190);
    Wait(1.5f); // they come from afar
    nearFarSplit = {1000, true};
    const auto draw = [&](float airDensity, const char* name) {
        ship->GetEnvironment().airDensity = airDensity;
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth, 0);
        DevSetTransform(TransformWorld, {});
        DevSetTransform(TransformView, {});
        DevSetTransform(TransformProjection, Lens(1, 1000), 1);
        meteors->Render({}, Lens(1, 1000), 16);
        DevEndScene();
        double light = 0;
        for (const D3DCOLOR pixel : Save(name).pixels)
            light += pixel >> 16 & 255;
        return light;
    };
    const double cold = draw(0, "meteors.png");
    EXPECT_GT(cold, 0);
    EXPECT_GT(draw(1, "burning_meteors.png"), 1.2 * cold) << "they burn in air";

    // Those that were seen go when they leave the view.
    const auto countInNextFrame = [&] {
        // Exactly one frame: the step is as long as the time asked for, so the loop in Wait runs
        // once.
        Wait(0.001f, 0.001f);
        return meteors->Count();
    };
    // Without new arrivals a drop in the count isn't filled up again, so it shows how many left
    // the view.
    shower.SetDensity(0);
    const int all = countInNextFrame();
    meteors->Render(N5mMatrix().RotationY(3.14), Lens(1, 1000), 16);
    const int left = countInNextFrame();
    EXPECT_LT(left, all - 3);
    EXPECT_GT(left, all / 2);

    shower.SetDensity(1);
    shower.speed = 1200;
    Wait(20, 0.02f);
    EXPECT_GT(meteors->Count(), 190) << "new ones come";
    EXPECT_GT(GetDamage(*ship), 30 * shower.damage) << "they are as thick as they look";

    // A shot takes the one that it meets.
    const TVector<double> place = meteors->GetPosition(0), from = place + TVector<double>{0, 50, 0};
    RayHit hit;
    hit.queryKind = RayHit::ShotQuery;
    ASSERT_TRUE(meteors->TestSegment(from, place, hit, AllCollisionKinds));
    const int before = meteors->Count();
    // The hit names neither attacker nor weapon, just the point that the test above found on the
    // way to meteor 0.
    meteors->OnHit({nullptr, nullptr, hit.point, 1});
    EXPECT_EQ(meteors->Count(), before - 1);

    shower.SetDensity(0);
    Wait(6);
    EXPECT_EQ(meteors->Count(), 0);
    game->scenario.reset();
}
