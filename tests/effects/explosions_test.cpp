/*
 * Lets explosions run in a simulated game and judges them by the light at chosen places of the
 * drawn pictures and by the tasks that remain. An effect is added to the game, Wait or Step moves
 * time on, Draw renders what is there, and the result is compared with EmptyPicture. The game
 * lives on between the rounds of a loop, so loops that start and draw new effects in each round
 * wait at its end until the old ones are gone. Settings are written to ini files just before an
 * explosion reads them.
 */
#include "effects/effect_scene.h"
#include "effects/explosion_billboards.h"
#include "effects/explosion_ring.h"
#include "effects/explosion_scenario.h"
#include "effects/explosion_smoke.h"
#include "effects/land_explosion.h"
#include "effects/mega_explosion.h"
#include "effects/near_far_split.h"
#include "effects/prepare_effects.h"
#include "objects/location.h"
#include "objects/smoke.h"
#include "tests/effects/stage.h"

#include <fstream>

namespace {

class Explosions : public Stage {
protected:
    Explosions()
        : Stage(320, 240) {}

    // Uses the default mask of DrawTasks, which leaves out explosions started for a room;
    // AreSeenInRooms relies on this.
    Picture Draw() {
        BeginPicture();
        DrawTasks();
        return EndPicture();
    }
    // Goes in steps of 0.05 s so that effects age as in a running game and not in one leap. The
    // time is rounded up to whole steps: 0.1 takes two, and 0.01 would still take one.
    void Wait(float seconds) {
        for (float time = 0; time < seconds; time += 0.05f)
            Step(0.05f);
    }
};

} // namespace

TEST_F(Explosions, FlashBurnSmokeAndLeaveNothing) {
    const Picture empty = EmptyPicture();
    for (const unsigned kind : MegaExplosion::Kinds) {
        SCOPED_TRACE(kind);
        SeedRandom(5); // whatever kinds came before
        Sheet sheet(4);
        // One stands on the left before the dark sky, the other on the right before the planet.
        // Only the left one is measured.
        for (const float x : {-28.0f, 28.0f})
            MegaExplosion::Start(*game, {x, 0, 0}, 12, {}, kind);
        Wait(0.1f);
        const Picture flash = Draw();
        EXPECT_GT(At(flash, -28, 0).Sum(), 600);
        sheet.Add(flash);
        Wait(0.6f);
        const Picture fire = Draw();
        // Fire has more red than blue, so the greatest difference among nine places around the
        // left explosion counts. A cloud with red 90 and blue 60 gives 30 and is enough; starting
        // from 0 keeps bluish places from counting.
        int heat = 0;
        for (const float x : {-34.0f, -28.0f, -22.0f}) // some kinds begin with single clouds
            for (const float y : {-6.0f, 0.0f, 6.0f}) {
                const Seen cloud = At(fire, x, y, 2);
                heat = std::max(heat, cloud.r - cloud.b);
            }
        EXPECT_GT(heat, 20);
        sheet.Add(fire);
        for (int i = 0; i < 6; ++i) {
            Wait(0.5f);
            sheet.Add(Draw());
        }
        sheet.Save("explosion" + std::to_string(kind) + ".png"); // to be looked at
        // Nearly 14 seconds have passed after this. The picture must then equal the empty one
        // exactly and no task may be left, or a long fight would pile them up and the next kind
        // would be drawn over the remains of this one.
        Wait(10);
        EXPECT_EQ(Draw(), empty);
        EXPECT_FALSE(game->FindTask<MegaExplosion>());
        EXPECT_FALSE(game->FindTask<ExplosionElement>());
    }
}

TEST_F(Explosions, ComeAsTheirScenarioSays) {
    // The stream is a temporary, so the file is closed and complete at the end of this statement,
    // before the explosion reads it.
    std::ofstream("scenario.ini") << "[Explosion]\n"
                                     "effect7Type=scenario\n"
                                     "effect7Event0=Flash\n"
                                     "effect7Event1=billboards\neffect7Event1Time=1\neffect7Event1Count=3\n"
                                     "effect7Event1Texture0=Resources\\Explosions\\puff0.tga\n"
                                     "effect7Event2=ring\neffect7Event2Time=0.5\n" // with the one before
                                     "effect7Event3=smoke\n"                       // unknown: the last
                                     "effect7Event4=flash\neffect7Event4Length=100\n";
    // The 7 selects the keys that begin with effect7.
    game->AddTask(new MegaExplosion(*game, "scenario.ini", "Explosion", {}, 10, {}, 7, false));
    Step(0.1f);
    EXPECT_TRUE(game->FindTask<MegaExplosionFlash>());
    // About 0.8 s in all. The ring asks for 0.5 but is still absent, because an event never comes
    // before the one listed ahead of it, and the billboards wait for second 1.
    Wait(0.7f);
    EXPECT_FALSE(game->FindTask<MegaExplosion>()) << "it has given everything to its scenario";
    EXPECT_FALSE(game->FindTask<MegaExplosionPart>());
    EXPECT_FALSE(game->FindTask<ExplosionRing>());
    // At about 1.3 s the billboards are due, and the ring comes along with them.
    Wait(0.5f);
    EXPECT_TRUE(game->FindTask<MegaExplosionPart>());
    EXPECT_TRUE(game->FindTask<ExplosionRing>());
    Wait(6);
    // Had the list gone on after the unknown kind, the flash of event 4 with its length of 100
    // would still be here.
    EXPECT_FALSE(game->FindTask<ExplosionScenario>());
    EXPECT_FALSE(game->FindTask<ExplosionElement>());
}

