#pragma once

#include "content/make/head_mesh.h"

#include <algorithm>

// Parts of a head are put together here, corner by corner.
using Loop = std::vector<std::uint16_t>;

class Net {
public:
    explicit Net(const HeadShape& head)
        : head(head)
        , made(1) {}

    // What is added from now on has no corner in common with what was there.
    void BeginPart() { made.emplace_back(); }

    std::uint16_t Add(const N5mVector& at, const N5mVector& normal, const N5mVector& picture,
                      const Hold& hold) {
        N5mVector tangent = Unit(N5mVector{-normal.y, normal.x, 0.0001f}), binormal;
        normal.Cross(binormal, tangent);
        made.back().shape.vertices.push_back({at, normal, picture.x, picture.y, tangent, binormal});
        made.back().holds.push_back(hold);
        return static_cast<std::uint16_t>(made.back().shape.vertices.size() - 1);
    }
    std::uint16_t AddSkin(const N5mVector& at, const HeadPlace& place, bool isUpper) {
        N5mVector normal = head.NormalAt(at);
        if (at.y > 0.055f && at.z > 1.572f) // skin scatters light: noses and eyes have no black below them
            normal.z = std::max(normal.z, -0.15f);
        return Add(at, Unit(normal), head_picture::SkinAt(place), HoldSkin(at, isUpper));
    }
    // Its corners clockwise, as they are seen from outside.
    void AddQuad(std::uint16_t a, std::uint16_t b, std::uint16_t c, std::uint16_t d) {
        const auto add = [&](std::uint16_t i, std::uint16_t j, std::uint16_t k) {
            if (i != j && j != k && k != i)
                made.back().shape.triangles.push_back({i, j, k});
        };
        add(a, b, c);
        add(a, c, d);
    }
    // Lines beside each other, as long as each other; those that go round are closed. Seen from far away,
    // each second of them and of their corners is enough.
    void AddLines(const std::vector<Loop>& lines, bool areClosed, bool isTurned = false) {
        const auto add = [&](MeshTriangles& triangles, std::size_t step) {
            const std::size_t count = lines[0].size(), end = areClosed ? count : count - 1;
            for (std::size_t row = 0; row + 1 < lines.size(); row += step)
                for (std::size_t i = 0; i < end; i += step) {
                    const std::size_t next = areClosed ? (i + step) % count : std::min(i + step, end);
                    const auto &low = lines[row], &high = lines[std::min(row + step, lines.size() - 1)];
                    std::array<std::uint16_t, 4> corners{low[i], low[next], high[next], high[i]};
                    if (isTurned)
                        std::ranges::reverse(corners);
                    const auto [a, b, c, d] = corners;
                    triangles.push_back({a, b, c});
                    triangles.push_back({a, c, d});
                }
        };
        add(made.back().shape.triangles, 1);
        add(made.back().coarse, 2);
    }
    // Between two rings that run clockwise, the outer one first.
    void AddLoop(const Loop& outer, const Loop& inner) {
        for (std::size_t i = 0; i < outer.size(); ++i) {
            const std::size_t next = (i + 1) % outer.size();
            AddQuad(outer[i], outer[next], inner[next], inner[i]);
        }
    }
    const MeshVertex& At(std::uint16_t vertex) const { return made.back().shape.vertices[vertex]; }

    const HeadShape& head;
    std::vector<HeadPart> made;
};

// What isn't of the one skin.
void AddUpperLid(Net& net, float side);
void AddEar(Net& net, float side);
void AddEyeball(Net& net, float side);
void AddTeeth(Net& net);
