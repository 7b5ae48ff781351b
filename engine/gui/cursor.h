#pragma once

#include "engine/gui/strip.h"

// What is drawn where the mouse is. Belongs to whoever made it and may serve several systems.
class N5wCursor : public WeakTarget {
public:
    virtual ~N5wCursor() = default;
    virtual void Draw(float x, float y) = 0;
};

// A texture whose left upper corner stands at the position. Width and height are those of windows.
class N5wgCursor : public N5wCursor {
public:
    N5wgCursor(IDirect3DTexture9* texture, float width, float height);
    void Draw(float x, float y) override;

    bool shown = true;
    IDirect3DTexture9* texture;

private:
    EffectHolder skin;
    N5wStrip quad;
};
