/*
 * Describes a set of heavenly bodies as plain data, and answers by formula what is asked of one of
 * them: distance, air, pull and heat. A World borrows a row of the table, a ground and a
 * description, and adds no changing state of its own. Places are metres from the body's centre.
 * GetHeight turns them into kilometres above the radius, and the formulas for air, pull and heat
 * work on that.
 */
#pragma once

#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "planets/ground.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

// The bodies of the game, a moon of 20 kilometres and a planet that pulls three times as hard, with nothing
// to draw.

struct WorldKind {
    enum Kind { Planet, Moon, Giant, Star };

    const char* name;
    Kind kind;
    double radius; // kilometres
    // Null, with a number of 0, in the rows of giants and stars, which have no ground to map.
    const char* map;
    int number;
    float pull;                  // metres per second^2
    std::vector<double> heights; // from and to which it is worth flying: metres
    bool hasStar = false;        // it is the light of its place
};

inline const WorldKind Worlds[] = {
    {"Terna",
     WorldKind::Planet,
     6000,
     "Terna",
     12,
     9.8f,
     {6, 5000, 30'000, 60'000, 95'000, 105'000, 118'000, 150'000, 400'000, 3'000'000}},
    {"Pebble", WorldKind::Moon, 900, "Pebble", 7, 3, {6, 300, 5000, 30'000, 100'000, 400'000, 3'000'000}},
    {"Magnus",
     WorldKind::Giant,
     42000,
     nullptr,
     0,
     30,
     {28'000, 40'000, 52'000, 61'000, 100'000, 300'000, 3'000'000}},
    {"Cinder",
     WorldKind::Giant,
     36000,
     nullptr,
     0,
     30,
     {28'000, 40'000, 52'000, 61'000, 100'000, 300'000, 3'000'000},
     true},
    {"Ember",
     WorldKind::Star,
     40000,
     nullptr,
     0,
     0,
     {310'000, 400'000, 600'000, 1'100'000, 5'000'000},
     true}, // lower they burn
    {"Moonlet", WorldKind::Moon, 20, "Pebble", 5, 3, {6, 300, 5000, 30'000, 100'000, 400'000, 3'000'000}},
    {"Heavy",
     WorldKind::Planet,
     25000,
     "Terna",
     12,
     29.4f,
     {6, 5000, 30'000, 60'000, 95'000, 105'000, 118'000, 150'000, 400'000, 3'000'000}},
};

struct World final : TarnLocation {
    World(const WorldKind& kind, PlanetGround* ground, dmLocation& description)
        : kind(kind)
        , ground(ground)
        , description(description) {}

    double GetHeight(const TVector<double>& place) const { return place.Length() / 1000 - kind.radius; }

    dmLocation* GetDescription() const override { return &description; }
    float Radius() const override { return static_cast<float>(kind.radius); }
    // Kilometres, like the radius. A moon's margin follows its highest ground: a peak of 5000
    // metres gives 2 + 5 = 7. A star, having no ground, gets 0.
    float AvoidanceMargin() const override {
        return kind.kind == WorldKind::Planet  ? 100
               : kind.kind == WorldKind::Giant ? 50
               : ground                        ? 2 + static_cast<float>(ground->GetMap().GetHighest() / 1000)
                                               : 0;
    }
    float SurfaceDistance(const TVector<double>& place, Collidable** surface) override {
        // Written even where there is no ground, so that the caller finds null there and not what
        // the pointer held before.
        if (surface)
            *surface = ground;
        return static_cast<float>(ground ? ground->GetAltitude(place) : GetHeight(place) * 1000);
    }
    N5mVector AtmosphereDensity(const TVector<double>& place) const override {
        // Held at 0 from below, so that a place under the radius gets the density of height 0,
        // which is 1 for a planet and 30 for a giant.
        const double height = std::max(GetHeight(place), 0.0);
        const auto density = static_cast<float>(kind.kind == WorldKind::Planet  ? std::exp(-height / 20)
                                                : kind.kind == WorldKind::Giant ? 30 * std::exp(-height / 8)
                                                                                : 0);
        return {density, density, density};
    }
    float AtmosphereFactor(const TVector<double>& place) const override {
        return kind.kind == WorldKind::Planet ? Fade(GetHeight(place), 30, 50) : 0;
    }
    float SpaceFactor(const TVector<double>& place) const override {
        const double height = GetHeight(place);
        // Two straight lines that must meet: at 70 km both give 0.2, and at 100 km the upper one
        // reaches 1. Change one and the other has to follow, or the factor jumps.
        return static_cast<float>(kind.kind != WorldKind::Planet || height > 100 ? 1
                                  : height > 70                                  ? (0.8 * height - 50) / 30
                                                                                 : (0.2 * height - 4) / 50);
    }
    N5mVector Gravity(const TVector<double>& place) const override {
        const bool isPlanet = kind.kind == WorldKind::Planet;
        // The minus turns the outward vector towards the centre. Terna at 60 km keeps (90 - 60) /
        // 60, half its pull, or 4.9.
        return WithLength(place.ToFloat(),
                          -kind.pull * Fade(GetHeight(place), isPlanet ? 30 : 0, isPlanet ? 90 : 30));
    }
    bool HasStar() const override { return kind.hasStar; }
    float Heat(const TVector<double>& place) const override {
        // 0 from 1000 km up and 1 at 300 km, with no upper bound nearer in. Ember's lowest height,
        // 310 km, gives 690 / 700.
        return kind.kind == WorldKind::Star
                   ? static_cast<float>(std::max((1000 - GetHeight(place)) / 700, 0.0))
                   : 0;
    }

    // Borrowed, as are the ground and the description: all three must outlive the World.
    const WorldKind& kind;
    PlanetGround* const ground; // null for a giant and a star
    dmLocation& description;

private:
    // 1 up to full, 0 from none upwards, and a straight line between. None must be the greater of
    // the two, or the division fails or the slope turns round.
    static float Fade(double height, double full, double none) {
        return static_cast<float>(std::clamp((none - height) / (none - full), 0.0, 1.0));
    }
};
