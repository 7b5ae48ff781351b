/*
 * Puts a motion before a node's own matrix and later writes the saved matrix back.
 */
#include "engine/render/node_pose.h"

#include "engine/render/node.h"

void NodePose::Apply(const N5mMatrix& motion) {
    posed = node ? node->GetLocalMatrix() : nullptr;
    if (!posed)
        return;
    saved = *posed;
    *posed = motion * saved;
}

void NodePose::Restore() {
    if (posed)
        *posed = saved;
    posed = nullptr;
}
