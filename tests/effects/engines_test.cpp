/*
 * Draws engine flames, hot air and trails on a small stage and measures brightness at chosen
 * spots, or compares whole pictures with an empty one. A fire is made from a settings file,
 * enabled, given an intensity and advanced before it is drawn. A trail is fed with points and
 * advanced, and its segments are also counted without drawing. Some pictures are saved as sheets
 * for people to look at.
 */
#include "effects/effect_haze.h"
#include "effects/engine_fire.h"
#include "effects/traces.h"
#include "tests/effects/stage.h"

#include <fstream>

namespace {

class Engines : public Stage {
protected:
    Engines()
        : Stage(320, 240) {
        // The stream is a temporary and closes at the end of the statement, so the settings are on
        // disk before a fire reads them.
        std::ofstream("fires.ini") << "[Fires]\n"
                                      "Fire1OffsetX=0\nFire1OffsetY=0\nFire1OffsetZ=0\n"
                                      "Fire1DirectionX=0\nFire1DirectionY=0\nFire1DirectionZ=-1\n"
                                      "Fire1Radius=3\nFire1MaxLength=25\n";
    }

    // On the left and on the right, seen from the side.
    Picture Draw(BaseFire& fire, float angle = 1.5707963f) {
        BeginPicture();
        for (const float x : {-20.0f, 40.0f}) {
            // The quarter turn about y takes the flame's direction from -z to -x. The nozzles are
            // at -20 and 40, and the flames reach to the left of them.
            const WorldPlace place(N5mMatrix().RotationY(angle) * TranslationMatrix({x, 0, 0}));
            fire.Render();
        }
        return EndPicture();
    }
};

template <class Fire>
std::unique_ptr<BaseFire> Make() {
    auto fire = std::make_unique<Fire>();
    // The settings have to be read before the fire is enabled. Without SetEnabled, Ignite would
    // have no effect, as the photon test shows at its end.
    fire->Init({"fires.ini", "Fires", ""}, true, nullptr);
    fire->SetEnabled(true);
    return fire;
}

} // namespace

TEST_F(Engines, ReadTheirFlames) {
    const PhotonFire::Prototype prototype("fires.ini", "Fires", "");
    ASSERT_EQ(prototype.fires.size(), 1u);
    // Radius 3 gives a width and height of 6, and the length of 25 becomes 30, a fifth more than
    // the setting.
    EXPECT_LT((prototype.fires[0].dimensions - N5mVector{6, 6, 30}).Length(), 1e-4);
    EXPECT_EQ(prototype.texture, "Resources\\photon_fire.bmp");
    // A prefix that no key has gives an empty list instead of an error.
    EXPECT_TRUE(PhotonFire::Prototype("fires.ini", "Fires", "Other").fires.empty());
}

// The nozzle glows first, then there is a flame behind it, as long as it works hard.
TEST_F(Engines, BurnAsHardAsTheyWork) {
    const Picture empty = EmptyPicture();
    const struct {
        const char* name;
        std::unique_ptr<BaseFire> fire;
        bool isBlue;
    } kinds[] = {{"photon", Make<PhotonFire>(), true},
                 {"planetary", Make<PlanetaryFire>(), false},
                 {"booster", Make<Booster>(), true}};
    Sheet sheet(4);
    for (const auto& [name, fire, isBlue] : kinds) {
        SCOPED_TRACE(name);
        EXPECT_EQ(Draw(*fire), empty);
        fire->SetIntensity(5);
        // Two seconds in all, time enough for the fire to build up to its intensity.
        for (int i = 0; i < 40; ++i)
            fire->Update(0.05f);
        const Picture burning = Draw(*fire);
        // 15 to the left of the nozzle, well inside the flame. The spot at (-27, 8) is also behind
        // the nozzle, but 8 off the axis where the radius is 3.
        const Seen flame = At(burning, -35, 0, 1);
        EXPECT_GT(flame.Sum(), 100);
        EXPECT_EQ(flame.b > flame.r, isBlue);
        EXPECT_LT(At(burning, -27, 8).Sum(), 60) << "beside the flame";
        sheet.Add(burning);
        sheet.Add(Draw(*fire, 0.6f));
        sheet.Add(Draw(*fire, 0));
        // There is no Update after this, so the new intensity has to work on the next drawing by
        // itself. The photon checks below rely on it being left at 0.5, where the nozzle glows and
        // no flame is drawn.
        fire->SetIntensity(0.5f);
        sheet.Add(Draw(*fire));
    }
    sheet.Save("fires.png"); // to be looked at

    BaseFire& photon = *kinds[0].fire;
    const Picture glowing = Draw(photon);
    EXPECT_GT(At(glowing, -20, 0).Sum(), 200);
    EXPECT_LT(At(glowing, -35, 0).Sum(), 60) << "no flame";
    EXPECT_TRUE(photon.Ignite());
    // Measured 15 above the nozzle, where the steady glow hardly reaches, so the gain comes from
    // the flash.
    EXPECT_GT(At(Draw(photon), -20, 15).Sum(), At(glowing, -20, 15).Sum() + 20) << "the flash of a start";
    photon.SetEnabled(false);
    EXPECT_FALSE(photon.Ignite());
}

