#pragma once

#include "engine/gui/window.h"
#include "engine/render/node.h"
#include "engine/render/render_targets.h"
#include "engine/render/texture_loading.h"
#include "platform/graphics/held.h"

#include <functional>

// How the models of a room are loaded: in full colours, or compressed where the card has little memory.
struct RoomTextures : TextureOptionsScope {
    RoomTextures();
};

// Finds out what is under the cursor: everything is drawn into a few pixels there, each thing in a colour of
// its own.
class RoomPicking {
public:
    RoomPicking();
    ~RoomPicking();
    RoomPicking(const RoomPicking&) = delete;
    RoomPicking& operator=(const RoomPicking&) = delete;

    // `draw` draws the pickable things, each after SetPickNumber, from 1 on. Gives the number, or 0.
    DWORD Pick(const N5mMatrix& projection, const N5wPoint& cursor, const std::function<void()>& draw);

private:
    RenderTargetSet* targets;
    graphics::Held<IDirect3DTexture9> copy; // that can be read
};

void SetPickNumber(DWORD number);
void DrawPickable(N5tNode& node);
