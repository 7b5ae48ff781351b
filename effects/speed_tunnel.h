#pragma once

#include "engine/core/task.h"
#include "engine/core/vector.h"

class N5tNode;

// Light that streams past a pilot who is too fast to see dust. Not in air, and only while he looks out of his
// ship. Its model is a tunnel along Z with a mesh "Cylinder02_OBJT", whose texture runs along it.
class SpeedTunnel : public N5aTask {
public:
    explicit SpeedTunnel(const char* path);
    ~SpeedTunnel() override;

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    void DrawMoved(float by) const;

    N5tNode* const model;
    N5tNode* const tunnel;
    N5mVector way;     // in the scene
    float opacity = 0; // 0: it isn't seen
    float moved = 0;   // of its texture's length
};