// Red and green say how far the picture behind moves, blue is its light.
TEST_F(Engines, BendTheAirBehindThem) {
    const auto fire = Make<PhotonFire>();
    const auto draw = [&](float intensity) {
        fire->SetIntensity(intensity);
        fire->Update(0.05f);
        // Blue alone means no shift and full light, the state in which the picture behind stays as
        // it is.
        BeginPicture(0x0000FF, 0x0000FF);
        const WorldPlace place(N5mMatrix().RotationY(1.5707963f));
        fire->RenderDistortion();
        return EndPicture();
    };
    Sheet sheet(3);
    // The three share one fire and are drawn in this order, with the intensity rising from 0.
    const Picture still = draw(0), warm = draw(0.6f), hot = draw(2);
    for (const Picture& picture : {still, warm, hot})
        sheet.Add(picture);
    sheet.Save("hot_air.png"); // to be looked at
    EXPECT_EQ(still, EmptyDistortion());
    // The weaker fire is measured at the nozzle itself and the stronger one 15 behind it, where
    // its hot air must reach. Blue stays at 255, as the air bends light but takes none away.
    for (const auto& [picture, x] : {std::pair{&warm, 0.0f}, {&hot, -15.0f}}) {
        const Seen air = At(*picture, x, 0, 2);
        EXPECT_GT(air.r + air.g, 20) << x;
        EXPECT_EQ(air.b, 255) << x;
    }
}

TEST_F(Engines, LeaveTrailsWithoutGaps) {
    InversionTrace light(LoadEffectTexture("Resources\\trace.tga"));
    RocketTrace smoke(LoadEffectTexture("Resources\\rocket_trace.tga"));
    FlatInversionTrace points(LoadEffectTexture("Resources\\trace_point.tga"));
    const Picture empty = EmptyPicture();
    Sheet sheet(4);
    for (BaseInversionTrace* trace : std::initializer_list<BaseInversionTrace*>{&light, &smoke, &points}) {
        // A bow over the dark sky and before the planet.
        const auto place = [](float t) {
            // With t from 0 to about 3.14, x runs from -50 to 50 while y goes up and down once.
            return TVector<double>{-50 * std::cos(t), 30 * std::sin(2 * t), 20 * std::sin(t)};
        };
        Picture picture;
        for (int i = 0; i <= 100; ++i) {
            trace->AddPoint(place(float(i) * 0.0314f), 1);
            trace->Update(1 / 60.0f);
            // Four pictures per trail, at points 25, 50, 75 and 100. The last one stays in picture
            // for the search for gaps.
            if (i % 25 == 0 && i > 0) {
                BeginPicture();
                trace->Render();
                picture = EndPicture();
                sheet.Add(picture);
            }
        }
        // Columns of the picture in which the trail is seen.
        int without = 0;
        // The middle 120 columns. One pixel that differs from the empty picture is enough for a
        // column, so a gap is a column where the whole height is unchanged.
        for (UINT x = Width / 2 - 60; x < Width / 2 + 60; ++x) {
            bool seen = false;
            for (UINT y = 0; y < Height; ++y)
                seen |= picture.At(x, y) != empty.At(x, y);
            without += !seen;
        }
        EXPECT_EQ(without, 0);
        // The haze is shared state, so it has to be reset below, or the fading test and the next
        // trail would be lost in it as well.
        effectHaze.density = 0.2f; // of a thick cloud
        BeginPicture();
        trace->Render();
        EXPECT_EQ(EndPicture(), empty) << "it must be lost in mist";
        effectHaze = {};
        // Twelve seconds without new points, after which the smoke must also have given up its
        // segments and not just have become invisible.
        for (int i = 0; i < 120; ++i)
            trace->Update(0.1f);
        BeginPicture();
        trace->Render();
        EXPECT_EQ(EndPicture(), empty) << "it must fade away";
    }
    sheet.Save("trails.png"); // to be looked at
    EXPECT_EQ(smoke.CountSegments(), 0);
}

