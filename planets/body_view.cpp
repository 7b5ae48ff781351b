#include "planets/body_view.h"

BodyView BodyView::Turned(double angle) const {
    BodyView turned = *this;
    N5mMatrix there, back;
    there.RotationY(angle);
    back.RotationY(-angle);
    camera.TransformPoint(turned.camera, back);
    towardsSun.TransformDirection(turned.towardsSun, back);
    turned.toEye = there * toEye;
    return turned;
}
