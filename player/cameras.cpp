/*
 * Places the eye that circles a wreck, and holds the helpers for angles, horizon and ground that
 * this needs. Rotate changes only yaw, pitch and distance; GetViewMatrix works out the rest anew
 * at each call, so walls and ground never alter the chosen distance.
 */
#include "player/cameras.h"

#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

#include <algorithm>
#include <numbers>

// Corrects one turn only, so the angle must lie within three half turns of zero: 3.5 becomes about
// -2.78.
float WrapAngle(float angle) {
    constexpr float half = std::numbers::pi_v<float>;
    return angle > half ? angle - 2 * half : angle < -half ? angle + 2 * half : angle;
}

N5mMatrix GetHorizonFrame(const TVector<double>& position) {
    TVector<double> away;
    const N5mVector up = TVector<double>::GetNormalized(away, position).ToFloat();
    N5mVector side{0, 0, 1};
    // Near the poles up is almost parallel to the Y axis and the cross product almost zero, so the
    // fixed side stays.
    if (std::abs(up.y) < 0.9999f)
        N5mVector::Normalize(side, Cross(up, {0, 1, 0}));
    return {Cross(up, side), up, side, {}};
}

N5mVector KeepOverGround(const Ship& ship, const N5mVector& eye) {
    constexpr float least = 3; // metres
    if (!ship.nearSurface || !ship.game.starSystem)
        return eye;
    // The eye is in the ship's frame, but the ground is measured in the world. An eye 1 metre
    // above it is raised by 2.
    const TVector<double> place = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), eye));
    const float missing = least - ship.game.starSystem->SurfaceDistance(place, nullptr);
    return missing > 0 ? eye + ToBody(ship.GetOrientation(), ship.GetLocalUp()) * missing : eye;
}

void WreckCamera::Rotate(const N5mVector& by) {
    yaw = WrapAngle(yaw + by.x);
    pitch = WrapAngle(pitch + by.y);
    distance = std::clamp(distance + by.z, Nearest, Farthest);
}

N5mMatrix WreckCamera::GetViewMatrix() const {
    N5mMatrix orientation, horizon, turnYaw, turnPitch, back, inverse;
    // Out of the wreck's frame into that of the horizon, so that the view doesn't tumble along
    // with the wreck.
    const N5mMatrix turn = wreck.GetOrientation().ToMatrix(orientation) *
                           N5mMatrix::Inverse(horizon, GetHorizonFrame(wreck.GetPosition())) *
                           turnYaw.RotationY(yaw) * turnPitch.RotationX(-pitch);
    N5mVector offset = N5mMatrix::Inverse(inverse, turn * back.TranslationXYZ(0, 0, distance)).t;

    // No wall between the wreck and the eye.
    const TVector<double> place = wreck.GetPosition();
    RayHit hit;
    if (Collidable::RayCastAll(place, place + Widen(ToWorld(wreck.GetOrientation(), offset)), hit, &wreck,
                               AllCollisionKinds))
        offset = ToBody(wreck.GetOrientation(), (hit.point - place).ToFloat());
    // The ground comes after the walls, as a shortened offset may also end too low.
    return back.Translation(-KeepOverGround(wreck, offset)) * turn;
}
