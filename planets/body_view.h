#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"

// The haze over its ground, as it is seen from a place.
struct HazeView {
    float density = 0;       // how much a metre of it hides at the sea's height
    float thinning = 1500;   // metres of height in which it gets thinner by a factor of e
    float nearest = 0;       // metres that are free of it
    N5mVector away, sunward; // its colours, away from the sun and towards it
    N5mVector day;           // and when the sun stands high
    float fall = 0;          // what part of its light it loses where the sun is lower by such a sine

    float GetPart(double eye, double height, double distance) const; // that it hides, 0 to 1; all in metres
    N5mVector GetColour(float towardsSun) const;                     // by the cosine of the angle to the sun
};

// How a body is seen from space. Lengths are kilometres, directions lie in the body's own axes.
struct BodyView {
    TVector<double> camera; // from the body's centre
    N5mMatrix toEye;        // turns the body's axes into the eye's
    N5mMatrix projection;
    N5mVector towardsSun; // of unit length
    D3DCOLORVALUE sun{1, 1, 1, 1};
    D3DCOLORVALUE ambient{};
    N5mVector air{1, 1, 1}; // what its own colours are multiplied by
    bool showsAir = true, showsClouds = true;
    bool showsShadows = false; // of objects on the ground
    bool isReflection = false; // in which nobody looks for trees and small hills
    HazeView haze{};
    float mapLight = 0; // above 0 the land is shown as a map of its heights, so light

    BodyView Turned(double angle) const; // in axes that have turned so far about the Y axis
    // Depths are too coarse for other bodies than the nearest, and for what is round them: steps keep them
    // apart.
    bool isFar = false;
    void MoveBack(double steps) {
        if (isFar)
            projection.z.z *= static_cast<float>(1 + 1e-6 * steps);
    }
    // Near the ground eyes get used to the dark: there is always something to steer by.
    void LightNight(double nearness); // 0 to 1

    // What a globe at the body's centre would hide.
    bool IsFilledBy(double radius) const; // all of the picture
    bool HasAhead(double radius) const;   // its middle

    // Leads what is so many kilometres long, and stands at the body's centre, into the eye.
    N5mMatrix Place(double size) const {
        const float scale = static_cast<float>(size);
        TVector<double> away;
        (-camera).TransformPoint(away, toEye);
        return {toEye.x * scale, toEye.y * scale, toEye.z * scale, away.ToFloat()};
    }
};
