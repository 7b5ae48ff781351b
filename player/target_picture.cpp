/*
 * Shows a target as a small tinted picture on the screen. Draw looks up the live object behind a
 * record, Render takes its model from the direction of the player's ship, and the hologram tints
 * the result before one quad puts it on the screen. Without a usable model, a line of text takes
 * its place.
 */
#include "player/target_picture.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/node.h"
#include "game/running_game.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "world/location_object.h"

#include <cmath>
#include <numbers>

// In the object's own frame, from three times its radius.
IDirect3DTexture9* TargetPicture::Render(const LiveObject& object, N5tNode& model) {
    const float radius = model.radius;
    N5mVector towards, up = ToBody(object.GetOrientation(), ToWorld(ship.GetOrientation(), {0, 1, 0}));
    N5mVector::Normalize(
        towards, ToBody(object.GetOrientation(), (ship.GetPosition() - object.GetPosition()).ToFloat()));
    // When the eye looks almost along the up vector, within about 8 degrees, LookAt has no
    // sideways axis to build. The axis taken instead cannot be parallel to the line of sight.
    if (std::abs(towards.DotWith(up)) > 0.99f)
        up = std::abs(towards.z) < 0.9f ? N5mVector{0, 0, 1} : N5mVector{0, 1, 0};
    N5mMatrix camera, projection;
    N5mMatrix::LookAt(camera, model.centre + towards * (3 * radius), model.centre, up);
    // The model's sphere reaches from 2 to 4 radii in front of the eye, so these planes just
    // enclose it.
    N5mMatrix::PerspectiveFov(projection, std::numbers::pi / 4, 1, 1.9 * radius, 4.1 * radius);
    return render.Render(model, camera, projection);
}

void TargetPicture::WriteNothing(float x, float y) const {
    N5fFont* const font = ship.app.font.get();
    if (!font)
        return;
    constexpr DWORD white = DevMakeColor(255, 255, 255, 255);
    const char* const text = Localise("hud_target_hidden");
    const float left = x - font->GetTextWidth(text) / 2;
    font->DrawText(left, y - font->GetHeight() / 2, white, text);
}

void TargetPicture::Draw(const dmLocationObject& record, float x, float y, float width) {
    const auto* const object = FindObjectByDescription(record);
    N5tNode* const model = object && !object->IsInstantiating() ? object->GetModelNode() : nullptr;
    if (!model || model->radius <= 0)
        return WriteNothing(x, y);
    constexpr N5mVector cyan{0.6f, 1.8f, 2};
    IDirect3DTexture9* const picture = Render(*object, *model);
    if (!picture)
        return;
    hologram.Show(*picture, {cyan, 40});
    quads.Add({x, y, width, width, 0, DevMakeColor(255, 255, 255, 205)});
    quads.Draw(hologram.GetPicture());
}