TEST_F(Explosions, BendThePictureBehindThem) {
    game->AddTask(new MegaExplosionEmbmPart("Resources\\Explosions\\wave.tga", {0, 0, 0}, 40, 1, 2));
    Wait(0.1f);
    // The picture begins as pure blue, so red or green at the wave can come only from the wave
    // itself, while blue has to stay at its full 255.
    BeginPicture(0x0000FF, 0x0000FF);
    DrawTasks(ExplosionElement::DistortionMask);
    const Picture wave = EndPicture();
    wave.SavePng("wave.png"); // to be looked at
    const Seen front = At(wave, 13, 0, 4);
    EXPECT_GT(front.r + front.g, 20);
    EXPECT_EQ(front.b, 255);
}

namespace {

// A location reduced to its air: every place lies at distance zero from the surface and has the
// same density, which is handed over in z. The density is a plain field so that a test can change
// it while the game holds the object.
struct Air : TarnLocation {
    float Radius() const override { return 1; }
    float SurfaceDistance(const TVector<double>&, Collidable**) override { return 0; }
    N5mVector AtmosphereDensity(const TVector<double>&) const override { return {0, 0, density}; }
    float density = 1;
};

} // namespace

// A column above the place, seen from the side.
TEST_F(Explosions, RaiseSmokeOverLandWithAir) {
    // So far out a float moves in steps of 0.5, which is why places are given in doubles.
    const TVector<double> place{0, 6e6, 0};
    ship->SetPosition(place + TVector<double>{0, 100, 0});
    view = N5mMatrix().TranslationXYZ(0, 0, 400);
    auto air = std::make_unique<Air>();
    // Taken before the move, since air is null afterwards. It stays valid as long as the game
    // keeps this location.
    Air& around = *air;
    game->starSystem = std::move(air);
    Picture pictures[2];
    // The same explosion without air and then with it; density > 0 gives index 0 or 1. Only the
    // second may raise a column, so its picture has to be clearly brighter up on the left.
    for (const float density : {0.0f, 1.0f}) {
        around.density = density;
        MegaExplosion::Start(*game, place, 25, {}, 3);
        Wait(1.2f);
        pictures[density > 0] = Draw();
        // Long enough for the column to vanish, so that the first explosion isn't in the second
        // picture and the checks at the end find no task.
        Wait(40);
    }
    pictures[1].SavePng("smoke_column.png"); // to be looked at
    EXPECT_GT(At(pictures[1], -20, 20, 5).Sum(), At(pictures[0], -20, 20, 5).Sum() + 100);
    EXPECT_FALSE(game->FindTask<LandExplosion>());
    EXPECT_FALSE(game->FindTask<Smoke>());
}

TEST_F(Explosions, AreSeenInRooms) {
    const Picture empty = EmptyPicture();
    // If the place were taken as one in space, the explosion would be 5e6 away from the ship and
    // nothing of it would be seen.
    ship->SetPosition({5e6, 0, 0}); // the room has places of its own
    MegaExplosion::Start(*game, {-28, 0, 0}, 12, {}, 0, true);
    Wait(0.1f);
    BeginPicture();
    DrawTasks(ExplosionElement::RoomMask);
    EXPECT_GT(At(EndPicture(), -28, 0).Sum(), 600);
    EXPECT_EQ(Draw(), empty) << "nothing of it is outside";
}

