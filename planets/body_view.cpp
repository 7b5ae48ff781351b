#include "planets/body_view.h"

#include "planets/spherical.h"

#include <algorithm>
#include <cmath>

BodyView BodyView::Turned(double angle) const {
    BodyView turned = *this;
    N5mMatrix there, back;
    there.RotationY(angle);
    back.RotationY(-angle);
    turned.camera = TurnWithGlobe(camera, -angle);
    towardsSun.TransformDirection(turned.towardsSun, back);
    turned.toEye = there * toEye;
    return turned;
}

void BodyView::LightNight(double nearness) {
    constexpr float brightest = 9;
    const double sunHeight = camera.DotWith(Widen(towardsSun)) / camera.Length();
    const auto part = static_cast<float>(std::clamp((0.15 - sunHeight) * 4, 0.0, 1.0) * nearness);
    ambient.r *= std::lerp(1.0f, 0.7f * brightest, part);
    ambient.g *= std::lerp(1.0f, 0.85f * brightest, part);
    ambient.b *= std::lerp(1.0f, brightest, part);
}
