#pragma once

#include "objects/shadow_picture.h"
#include "planets/ground.h"
#include "planets/landscape.h"

#include <vector>

// Shadows of ships and buildings on the ground below them.
class GroundShadows {
public:
    GroundShadows(float darkness, unsigned most); // of the picture, 0 to 1; how many there are at once

    // After the ground. The view lies in its axes.
    void Draw(const BodyView& view, const PlanetGround& ground, const Landscape& landscape);
    void Prepare(const BodyView& view, const Landscape& landscape) const; // its shaders

private:
    struct Caster {
        LiveObject* object;
        float size;     // as it is seen
        float altitude; // metres
        float strength; // of its shadow
        N5mVector up;
    };
    std::vector<Caster> FindCasters(const BodyView& view, const PlanetGround& ground) const;
    static void Darken(const Caster& caster, const ShadowPicture::Cast& cast, const BodyView& view,
                       const PlanetGround& ground, const Landscape& landscape);

    const float darkness;
    const unsigned most;
    const ShaderPair shaders;
    ShadowPicture picture;
};