// Seen from aside and from above, when its points have drifted apart.
TEST_F(Engines, LeaveNoRowsOfDots) {
    FlatInversionTrace trail(LoadEffectTexture("Resources\\trace_point.tga"));
    trail.AddPoint({-1000, 0, 0}, 1);
    trail.AddPoint({1000, 0, 0}, 1);
    // The two points are 2000 apart and four seconds old, so what lies between them has to be
    // filled from very few points.
    trail.Update(4);
    for (const float angle : {0.0f, 1.5707963f})
        for (const float away : {200.0f, 600.0f}) {
            view = N5mMatrix().RotationX(angle) * TranslationMatrix({0, 0, away});
            BeginPicture(0, 0);
            trail.Render();
            const Picture picture = EndPicture();
            double darkest = 1e9, brightest = 0;
            for (UINT x = Width / 4; x < Width * 3 / 4; ++x) {
                double light = 0;
                // The light of a whole column is added up, so it doesn't matter how wide the trail
                // is. Separate dots would show as dark columns between bright ones; the darkest
                // must keep 60 percent of the brightest.
                for (UINT y = 0; y < Height; ++y)
                    light += picture.At(x, y) & 255;
                darkest = std::min(darkest, light);
                brightest = std::max(brightest, light);
            }
            EXPECT_GT(darkest, 0.6 * brightest) << away << " metres away, turned by " << angle;
        }
}

// However far its points have drifted apart.
TEST_F(Engines, DontDazzleWhoeverFollows) {
    FlatInversionTrace trail(LoadEffectTexture("Resources\\trace_point.tga"));
    trail.AddPoint({0, 0, 0}, 1);
    // The trail runs along z, so the view goes straight through it, where its pieces lie one
    // behind the other and their light adds up.
    trail.AddPoint({0, 0, 3000}, 1);
    for (const int seconds : {1, 3, 5, 7}) {
        // One second, then three times two, so the age matches the seconds of the loop.
        trail.Update(seconds == 1 ? 1 : 2);
        BeginPicture(0, 0);
        trail.Render();
        EXPECT_LT(At(EndPicture(), 0, 0, 10).Sum(), 10) << "after " << seconds << " seconds";
    }
}

TEST_F(Engines, CutLongWaysIntoSegments) {
    InversionTrace trace(nullptr);
    trace.AddPoint({}, 1);
    // The way is cut every 50, and the newest segment comes first: 150 to 180 has number 0 and a
    // step of 30, 0 to 50 has number 3 and ends at 50.
    trace.AddPoint({0, 0, 180}, 1);
    EXPECT_EQ(trace.CountSegments(), 4);
    EXPECT_NEAR(trace.GetSegment(0).step.z, 30, 1e-3);
    EXPECT_NEAR(trace.GetSegment(3).end.z, 50, 1e-3);
    // No segment is made, but the position is kept. The next one therefore starts at 500 and is 10
    // long, not 330.
    trace.AddPoint({0, 0, 500}, 0); // the engine is off
    EXPECT_EQ(trace.CountSegments(), 4);
    trace.AddPoint({0, 0, 510}, 1);
    EXPECT_NEAR(trace.GetSegment(0).step.z, 10, 1e-3);

    // Whoever is put elsewhere leaves no light on the way.
    FlatInversionTrace points(nullptr);
    // Cutting such a way every 50 would take billions of segments. A jump is recognised and left
    // out, so the count stays at the 5 from before.
    for (const double z : {1e12, 2e12, 3e12}) {
        trace.AddPoint({0, 0, z}, 1);
        points.AddPoint({0, 0, z}, 1);
    }
    EXPECT_EQ(trace.CountSegments(), 5);
    EXPECT_EQ(points.CountPoints(), 0u);

    // A hundred segments are enough for the whole life of a trail, also in a turn on a quick machine.
    RocketTrace quick(nullptr);
    // Three seconds on a circle of radius 100, in steps about 1 long. One segment per step would
    // make 600, so short steps that go nearly the same way have to be joined.
    for (int i = 0; i < 600; ++i) {
        quick.AddPoint({100 * std::cos(i * 0.01), 0, 100 * std::sin(i * 0.01)}, 1);
        quick.Update(0.005f);
    }
    // The oldest segment is close to two seconds old, so it was kept for its time and not pushed
    // out by newer ones.
    EXPECT_GT(quick.GetSegment(unsigned(quick.CountSegments()) - 1).age, 1.9f);
    EXPECT_LT(quick.CountSegments(), 60);
}
