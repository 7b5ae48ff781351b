/*
 * Burns flames, hull fires and steam by calling their Update directly, without tasks of the game,
 * and judges them by the number of their particles and by pixels of the drawn pictures. Time
 * passes only in Update, so the same state can be rendered repeatedly, at different places, in
 * haze or from another side. A fire has to be given its intensity or its Setup first, then needs
 * enough updates to fill with particles before it is measured. Several tests repeat a run at 20
 * and 200 steps per second, since the result must not depend on the speed of the machine.
 */
#include "effects/effect_haze.h"
#include "effects/fire_emitter.h"
#include "effects/flame_particles.h"
#include "effects/puffs.h"
#include "tests/effects/stage.h"

#include <fstream>

namespace {

class Fires : public Stage {
protected:
    Fires()
        : Stage(320, 240) {}

    // On the left before the dark sky, on the right before the planet.
    template <class Fire>
    Picture Draw(Fire& fire) {
        // Nothing is updated between the two renderings, so both sides show the same fire and
        // differ only in what is behind it.
        BeginPicture();
        for (const float x : {-28.0f, 28.0f}) {
            const WorldPlace place(TranslationMatrix({x, 0, 0}));
            fire.Render();
        }
        return EndPicture();
    }
};

} // namespace

TEST_F(Fires, HaveTonguesSparksAndSmoke) {
    const Picture empty = EmptyPicture();
    FlameParticles fire({0, -25, 0}, {0, 1, 0}, 2, 1.5f, 12, 55);
    EXPECT_EQ(fire.CountTongues(), 40u);
    const auto burn = [&](float seconds) {
        for (float time = 0; time < seconds; time += 0.02f)
            fire.Update(0.02f, {0.1f, 0, 0}, {}, {});
    };
    burn(2);
    EXPECT_EQ(Draw(fire), empty) << "it isn't lit";
    fire.intensity = 1;
    Sheet sheet(4);
    // Three pictures while it grows, half a second apart, and one after 6 seconds more, when it
    // burns evenly.
    for (int i = 0; i < 4; ++i) {
        burn(i == 3 ? 6 : 0.5f);
        sheet.Add(Draw(fire));
    }
    sheet.Save("flame.png"); // to be looked at
    const Seen middle = At(Draw(fire), -28, -22, 1);
    EXPECT_GT(middle.r, 120);
    EXPECT_GT(middle.r, middle.b + 40);
    EXPECT_GT(fire.CountSparks(), 5u);
    EXPECT_GT(fire.CountSmoke(), 20u);
    // However long it burns, the smoke stays within its limit.
    burn(20);
    EXPECT_LE(fire.CountSmoke(), FlameParticles::MostParticles);

    // Without intensity nothing new comes, but what is already in the air lives on until its time
    // is over. After 4.5 seconds the last of it must be gone.
    fire.intensity = 0;
    burn(0.5f);
    EXPECT_GT(fire.CountSmoke(), 0u) << "the smoke stays for a while";
    burn(4);
    EXPECT_EQ(Draw(fire), empty);
}

// Those that hide what is behind them and those that are added, each with its own way of mixing.
TEST_F(Fires, FadeIntoTheHaze) {
    FireEmitter hull;
    hull.Setup(FlameParams::Read("none.ini", "", "", false));
    PuffEmitter steam(PuffCloud::Smoke, {60, 1, 8, 0, 1}, {}, 0.5f, "Resources\\geyser00.tga", true);
    // Six seconds, so that both are filled before they are compared.
    for (int i = 0; i < 300; ++i) {
        hull.Update(0.02f);
        steam.Update(0.02f);
    }
    const Picture empty = EmptyPicture();
    const auto look = [&](auto& effect, const char* name) {
        const Picture clear = Draw(effect);
        // Haze at its full strength with only green in it: the effect must take on that colour
        // entirely, so any red left would be its own.
        effectHaze = {{0, 0.5f, 0}, 1};
        const Picture hazy = Draw(effect);
        // The haze is global. Without this the next effect would have it in its clear picture too.
        effectHaze = {};
        int red = 0, green = 0, changed = 0;
        for (std::size_t i = 0; i < clear.pixels.size(); ++i) {
            // Only the left half counts, where the sky is dark.
            if (i % Width >= Width / 2)
                continue;
            // Pixels that the effect leaves alone in clear air but changes in haze. Many of them
            // would mean that the transparent borders of its particles are tinted, which shows as
            // edges.
            changed += clear.pixels[i] == empty.pixels[i] && hazy.pixels[i] != empty.pixels[i];
            red += (hazy.pixels[i] >> 16 & 255) > 60;
            green += (hazy.pixels[i] >> 8 & 255) > 60;
        }
        EXPECT_EQ(red, 0) << name;
        EXPECT_GT(green, 20) << name;
        EXPECT_LT(changed, 50) << name << " has edges";
    };
    look(hull, "hull");
    look(steam, "steam");
}

