#pragma once

#include "engine/gui/texture_window.h"
#include "people/model_render.h"

struct dmEquipmentInfo;

// What is on sale, seen from all sides: the type's MenuModel turns in a window of its own.
class WarePicture {
public:
    WarePicture(N5wWindow& parent, const N5wRectangle& place);

    void Show(const dmEquipmentInfo* type); // null for nothing
    void Draw();                            // once a frame

private:
    N5wTextureText* const window; // belongs to the parent
    N5tScene model;
    bool isUpright = false; // its up is Z
    ModelRender render{512};
};
