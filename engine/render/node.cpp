#include "engine/render/node.h"

#include "engine/render/device.h"
#include "engine/render/frustum.h"

N5tNode::~N5tNode() {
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
    for (N5tNode* node = this; node; node = node->next) {
        node->parent = sibling ? sibling->parent : nullptr;
        last = node;
    }
    if (!sibling)
        return;
    last->next = sibling->next;
    if (last->next)
        last->next->previous = last;
    sibling->next = this;
}

void N5tNode::AttachTo(N5tNode* newParent) {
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

bool N5tNode::IsInView(DWORD flags) const {
    if (flags & DrawUnculled)
        return true;
    N5mMatrix world, view, projection;
    int perspective = 0;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
    N5tFrustum frustum;
    frustum.Build(world * view, projection, perspective != 0);
    return frustum.TestSphere(centre, radius) != 0;
}
