/*
 * Draws the sea from several heights, by day and by night, and measures the pictures. Each test
 * turns the clouds off, draws the planet once from outside, and lets FindSea search for open water
 * under a sun of the wanted height. From there it places its camera and counts colours, adds up
 * light or compares two pictures.
 */
#include "tests/universe/system_stage.h"

#include <set>

namespace {

class SeaStage : public SystemStage {
protected:
    // Where the sun stands so high over water, as sines.
    TVector<double> FindSea(double lowest = 0.3, double highest = 0.8) {
        TarnLocation& place = *game->starSystem;
        const double radius = place.Radius() * 1000.0;
        for (int i = 0; i < 400; ++i) {
            // As 37 and 90 have no common factor, 90 steps visit each whole degree from -45 to 44
            // once, in the order -45, -8, 29, -24. The longitude moves on by 0.35 each time, so
            // the tries are spread widely.
            const double latitude = (i * 37 % 90 - 45) * 0.0174, longitude = i * 0.35;
            const TVector<double> up{std::cos(latitude) * std::sin(longitude), std::sin(latitude),
                                     std::cos(latitude) * std::cos(longitude)};
            // The light's direction points away from the sun, hence the minus. The default sines
            // of 0.3 and 0.8 are heights of about 17 and 53 degrees, and negative ones put the sun
            // below the horizon.
            const double sunHeight = Widen(-game->light.sunDirection).DotWith(up);
            Collidable* on = nullptr;
            if (sunHeight > lowest && sunHeight < highest &&
                std::abs(place.SurfaceDistance(up * (radius + 1000), &on) - 1000) < 0.5)
                return up;
        }
        ADD_FAILURE() << "no sea";
        return {0, 1, 0};
    }

    // How many colours the lower half of the picture has.
    std::size_t CountColours(const Picture& picture) const {
        std::set<D3DCOLOR> colours;
        // Begins 20 rows below the middle to keep clear of the horizon.
        for (UINT y = Height / 2 + 20; y < Height; ++y)
            for (UINT x = 0; x < Width; ++x)
                colours.insert(picture.At(x, y));
        return colours.size();
    }
};

} // namespace

TEST_F(SeaStage, HasWavesNearBy) {
    game->details.SetEnabled(Details::Clouds, false);
    Draw({0, 0, 6100}, {0, 0, 0});
    const TVector<double> sea = FindSea();
    const double radius = game->starSystem->Radius();
    TVector<double> north;
    // The product is level at the sea and at right angles to the y axis, so the camera looks along
    // a circle of latitude.
    sea.Cross(north, {0, 1, 0});
    up = sea.ToFloat();
    std::size_t colours[2];
    for (const double height : {0.03, 8.0}) {
        const TVector<double> camera = sea * (radius + height);
        Shoot(height < 1 ? "sea_low.png" : "sea_high.png", camera, camera + north - sea * 0.15);
        // Index 0 is the picture from 30 metres, 1 the one from 8 kilometres, where single waves
        // are too small to add many colours.
        colours[height > 1] = CountColours(Read());
    }
    EXPECT_GT(colours[0], 4 * colours[1]);
}

// Neither does its far end mirror a day's sky, nor the sun glint on it from below.
TEST_F(SeaStage, IsDarkAtNight) {
    game->details.SetEnabled(Details::Clouds, false);
    Draw({0, 0, 6100}, {0, 0, 0});
    const TVector<double> sea = FindSea(-0.6, -0.4);
    const double radius = game->starSystem->Radius();
    TVector<double> north;
    sea.Cross(north, {0, 1, 0});
    up = sea.ToFloat();
    const auto lightAt = [this](const Picture& picture, UINT y) {
        const D3DCOLOR colour = picture.At(Width / 2, y);
        return (colour >> 16 & 255) + (colour >> 8 & 255) + (colour & 255);
    };
    const TVector<double> low = sea * (radius + 0.05), high = sea * (radius + 60);
    Shoot("sea_by_night.png", low, low + north);
    const Picture picture = Read();
    // The camera looks level, so the first row lies just below the horizon and the second close to
    // the viewer.
    EXPECT_LE(lightAt(picture, Height / 2 + 6), lightAt(picture, Height - 5));
    // Looks towards the sun through the planet, so the middle of the picture is water. Less than
    // 90 means under 30 for each of the three colours on average.
    Shoot("sea_before_the_sun.png", high, high - Widen(game->light.sunDirection));
    EXPECT_LT(lightAt(Read(), Height / 2), 90u);
}

// The ground's places are counted from somewhere up to 150 kilometres away.
TEST_F(SeaStage, HidesItsGroundEverywhere) {
    game->details.SetEnabled(Details::Clouds, false);
    Draw({0, 0, 6100}, {0, 0, 0});
    const TVector<double> sea = FindSea();
    const double radius = game->starSystem->Radius(), height = 0.3;
    TVector<double> north;
    sea.Cross(north, {0, 1, 0});
    up = sea.ToFloat();
    const TVector<double> camera = sea * (radius + height), away = (sea + north * 0.02) * (radius + height);
    Picture pictures[2];
    for (const bool fromAfar : {true, false}) {
        // Going to the far side of the planet first makes both rounds start alike, with nothing
        // left from the round before.
        game->starSystem->PrepareSurfaceAt(-camera);
        if (fromAfar)
            game->starSystem->PrepareSurfaceAt(away);
        Shoot(fromAfar ? "sea_from_afar.png" : "sea_fresh.png", camera, camera + north - sea * 0.5);
        pictures[fromAfar] = Read();
    }
    double difference = 0;
    for (UINT y = Height / 2; y < Height; ++y)
        for (UINT x = 0; x < Width; ++x)
            difference += std::abs(double(pictures[0].At(x, y) & 255) - double(pictures[1].At(x, y) & 255));
    EXPECT_LT(difference / (Width * Height / 2), 25);
}
