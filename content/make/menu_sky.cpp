/*
 * Paints the picture behind the menu in layers on one canvas. PaintMenuSky sets the order: gas and
 * dust, then stars, then the planet, whose ground hides the stars it covers, then the sun. Stars
 * and air add to the pixels they find, so a layer moved would be hidden or show through. The seeds
 * are fixed, so each run gives the same stars. The light's direction is held in Planet and again,
 * as two factors, in PaintMenuSky, and both have to agree.
 */
#include "content/make/menu_pictures.h"

#include <algorithm>
#include <cmath>
#include <random>

// What is seen behind the menu: a planet's night side against the stars, with the sun just behind its rim.

namespace {

constexpr int Width = 1024, Height = 768;

struct Vector {
    float x, y, z;
    float Dot(const Vector& other) const { return x * other.x + y * other.y + z * other.z; }
};

// Keeps 24 of the 32 bits, as many as a float holds exactly, so the result can be 0 but never
// reaches 1.
float Chance(std::mt19937& random) { return static_cast<float>(random() >> 8) / float(1 << 24); }

void PaintSpace(Canvas& canvas) {
    Heights clouds = Clouds(1024, 3, 21), veils = Clouds(1024, 5, 22);
    canvas.Light([&](float x, float y) {
        const int column = static_cast<int>(x), row = static_cast<int>(y);
        // A band from the lower left to the upper right.
        const float across = (x / Width - 0.15f) * 0.55f + (y / Height - 0.62f);
        // The band's middle, where across is 0, passes 0.62 of the height near the left and about
        // 0.15 at the right edge. A third of the height away from it, the band has fallen to
        // exp(-1), about 0.37.
        const float band = std::exp(-across * across * 9);
        const float gas = band * Ramp(0.35f, 0.95f, clouds.At(column, row)) * 1.4f;
        const float dust = Ramp(0.45f, 0.75f, veils.At(column, row)) * band * 0.7f;
        const Colour blue = Colour{0.055f, 0.13f, 0.25f} * gas,
                     violet = Colour{0.10f, 0.06f, 0.17f} * (gas * veils.At(column, row));
        const float dim = 1 - dust;
        return Colour{0.008f + (blue.r + violet.r) * dim, 0.014f + (blue.g + violet.g) * dim,
                      0.03f + (blue.b + violet.b) * dim, 0};
    });
}

void PaintStars(Canvas& canvas) {
    std::mt19937 random(5);
    // Glows of stars near the border reach outside the picture, and their pixels are dropped here.
    const auto add = [&](float x, float y, const Colour& colour, float light) {
        const int column = static_cast<int>(x), row = static_cast<int>(y);
        if (column < 0 || row < 0 || column >= Width || row >= Height)
            return;
        Colour& pixel = canvas.At(column, row);
        pixel = {pixel.r + colour.r * light, pixel.g + colour.g * light, pixel.b + colour.b * light, pixel.a};
    };
    for (int i = 0; i < 2600; ++i) {
        const float x = Chance(random) * Width, y = Chance(random) * Height;
        // The seventh power makes bright stars rare: a draw of 0.5 gives 0.057, and only one above
        // about 0.89 passes the 0.45 below and gets a glow.
        const float light = 0.05f + 0.9f * std::pow(Chance(random), 7.0f);
        const Colour colour = Mix({1, 0.85f, 0.7f}, {0.7f, 0.85f, 1}, std::sqrt(Chance(random)));
        add(x, y, colour, light);
        if (light < 0.45f)
            continue;
        for (int row = -5; row <= 5; ++row)
            for (int column = -5; column <= 5; ++column) {
                const float distance = std::hypot(static_cast<float>(column), static_cast<float>(row));
                if (distance > 0)
                    add(x + static_cast<float>(column), y + static_cast<float>(row), colour,
                        light * 0.5f * std::exp(-distance * 1.1f));
            }
    }
}

class Planet {
public:
    Planet(float x, float y, float radius)
        : x0(x)
        , y0(y)
        , radius(radius) {}

