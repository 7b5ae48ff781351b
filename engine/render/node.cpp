/*
 * Keeps the links of the node tree consistent and decides whether a node is worth drawing.
 * Siblings form a doubly linked list whose head is the parent's firstChild; the destructor,
 * InsertAfter and AttachTo rely on that. Culling reads the matrices that the device layer holds at
 * that moment, so a caller pushes its world matrix first.
 */
#include "engine/render/node.h"

#include "engine/render/device.h"
#include "engine/render/frustum.h"

#include <algorithm>
#include <cmath>

N5tNode::~N5tNode() {
    // Each child unlinks itself in its own destructor, which moves firstChild on until it is null.
    while (firstChild)
        delete firstChild;
    Detach();
}

// ---- The tree

void N5tNode::Detach() {
    if (previous)
        previous->next = next;
    else if (parent && parent->firstChild == this)
        parent->firstChild = next;
    if (next)
        next->previous = previous;
    previous = next = parent = nullptr;
}

void N5tNode::InsertAfter(N5tNode* sibling) {
    if (previous)
        previous->next = nullptr;
    else if (parent && parent->firstChild == this)
        parent->firstChild = nullptr;
    previous = sibling;
    N5tNode* last = this;
    // The followers move along, so each gets the new parent, and last ends at the tail of the
    // moved row.
    for (N5tNode* node = this; node; node = node->next) {
        node->parent = sibling ? sibling->parent : nullptr;
        last = node;
    }
    if (!sibling)
        return;
    // Putting B C behind A in the row A D gives A B C D.
    last->next = sibling->next;
    if (last->next)
        last->next->previous = last;
    sibling->next = this;
}

void N5tNode::AttachTo(N5tNode* newParent) {
    // Cut loose first: if the new parent is the old one, the search for its last child must not
    // run into the moved nodes.
    InsertAfter(nullptr);
    if (!newParent)
        return;
    if (N5tNode* last = newParent->firstChild) {
        while (last->next)
            last = last->next;
        InsertAfter(last);
        return;
    }
    newParent->firstChild = this;
    for (N5tNode* node = this; node; node = node->next)
        node->parent = newParent;
}

N5tNode* N5tNode::FindByName(const char* text) {
    if (name == text)
        return this;
    for (N5tNode* child = firstChild; child; child = child->next)
        if (N5tNode* found = child->FindByName(text))
            return found;
    return nullptr;
}

// Applies the node's own matrix first and then those of its ancestors up to the root.
N5mMatrix ComputeNodeWorldTransform(N5tNode* node) {
    N5mMatrix matrix;
    for (; node; node = node->parent)
        if (const N5mMatrix* local = node->GetLocalMatrix())
            matrix.MultiplySelf(*local);
    return matrix;
}

// ---- Drawing

void N5tNode::DrawChildren(DWORD flags, DrawExtra extra) {
    for (N5tNode* child = firstChild; child; child = child->next)
        child->Draw(flags, extra);
}

// Smaller than a pixel.
static bool IsTiny(const N5mVector& centre, float radius, const N5mMatrix& toView,
                   const N5mMatrix& projection) {
    constexpr float least = 0.001f; // of the screen's width
    N5mVector place;
    centre.TransformPoint(place, toView);
    const float scale =
        std::sqrt(std::max({toView.x.LengthSquared(), toView.y.LengthSquared(), toView.z.LengthSquared()}));
    // Multiplying by the depth instead of dividing needs no special case for zero. With scale and
    // projection 1, a radius of 1 is tiny at depth 2000 (1 < 2) but not at 500.
    return radius > 0 && radius * scale * projection.x.x < place.z * least;
}

bool N5tNode::IsInView(DWORD flags) const {
    if (flags & DrawUnculled)
        return true;
    N5mMatrix world, view, projection;
    int perspective = 0;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
    const N5mMatrix toView = world * view;
    if (perspective && IsTiny(centre, radius, toView, projection))
        return false;
    N5tFrustum frustum;
    frustum.Build(toView, projection, perspective != 0);
    return frustum.TestSphere(centre, radius) != 0;
}