// In a room one stands near, and a torch may be slim.
TEST_F(Fires, SmokeInOneColumnWhenTheyAreSmall) {
    view = N5mMatrix().TranslationXYZ(0, -1.2f, 4);
    const Picture empty = EmptyPicture();
    FlameParticles torch({}, {0, 1, 0}, 0.07f, 0.07f, 0.2f, 10);
    torch.look.roomScale = true;
    torch.look.smokeTexture = LoadFlameTexture("Resources\\smokeRoom.tga");
    torch.intensity = 1;
    for (int i = 0; i < 400; ++i)
        torch.Update(0.02f, {}, {}, {});
    BeginPicture();
    torch.Render();
    const Picture picture = EndPicture();
    picture.SavePng("torch.png"); // to be looked at
    // A strip 8 pixels wide and 60 high above the middle of the picture, 480 pixels in all. More
    // than 432 must be covered, which separate puffs with gaps between them wouldn't reach.
    int covered = 0, all = 0;
    for (std::size_t y = Height / 4; y < Height / 2; ++y)
        for (std::size_t x = Width / 2 - 4; x < Width / 2 + 4; ++x, ++all)
            covered += picture.pixels[y * Width + x] != empty.pixels[y * Width + x];
    EXPECT_GT(covered, 0.9 * all);
}

TEST_F(Fires, SmokeAsMuchOnQuickMachines) {
    double counts[2] = {};
    for (const int framesPerSecond : {20, 200}) {
        FlameParticles fire({}, {0, 1, 0}, 2, 1.5f, 12, 10);
        fire.intensity = 1;
        for (int i = 0; i < 60 * framesPerSecond; ++i) {
            fire.Update(1 / float(framesPerSecond), {}, {}, {});
            // Each count is weighted with the length of its step, so this sums up particles times
            // seconds. At 200 steps per second there are ten times as many counts with a tenth of
            // the weight each, and a minute of them evens out chance.
            counts[framesPerSecond == 200] +=
                double(fire.CountSmoke() + fire.CountSparks()) / framesPerSecond;
        }
    }
    EXPECT_NEAR(counts[1] / counts[0], 1, 0.12);
}

// Without gaps, and straight behind it, whichever way it flies. Whoever follows it sees it through them.
TEST_F(Fires, LeaveClosedTrailsOfSmokeBehindShips) {
    constexpr float speed = 150; // metres per second
    const N5mQuaternion turn = N5mQuaternion::FromAngles(0, 1.5707963f, 0);
    const auto empty = [this] {
        BeginPicture(0xA0B0C8, 0xA0B0C8);
        return EndPicture();
    }();
    for (const int framesPerSecond : {20, 200}) {
        FlameParticles fire({0, 0, -6}, {0, 0, -1}, 2, 1.2f, 11, 0);
        fire.look.sparks = false;
        fire.intensity = 1;
        TVector<double> ship;
        for (int i = 0; i < 5 * framesPerSecond; ++i) {
            // The ship covers 7.5 metres per step at 20 steps per second and 0.75 at 200. Puffs
            // placed only where a step ends would leave gaps in the first case.
            ship.x += speed / float(framesPerSecond);
            fire.Update(1 / float(framesPerSecond), {0, 0, -0.75f}, ship, turn);
        }
        const auto look = [&](const N5mVector& from, const N5mVector& to, const N5mVector& up) {
            N5mMatrix::LookAt(view, from, to, up);
            BeginPicture(0xA0B0C8, 0xA0B0C8);
            fire.Render();
            return EndPicture();
        };
        // From above, with x as the upward direction, so that the trail runs across the picture
        // from side to side.
        const Picture above = look({0, 400, -300}, {0, 0, -300}, {1, 0, 0});
        above.SavePng("smoke_above.png"); // to be looked at
        // Looks at the 160 columns in the middle. A column is covered if a pixel within 20 rows of
        // the centre line is darker than the background by more than 20; fewer than 8 may fail.
        int gaps = 0;
        for (UINT x = Width / 4; x < Width * 3 / 4; ++x) {
            bool isCovered = false;
            for (UINT y = Height / 2 - 20; y < Height / 2 + 20; ++y)
                isCovered |= (above.At(x, y) & 255) + 20 < (empty.At(x, y) & 255);
            gaps += !isCovered;
        }
        EXPECT_LT(gaps, 8) << framesPerSecond;
        // Looks along the trail towards the ship. The blue of the background is 200 and more than
        // 150 must remain, so the smoke may darken it only a little.
        const Picture behind = look({0, 0, -250}, {}, {0, 1, 0});
        EXPECT_GT(behind.At(Width / 2, Height / 2) & 255, 150u) << framesPerSecond << ", of " << 0xC8;
    }
}

