#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"

// How a body is seen from space. Lengths are kilometres, directions lie in the body's own axes.
struct BodyView {
    TVector<double> camera; // from the body's centre
    N5mMatrix toEye;        // turns the body's axes into the eye's
    N5mMatrix projection;
    N5mVector towardsSun; // of unit length
    D3DCOLORVALUE sun{1, 1, 1, 1};
    D3DCOLORVALUE ambient{};
    bool showsAir = true, showsClouds = true;
    float mapLight = 0; // above 0 the land is shown as a map of its heights, so light

    // Leads what is so many kilometres long, and stands at the body's centre, into the eye.
    N5mMatrix Place(double size) const {
        const float scale = static_cast<float>(size);
        TVector<double> away;
        (-camera).TransformPoint(away, toEye);
        return {toEye.x * scale, toEye.y * scale, toEye.z * scale, away.ToFloat()};
    }
};
