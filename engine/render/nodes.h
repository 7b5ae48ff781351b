#pragma once

#include "engine/render/node.h"
#include "platform/graphics_types.h"

#include <limits>
#include <vector>

// The kinds of nodes that models are built of, besides meshes (mesh.h) and bones (bone.h).

// Everything below it stands in its local matrix.
class N5tGrop : public N5tNode {
public:
    N5tGrop(const N5String& name, const N5mVector& centre, float radius);

    void Draw(DWORD flags = 0, DrawExtra extra = {}) override;
    N5mMatrix* GetLocalMatrix() override { return &local; }
    bool ToLocalSpace(N5mMatrix& matrix) const override;

    // Makes its sphere hold its children where they are now. A group without children keeps it.
    void UpdateBounds();

    N5mMatrix local;
};

// Shows one of its children.
class N5tSwitch : public N5tNode {
public:
    N5tSwitch(const N5String& name, const N5mVector& centre, float radius);

    void Draw(DWORD flags = 0, DrawExtra extra = {}) override;
    N5tNode* IntersectSegment(const N5mVector& p0, const N5mVector& p1, N5mVector& hitPoint,
                              N5mVector& hitNormal, const N5mMatrix& toParent) override;
    N5tNode* IntersectSweptSphere(const N5mVector& p0, const N5mVector& p1, float sphereRadius,
                                  N5mVector& hitPoint, N5mVector& hitNormal,
                                  const N5mMatrix& toParent) override;

    N5tNode* Selected() const;

    int selection = 0; // counted from 1; 0 shows none
};

// Stands for another node: draws it in its own local matrix, and is hit where that node itself is, without
// the local matrix. Its own children are never drawn.
class N5tReference : public N5tNode {
public:
    void Draw(DWORD flags = 0, DrawExtra extra = {}) override;
    N5mMatrix* GetLocalMatrix() override { return &local; }
    bool ToLocalSpace(N5mMatrix& matrix) const override;
    N5tNode* IntersectSegment(const N5mVector& p0, const N5mVector& p1, N5mVector& hitPoint,
                              N5mVector& hitNormal, const N5mMatrix& toParent) override;
    N5tNode* IntersectSweptSphere(const N5mVector& p0, const N5mVector& p1, float sphereRadius,
                                  N5mVector& hitPoint, N5mVector& hitNormal,
                                  const N5mMatrix& toParent) override;
    N5tNode* GetTarget() const override { return target; }

    N5mMatrix local;
    N5tNode* target = nullptr; // not owned

protected:
    N5tReference(std::uint32_t kind, const N5String& name, const N5mVector& centre, float radius);

private:
    template <class Ask>
    auto AskTarget(Ask ask);

    bool busy = false; // ends a circle of nodes that stand for each other
};

// For a node of the same file.
class N5tCall : public N5tReference {
public:
    N5tCall(const N5String& name, const N5mVector& centre, float radius, const N5String& targetName);

    const N5String targetName;
};

// For a node of another model file.
class N5tRefc : public N5tReference {
public:
    N5tRefc(const N5String& name, const N5mVector& centre, float radius, const N5String& fileName,
            const N5String& nodeName, N5tNode* target);

    const N5String fileName;
    const N5String nodeName;
};

// Shines on everything below it.
class N5tLight : public N5tNode {
public:
    N5tLight(const N5String& name, const N5mVector& centre, float radius, const D3DLIGHT9& light);

    void Draw(DWORD flags = 0, DrawExtra extra = {}) override;

    D3DLIGHT9 light;
    int on = 1;
};

// Hands its palette of bone matrices to the vertex shaders of everything below it: three constants a matrix,
// from c20 on. The skeleton writes the palette.
class N5tAnimation : public N5tNode {
public:
    N5tAnimation(const N5String& name, const N5mVector& centre, float radius, const N5mMatrix& local,
                 std::vector<N5mMatrix> palette);

    void Draw(DWORD flags = 0, DrawExtra extra = {}) override;
    N5mMatrix* GetLocalMatrix() override { return &local; }

    N5mMatrix local;
    std::vector<N5mMatrix> palette;
};

// A collision volume: triangles that can be hit and are never drawn.
class N5tDummy : public N5tNode {
public:
    struct Triangle {
        std::uint16_t points[3];
    };
    struct Box { // of nothing until it holds points
        static constexpr float Far = std::numeric_limits<float>::max();
        N5mVector low{Far, Far, Far}, high{-Far, -Far, -Far}; // its corners

        void Hold(const N5mVector& point);
        // False for most ways: they pass by.
        bool MayMeet(const N5mVector& a, const N5mVector& b, float sphereRadius) const;
    };
    static constexpr std::size_t RunLength = 16;

    // Triangles that name points which don't exist are left out.
    N5tDummy(const N5String& name, const N5mVector& centre, float radius, std::vector<Triangle> triangles,
             std::vector<N5mVector> points);

    void Draw(DWORD = 0, DrawExtra = {}) override {}
    bool CollideSegment(const N5mVector& a, const N5mVector& b, N5mVector& point,
                        N5mVector& normal) const override;
    bool CollideSweptSphere(const N5mVector& a, const N5mVector& b, float sphereRadius, N5mVector& point,
                            N5mVector& normal) const override;

    const std::vector<N5mVector>& Points() const { return points; }

private:
    std::vector<N5mVector> points;
    std::vector<Triangle> triangles;
    Box bounds;            // of all points
    std::vector<Box> runs; // of so many triangles each, which mostly lie side by side
};

// Whether a segment touches a ball.
bool SphereSegmentTest(const N5mVector& p0, const N5mVector& p1, const N5mVector& centre, float radius);
