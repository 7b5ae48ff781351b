/*
 * Works out how a body looks from the camera: in turned axes, by how much of the picture a globe
 * covers, and in the light of its night. The globe tests compare cosines, with radius / distance
 * as the sine of the globe's angular radius.
 */
#include "planets/body_view.h"

#include "engine/core/spherical.h"

#include <algorithm>
#include <cmath>

BodyView BodyView::Turned(double angle) const {
    BodyView turned = *this;
    N5mMatrix there, back;
    there.RotationY(angle);
    back.RotationY(-angle);
    // Camera and sun turn back while toEye gets the opposite turn in front, so both keep their
    // places before the eye.
    turned.camera = TurnWithGlobe(camera, -angle);
    towardsSun.TransformDirection(turned.towardsSun, back);
    turned.toEye = there * toEye;
    return turned;
}

bool BodyView::IsFilledBy(double radius) const {
    const double part = radius / camera.Length();
    if (part >= 1)
        return true;
    N5mVector ahead;
    NormalizeFloatVector(ahead, Place(1).t);
    // A disc with all corners of the picture has what lies between them, too.
    const double edge = std::sqrt(1 - part * part);
    for (const float x : {-1.0f, 1.0f})
        for (const float y : {-1.0f, 1.0f}) {
            const N5mVector corner{x / projection.x.x, y / projection.y.y, 1};
            if (corner.DotWith(ahead) < edge * corner.Length())
                return false;
        }
    return true;
}

bool BodyView::HasAhead(double radius) const {
    const double distance = camera.Length(), part = std::min(radius / distance, 1.0);
    return static_cast<double>(Place(1).t.z) > distance * std::sqrt(1 - part * part);
}

void BodyView::LightNight(double nearness) {
    constexpr float brightest = 9;
    const double sunHeight = camera.DotWith(Widen(towardsSun)) / camera.Length();
    // Nothing changes while the sine of the sun's height is 0.15 or more; at -0.1 the full part is
    // reached: (0.15 + 0.1) * 4 = 1.
    const auto part = static_cast<float>(std::clamp((0.15 - sunHeight) * 4, 0.0, 1.0) * nearness);
    ambient.r *= std::lerp(1.0f, 0.7f * brightest, part);
    ambient.g *= std::lerp(1.0f, 0.85f * brightest, part);
    ambient.b *= std::lerp(1.0f, brightest, part);
}
