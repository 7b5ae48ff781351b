#pragma once

#include "engine/core/matrix.h"

#include <cstdint>

// What a camera sees, as six planes in the space that the view matrix starts from. With the world matrix in
// front (world * view) these are the planes in an object's own space.
struct N5tFrustum {
    struct Plane {
        N5mVector normal; // of unit length, looking inwards
        float distance = 0;
    };
    struct Column {
        float x = 0, y = 0, z = 0, t = 0;
    };

    void Build(const N5mMatrix& view, const N5mMatrix& projection, bool perspective);

    // 0: the sphere is outside. Else bits 0x01 to 0x20 for the planes that it lies inside of, and 0x80 when
    // it crosses one. Planes whose bits are set in the mask are not asked again, so the answer for a sphere
    // is a mask for what it holds.
    std::uint8_t TestSphere(const N5mVector& centre, float radius, std::uint8_t mask = 0) const;
    static constexpr std::uint8_t WithoutDepth = 0x30; // a mask for the sides only

    N5mMatrix view;
    N5mMatrix projection;
    N5mMatrix combined;
    Column w;              // gives a point's w in clip space
    Plane planes[6];       // right, left, top, bottom, far, near
    N5mVector eye;         // true only for a view that does not scale
    Column viewColumns[3]; // x, y, z
};
