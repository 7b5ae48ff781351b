#pragma once

#include "engine/core/arrays.h"
#include "engine/render/node_pose.h"

#include <string_view>

// Turns a propeller or rotor of a model about its own X axis. Its owner draws between Apply and Restore.
class RotationFan {
public:
    explicit RotationFan(N5tNode* node = nullptr) { pose.node = node; }

    void Advance(float radians);
    void Apply() { pose.Apply(rotation); }
    void Restore() { pose.Restore(); }

private:
    NodePose pose;
    N5mMatrix rotation;
    float angle = 0;
};

// Adds a fan for each node whose name contains the pattern. What hangs below a fan turns with it.
void FindRotationFans(N5tNode& node, TArray<RotationFan>& fans, std::string_view pattern);
