#pragma once

#include "engine/core/matrix.h"
#include "engine/core/text.h"
#include "platform/types.h"

#include <cstdint>
#include <functional>

class N5tMaterial;
class N5tNode;

// What kind of node it is: four letters, the first in the low byte.
constexpr std::uint32_t NodeKind(const char (&tag)[5]) {
    std::uint32_t kind = 0;
    for (int i = 3; i >= 0; --i)
        kind = kind << 8 | static_cast<unsigned char>(tag[i]);
    return kind;
}

// ---- How a tree is drawn: flags, and what one of them needs

enum DrawFlag : DWORD {
    DrawWithCallback = 1,  // a DrawCallback runs the passes of the meshes instead of their materials
    DrawUnculled = 2,      // also what lies outside the view
    DrawWithTechnique = 4, // materials draw with the technique of this name
};

// Asked by each mesh that is drawn: with code 0 for the number of passes, with code 2 before a pass, with
// code 1 after the last one.
using DrawCallback = std::function<int(N5tNode& node, int code, int pass)>;

struct DrawExtra {
    DrawExtra() = default;
    DrawExtra(const DrawCallback* callback)
        : callback(callback) {}
    DrawExtra(const char* technique)
        : technique(technique) {}

    const DrawCallback* callback = nullptr; // null: one pass, with the states as they are
    const char* technique = nullptr;
};

// ---- A node of a model

// A node owns its children, which hang on it as a chain of siblings. What belongs to a tree is deleted with
// its root; detach a node to keep it.
//
// Trees have no locks: one thread builds them and hands them over.
class N5tNode {
public:
    N5tNode(std::uint32_t kind, const N5String& name, const N5mVector& centre, float radius)
        : kind(kind)
        , name(name)
        , centre(centre)
        , radius(radius) {}
    virtual ~N5tNode();
    N5tNode(const N5tNode&) = delete;
    N5tNode& operator=(const N5tNode&) = delete;

    // Draws the tree from here with the world matrix on the device layer's stack.
    virtual void Draw(DWORD flags = 0, DrawExtra extra = {}) = 0;
    virtual N5tMaterial* GetMaterial() { return nullptr; }  // a mesh's
    virtual void BindStreams() {}                           // a mesh's buffers, to the device
    virtual N5mMatrix* GetLocalMatrix() { return nullptr; } // what hangs below it stands in this

    // ---- Hits. The segment runs from p0 to p1. The matrix leads from its space into that of this node's
    // parent: for a model drawn with the world matrix W, the inverse of W.

    // This node when it or something below it was hit: then the nearest hit, in the segment's space, with
    // the normal of the triangle, whose length is as good as the matrices. Else null and nothing written.
    virtual N5tNode* IntersectSegment(const N5mVector& p0, const N5mVector& p1, N5mVector& hitPoint,
                                      N5mVector& hitNormal, const N5mMatrix& toParent);
    // As above for a sphere that moves along the segment; the hit point lies on the triangle.
    virtual N5tNode* IntersectSweptSphere(const N5mVector& p0, const N5mVector& p1, float sphereRadius,
                                          N5mVector& hitPoint, N5mVector& hitNormal,
                                          const N5mMatrix& toParent);

    // To be called on the root after collision volumes came or went. True when there are any.
    bool UpdateCollisionFlags();

    // ---- What kinds of nodes add to these

    // Leads a matrix that ended in the parent's space on into the children's; false: they are the same.
    virtual bool ToLocalSpace(N5mMatrix& /*matrix*/) const { return false; }
    // This node's own surface, in its own space.
    virtual bool CollideSegment(const N5mVector&, const N5mVector&, N5mVector& /*point*/,
                                N5mVector& /*normal*/) const {
        return false;
    }
    virtual bool CollideSweptSphere(const N5mVector&, const N5mVector&, float /*sphereRadius*/,
                                    N5mVector& /*point*/, N5mVector& /*normal*/) const {
        return false;
    }
    // The node that this one stands for.
    virtual N5tNode* GetTarget() const { return nullptr; }

    // ---- The tree. A node moves together with the siblings that follow it, except in Detach.

    void Detach();
    void InsertAfter(N5tNode* sibling); // null: only cuts the chain loose
    void AttachTo(N5tNode* newParent);  // as its last children

    // This node or the first below it with exactly this name; null when there is none.
    N5tNode* FindByName(const char* text);

    const std::uint32_t kind;
    N5String name;
    N5mVector centre; // of the sphere round everything below, in the parent's space; a group's in its own
    float radius;
    int enabled = 1; // 0: from here on nothing of the tree is there: it is neither drawn nor met
    int collidable = 0;

    N5tNode* previous = nullptr;
    N5tNode* next = nullptr;
    N5tNode* parent = nullptr;
    N5tNode* firstChild = nullptr;

protected:
    void DrawChildren(DWORD flags, DrawExtra extra);
    bool IsInView(DWORD flags) const; // against the current matrices

private:
    bool updatingFlags = false;
};

// Leads from where the node's children stand into the model. The identity for null.
N5mMatrix ComputeNodeWorldTransform(N5tNode* node);
