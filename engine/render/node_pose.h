#pragma once

#include "engine/core/matrix.h"

class N5tNode;

// Moves a node, and all below it, while its model is drawn. Several poses of one node are restored in the
// reverse order.
class NodePose {
public:
    // The motion happens in the node's own coordinates. Without a node, or with one that nothing stands in,
    // nothing happens.
    void Apply(const N5mMatrix& motion);
    void Restore();

    N5tNode* node = nullptr; // not owned

private:
    N5mMatrix* posed = nullptr; // the node's matrix, until it is restored
    N5mMatrix saved;
};
