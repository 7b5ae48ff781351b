#pragma once

#include "effects/glow.h"
#include "interiors/room.h"

#include <vector>

// A bar: its lamps, the nodes with "_svet" in their names, have a soft halo, also
// where the player wants no bloom over the whole picture.
class BarAnimation final : public InteriorRoom, Glowable {
public:
    explicit BarAnimation(const Plan& plan);

    void DrawScene(DWORD flags, DrawExtra extra) override;

private:
    void FindLamps(N5tNode& node);
    void RenderGlowSource() override;

    Glow glow;
    std::vector<N5tNode*> lamps;
};
