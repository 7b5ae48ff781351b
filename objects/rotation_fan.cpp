/*
 * Finds the nodes to turn and adds up their angle, from which the matrix is made anew each time,
 * so that it gathers no rounding errors.
 */
#include "objects/rotation_fan.h"

#include "engine/render/node.h"

void RotationFan::Advance(float radians) {
    angle += radians;
    rotation.RotationX(angle);
}

void FindRotationFans(N5tNode& node, TArray<RotationFan>& fans, std::string_view pattern) {
    if (node.name.View().find(pattern) != std::string_view::npos) {
        fans.Add(RotationFan(&node));
        // Fans further down would be turned twice.
        return;
    }
    for (N5tNode* child = node.firstChild; child; child = child->next)
        FindRotationFans(*child, fans, pattern);
}