TEST_F(Fires, BurnOnHulls) {
    const Picture empty = EmptyPicture();
    Sheet sheet(4);
    for (const bool cruiser : {false, true}) {
        FlameParams params = FlameParams::Read("none.ini", "", "", cruiser);
        if (cruiser)
            view = N5mMatrix().TranslationXYZ(0, -100, 600);
        else
            view = N5mMatrix().TranslationXYZ(0, 0, 25);
        FireEmitter fire;
        fire.Setup(params);
        for (int i = 0; i < 4; ++i) {
            // 60 steps of a hundredth are 0.6 lifetimes for each picture and 2.4 for all four, so
            // at the end as many particles die as are born.
            for (int k = 0; k < 60; ++k) {
                fire.SetDrift({cruiser ? 0.0f : float(i), 0, 0});
                fire.Update(params.lifetime / 100);
            }
            BeginPicture();
            // The offset grows with the distance, 7 at 25 and 168 at 600, which puts both sizes of
            // fire at the same places of the picture.
            for (const float x : {-0.28f, 0.28f}) {
                const WorldPlace place(TranslationMatrix({x * view.t.z, cruiser ? 0 : -3.0f, 0}));
                fire.Render();
            }
            sheet.Add(EndPicture());
        }
        // In balance the number is rate times lifetime: 10 per second living 2 seconds would be
        // 20.
        EXPECT_NEAR(double(fire.CountParticles()), double(params.rate * params.lifetime), 2);
        fire.SetEnabled(false);
        // 1.25 lifetimes, so even a particle born just before the end is gone.
        for (int i = 0; i < 50; ++i)
            fire.Update(params.lifetime / 40);
        EXPECT_FALSE(fire.HasParticles());
        EXPECT_EQ(Draw(fire), empty);
    }
    sheet.Save("hull_fires.png"); // to be looked at
}

TEST_F(Fires, AreAsLargeAsTheyMayBe) {
    FireEmitter fire;
    FlameParams params;
    params.rate = 10000;
    fire.Setup(params);
    fire.Update(1);
    EXPECT_EQ(fire.CountParticles(), FireEmitter::Most);
    // A negative rate, one whose product with time fits no integer, and a lifetime of zero. The
    // steps include one of no time and one longer than the lifetimes.
    for (const auto& [rate, lifetime] : {std::pair{-5.0f, 2.0f}, {1e30f, 2.0f}, {40.0f, 0.0f}}) {
        params.rate = rate;
        params.lifetime = lifetime;
        fire.Setup(params);
        for (const float time : {0.0f, 5.0f, 0.1f})
            fire.Update(time);
        EXPECT_LE(fire.CountParticles(), FireEmitter::Most) << rate;
    }

    std::ofstream("flames.ini")
        << "[Fire]\nLeftEmitorX=1\nLeftEmitorY=2\nLeftDirectionX=1\nLeftDirectionY=0\n"
           "LeftDirectionZ=0\n";
    // LeftEmitorZ isn't written, so the emitter is {0, 0, 0} and not {1, 2, 0}. The direction has
    // all three numbers and is read.
    const FlameParams read = FlameParams::Read("flames.ini", "Fire", "Left", false);
    EXPECT_EQ(read.emitter, N5mVector()) << "one of its numbers is missing";
    EXPECT_EQ(read.direction, (N5mVector{1, 0, 0}));
}
