#pragma once

#include "effects/effect_haze.h"
#include "planets/body_view.h"

#include <string>
#include <vector>

// The haze that lies over a planet's ground. The folder's "planet.ini" says how dense it is, and the picture
// of its air what colours it has by the sun's height:
//
//   LandscapeFogStartHeight=6000    metres: hardly any is above. 0 for none
//   LandscapeFogNear=500            metres from which on it is seen at the sea's height
//   LandscapeFogFar=60000           and at which hardly anything else is
//
// FOG_START and FOG_END stand for the last two where those are missing. Without any of them there is some
// over land, and none over clouds.
class Haze {
public:
    enum Below { Land, Clouds };
    Haze(const std::string& folder, double radius, Below below); // kilometres

    HazeView See(const BodyView& view) const;

private:
    const double radius;
    float density = 0, thinning = 1500, nearest = 0;
    std::vector<N5mVector> colours; // by the sun's height, from -1 to 1
};

// What lies before things at the end of a way.
struct HazyWay {
    double eye, height, distance; // metres: the heights of both ends
};
EffectHaze GetHaze(const HazeView& haze, const HazyWay& way, float towardsSun);
inline void ApplyHaze(const HazeView& haze, const HazyWay& way, float towardsSun, float unit = 1) {
    ApplyHaze(GetHaze(haze, way, towardsSun), unit);
}
// Before something at a position in metres, as it is seen over a planet of so many kilometres.
EffectHaze GetHaze(const BodyView& seen, double radius, const TVector<double>& position);