// A size of nothing, and settings that somebody has spoilt.
TEST_F(Explosions, EndWhateverDescribesThem) {
    // Counts that are negative or far too large, and lengths of zero or less. Used as they stand,
    // two billion billboards would take all memory, and a share of a length of zero would be a
    // division by zero.
    std::ofstream("spoilt.ini")
        << "[Explosion]\neffect0partNumber=2000000000\neffect0Particles=-7\neffect0ConsiquentExplosions=-1\n"
           "effect0flashtexture=Resources\\Explosions\\flash.tga\neffect0flashtime=0\n"
           "effect0RingRadius=-3\n"
           "effect1Type=scenario\neffect1Event0=billboards\neffect1Event0Count=2000000000\n"
           "effect1Event0Texture0=Resources\\Explosions\\puff0.tga\neffect1Event0Length=0\n"
           "effect1Event1=ring\neffect1Event1Length=-4\n";
    const Picture empty = EmptyPicture();
    for (const float size : {0.0f, -4.0f, 10.0f}) {
        MegaExplosion::Start(*game, {}, size, {}, 1);
        for (const unsigned kind : {0u, 1u})
            game->AddTask(new MegaExplosion(*game, "spoilt.ini", "Explosion", {}, size, {}, kind, false));
        // Drawn before any time has passed, so that an age of zero is covered too. The picture
        // itself isn't looked at.
        Draw();
        Wait(16);
        EXPECT_EQ(Draw(), empty) << size;
        EXPECT_FALSE(game->FindTask<ExplosionElement>()) << size;
    }
}

// Also when the camera stands in the middle of the scene, as in a cockpit.
TEST_F(Explosions, HaveARingSeenFromEverywhere) {
    const Picture empty = EmptyPicture();
    for (const float eye : {0.0f, 100.0f}) {
        // The eye and the ring are moved against each other, so the ring is 100 ahead in both
        // rounds: once it stands at z = 100 before an eye at the origin, once at the origin before
        // an eye moved back.
        view = N5mMatrix().TranslationXYZ(0, 0, eye);
        for (const ExplosionRing::Half half : {ExplosionRing::Front, ExplosionRing::Back})
            game->AddTask(new ExplosionRing("Resources\\Explosions\\ring.tga", {0, 0, 100 - eye}, 60, half,
                                            N5mVector{0, 0.6f, 0.8f}, 4));
        Wait(1);
        const Picture ring = Draw();
        // Counts half columns: each of the 320 columns has an upper half, read from the top down,
        // and a lower half, read from the bottom up. That makes 640 at most, and one changed pixel
        // is enough for a half to count.
        int seen = 0;
        for (UINT x = 0; x < Width; ++x)
            for (const bool above : {true, false}) {
                bool column = false;
                for (UINT y = 0; y < Height / 2; ++y)
                    column |=
                        ring.At(x, above ? y : Height - 1 - y) != empty.At(x, above ? y : Height - 1 - y);
                seen += column;
            }
        EXPECT_GT(seen, 100) << eye;
        Wait(4);
    }
}

// Whoever is near its plane would see a sheet across half of the picture.
TEST_F(Explosions, HaveARingThatPassesTheEyeUnseen) {
    const Picture empty = EmptyPicture();
    // The ring lies flat, two metres below the eye, and is large enough to pass it while it grows.
    for (const ExplosionRing::Half half : {ExplosionRing::Front, ExplosionRing::Back})
        game->AddTask(
            new ExplosionRing("Resources\\Explosions\\ring.tga", {0, -2, 0}, 200, half, {0, 1, 0}, 4));
    std::size_t most = 0;
    for (int i = 0; i < 40; ++i) {
        Wait(0.1f);
        const Picture ring = Draw();
        std::size_t seen = 0;
        // Compares green only, and a difference of up to 8 doesn't count as seen.
        for (std::size_t pixel = 0; pixel < ring.pixels.size(); ++pixel)
            seen += (ring.pixels[pixel] >> 8 & 255) > (empty.pixels[pixel] >> 8 & 255) + 8;
        most = std::max(most, seen);
    }
    // The lower limit keeps a ring that isn't drawn at all from passing. The upper one is a tenth
    // of the picture, 7680 of 76800 pixels.
    EXPECT_GT(most, 100u);
    EXPECT_LT(most, empty.pixels.size() / 10);
}

// Each part is in one of the two halves of a location, never in both.
TEST_F(Explosions, AreDrawnNearOrFar) {
    auto* part = new MegaExplosionFlash("Resources\\Explosions\\flash.tga", {-28, 0, 0}, 60, 10);
    part->renderMask = ExplosionElement::SplitMask;
    game->AddTask(part);
    Step(0.01f);
    const Picture empty = EmptyPicture();
    // The flash is 28 to the side and 100 ahead, which gives about 103.9. With a radius of 50 it
    // belongs to the outer half, with 200 to the inner one, and the other half must stay empty.
    for (const float radius : {50.0f, 200.0f}) // it is 104 metres away
        for (const bool inner : {false, true}) {
            BeginPicture();
            nearFarSplit = {radius, inner};
            DrawTasks(ExplosionElement::SplitMask);
            EXPECT_EQ(EndPicture() != empty, inner == (radius > 104)) << radius << inner;
        }
}