    void Paint(Canvas& canvas) {
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                // Measured from the planet's centre in radii, so the rim is at 1. Air gets the
                // direction divided by distance, so no pixel's middle may fall on the centre,
                // which here lies outside the picture.
                const float dx = (static_cast<float>(x) + 0.5f - x0) / radius,
                            dy = (static_cast<float>(y) + 0.5f - y0) / radius, distance = std::hypot(dx, dy);
                // The share of the pixel that the planet covers, which smooths the rim: a middle
                // 0.25 pixels outside it gives 0.25.
                const float inside = std::clamp((1 - distance) * radius + 0.5f, 0.0f, 1.0f);
                Colour& pixel = canvas.At(x, y);
                if (inside > 0)
                    pixel = Mix(pixel, Ground(dx, dy), inside);
                const Colour air = Air(dx / distance, dy / distance, distance);
                pixel = {pixel.r + air.r, pixel.g + air.g, pixel.b + air.b, 1};
            }
    }

private:
    Colour Ground(float dx, float dy) {
        // Pixels on the rim can lie slightly beyond 1, where the root would be of a negative
        // number.
        const Vector normal = {dx, dy, std::sqrt(std::max(0.0f, 1 - dx * dx - dy * dy))};
        // The divisor shrinks from 1.5 in the middle to 0.5 at the rim, so details crowd together
        // there as on a ball. Adding 2 keeps the index from going negative: on the rim dx = -1
        // gives 0 and dx = 1 gives 1680.
        const int column = static_cast<int>((dx / (0.5f + normal.z) + 2) * 420),
                  row = static_cast<int>((dy / (0.5f + normal.z) + 2) * 420);
        const float cloud = Ramp(0.45f, 0.75f, clouds.At(column, row)),
                    land = Ramp(0.46f, 0.54f, lands.At(column, row));
        const float day = Ramp(-0.03f, 0.35f, normal.Dot(sun));
        const Colour surface =
            Mix(Mix({0.03f, 0.09f, 0.17f}, {0.13f, 0.17f, 0.17f}, land), {0.75f, 0.85f, 0.95f}, cloud);
        const float night = 1 - Ramp(-0.25f, -0.02f, normal.Dot(sun));
        // Towns along the coasts.
        const float towns = land * (1 - cloud * 0.8f) * Ramp(0.42f, 0.8f, lights.At(column, row)) *
                            Ramp(0.5f, 0.66f, grain.At(column * 2, row * 2)) * night * normal.z;
        return {surface.r * day + 0.004f + 0.6f * towns, surface.g * day + 0.008f + 0.36f * towns,
                surface.b * day + 0.016f + 0.15f * towns};
    }

    // The lit air shows at the rim, most of all where the sun stands behind it.
    Colour Air(float dx, float dy, float distance) const {
        const float towardsSun = (dx * sun.x + dy * sun.y) / std::hypot(sun.x, sun.y);
        const float lit = std::pow(Ramp(0.35f, 1, towardsSun), 1.6f);
        const float height = distance - 1;
        // Heights are in radii: with 690 pixels, the haze falls to about a third 8 pixels above
        // the rim, but only 27 pixels inside it.
        const float haze = height > 0 ? std::exp(-height * 85) : std::exp(height * 26);
        const float halo = height > 0 ? std::exp(-height * 14) * 0.16f : 0;
        const Colour thin = {0.22f, 0.55f, 1}, thick = {0.75f, 0.93f, 1};
        return Mix(thin, thick, haze * lit) * ((haze * 0.95f + halo) * lit);
    }

    const float x0, y0, radius;
    // Of length 1, so that Dot with the normal gives a cosine. The negative z puts the sun behind
    // the planet: the middle of the disc gets -0.76 and stays dark.
    const Vector sun = {-0.434f, -0.484f, -0.76f};
    Heights clouds = Clouds(1024, 6, 31), lands = Clouds(1024, 5, 32), lights = Clouds(1024, 24, 33),
            grain = Clouds(1024, 256, 34);
};

void PaintSun(Canvas& canvas, float x0, float y0) {
    canvas.Light([=](float x, float y) {
        const float dx = x - x0, dy = y - y0, distance = std::hypot(dx, dy);
        const float core = std::exp(-distance * distance / 60), glare = 0.42f * std::exp(-distance / 26),
                    wide = 0.12f * std::exp(-distance / 120),
                    streak = 0.3f * std::exp(-std::abs(dy) / 1.4f - std::abs(dx) / 110);
        return Colour{core + glare + wide + streak,
                      0.92f * core + 0.7f * glare + 0.5f * wide + 0.72f * streak,
                      0.8f * core + 0.38f * glare + 0.22f * wide + 0.45f * streak, 0};
    });
}

} // namespace

Canvas PaintMenuSky() {
    Canvas canvas(Width, Height);
    canvas.Fill(BoxRegion(-1, -1, Width + 1, Height + 1), Colour{0, 0, 0});
    PaintSpace(canvas);
    PaintStars(canvas);
    // The sun's place follows from these: 1120 - 0.6676 * 693 is about 657, and 1030 - 0.7445 *
    // 693 about 514. The factors are Planet's sun.x and sun.y divided by their common length,
    // 0.65, and must change with them.
    const float x = 1120, y = 1030, radius = 690;
    Planet(x, y, radius).Paint(canvas);
    // In the direction of the light, on the rim.
    PaintSun(canvas, x - 0.6676f * (radius + 3), y - 0.7445f * (radius + 3));
    // Filters mix the picture's edges with the opposite ones.
    canvas.Fill(Edge(BoxRegion(0, 0, Width, Height), 1), Colour{0, 0, 0});
    return canvas;
}
