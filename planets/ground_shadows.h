#pragma once

#include "effects/screen_region.h"
#include "objects/shadow_picture.h"
#include "planets/ground.h"
#include "planets/landscape.h"

#include <vector>

// Shadows of ships and buildings on the ground below them.
class GroundShadows {
public:
    GroundShadows(float darkness, unsigned most); // of the picture, 0 to 1; how many there are at once

    // Those that are seen, before anything of the ground is: a software renderer would wait in the middle of
    // the picture until all of it is drawn. The view lies in the ground's axes.
    void DrawCasters(const BodyView& view, const PlanetGround& ground, const Landscape& landscape);
    void Draw(const BodyView& view, const Landscape& landscape);    // after the ground
    void Prepare(const BodyView& view, const Landscape& landscape); // its shaders

    // Along the light, for an object of that radius: where its shadow may meet the ground, and where it ends.
    struct Way {
        float begin = 0, end = 0; // metres
    };
    static Way FindWay(const PlanetGround& ground, const TVector<double>& position, float radius,
                       const N5mVector& light);

private:
    struct Caster {
        LiveObject* object;
        float size;     // as it is seen
        float strength; // of its shadow
        N5mVector up;
    };
    std::vector<Caster> FindCasters(const BodyView& view, const PlanetGround& ground) const;
    struct Shadow {
        TVector<double> place; // of the caster
        N5mMatrix landToPicture;
        ScreenRegion region;
        TVector<double> middle; // of the shadow, and how far it reaches from there: metres
        float reach = 0;
        float strength = 0;
    };
    static Shadow Throw(const Caster& caster, const ShadowPicture::Cast& cast, const BodyView& view,
                        const PlanetGround& ground, const Landscape& landscape);

    const float darkness;
    const unsigned most;
    const ShaderPair shaders;
    ShadowPicture picture;
    std::vector<Shadow> shadows; // in the order of their casters in the picture
    IDirect3DTexture9* drawn = nullptr;
};