TEST_F(Explosions, LeaveAsMuchSmokeOnQuickMachines) {
    std::size_t counts[2];
    // Two seconds each time, in 40 steps or in 400. Smoke left once per step instead of by time
    // would be ten times as much in the second round.
    for (const int framesPerSecond : {20, 200}) {
        game->AddTask(new ExplosionParticle({}, {5, 0, 0}, nullptr, 0.6f));
        for (int i = 0; i < 2 * framesPerSecond; ++i)
            Step(1 / float(framesPerSecond));
        auto* smoke = game->FindTask<ExplosionSmoke>();
        ASSERT_TRUE(smoke);
        counts[framesPerSecond == 200] = smoke->Count();
        // The task outlives its puffs, so the pointer may still be asked. The second round begins
        // with no smoke left from the first.
        Wait(10);
        EXPECT_EQ(smoke->Count(), 0u);
    }
    EXPECT_NEAR(double(counts[0]), double(counts[1]), 3);
}

TEST(ExplosionSounds, AreWeakerAndAsideFarAway) {
    // Up to 2000 the volume is full, then it falls evenly to nothing at 20000: at 11000 it is
    // (20000 - 11000) / 18000 = 0.5. The pan follows the direction and not the distance, with 0.1
    // at the very side. The first case has no direction at all and must still give a pan of 0.
    const struct {
        N5mVector from;
        float volume, pan;
    } cases[] = {
        {{0, 0, 0}, 1, 0}, {{1000, 0, 0}, 1, 0.1f}, {{0, 0, -11000}, 0.5f, 0}, {{-20000, 0, 0}, 0, -0.1f}};
    for (const auto& each : cases) {
        const HeardSound heard = HearSound(each.from, 2000, 20000);
        EXPECT_NEAR(heard.volume, each.volume, 1e-4) << each.from.x;
        EXPECT_NEAR(heard.pan, each.pan, 1e-4) << each.from.x;
    }
}

// Else the ground would cut them at a straight line.
TEST_F(Explosions, StandOnTheGround) {
    // Flat ground at y = 1000 with air everywhere. The functions that have nothing to do with
    // height are empty.
    struct Ground final : EffectScene {
        std::optional<Viewer> GetViewer() const override { return Viewer(); }
        void ShakeView(const TVector<double>&, float) override {}
        bool IsInAir(const TVector<double>&) const override { return true; }
        float GetHeight(const TVector<double>& position) const override {
            return static_cast<float>(position.y - 1000);
        }
        void HoldSmoke() override {}
        void ReleaseSmoke() override {}
        void AddSmoke(const N5mVector&, DWORD, float) override {}
    };
    // The scene is shared, so it is taken away again at the end. The checks in between are EXPECT,
    // which go on after a failure and let that line be reached.
    EffectScene::Set(std::make_unique<Ground>());
    // A flash asked to keep 20 over the ground is lifted to 1020 from 995 and from 1000, but at
    // 1030 it is high enough and stays.
    for (const auto& [height, seen] : {std::pair{-5.0, 1020.0f}, {0.0, 1020.0f}, {30.0, 1030.0f}}) {
        auto* const flash =
            new MegaExplosionFlash("Resources\\Explosions\\flash.tga", {0, 1000 + height, 0}, 10, 1);
        flash->AddTo(*game, false);
        EXPECT_NEAR(flash->GetPositionOverGround(20).y, seen, 0.01f) << height;
    }
    EffectScene::Set(nullptr);
}

// The first explosion of a fight reads no file.
TEST_F(Explosions, AreReadyBeforeTheyAreNeeded) {
    DevBeginScene();
    PrepareEffects(*game);
    DevEndScene();
    // From here on nothing can be loaded from this folder, and FX is out of reach before the first
    // step. A bright flash then shows that all it needs was in memory.
    std::filesystem::remove_all("Resources");
    for (const unsigned kind : MegaExplosion::Kinds)
        MegaExplosion::Start(*game, {-28, 0, 0}, 12, {}, kind);
    std::filesystem::rename("FX", "NoFX");
    Wait(0.1f);
    EXPECT_GT(At(Draw(), -28, 0).Sum(), 600);
    std::filesystem::rename("NoFX", "FX");
}
