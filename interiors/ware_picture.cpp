/*
 * Renders a type's model into a texture and shows it in a child window of the parent. Show picks
 * the model, and Draw moves the camera round it by the clock; after each Draw the window is
 * visible only if there is a picture.
 */
#include "interiors/ware_picture.h"

#include "platform/clock.h"
#include "windows/menu_builder.h"
#include "world/equipment.h"

#include <cmath>
#include <numbers>

WarePicture::WarePicture(N5wWindow& parent, const N5wRectangle& place)
    : window(new N5wTextureText(0, "Render", place, {0, 1, 0, 1}, nullptr)) { // begins with its first row
    parent.AddChild(window);
    MenuBuilder::Outline(*window);
    window->Hide();
}

void WarePicture::Show(const dmEquipmentInfo* type) {
    model.Clear();
    if (type && !type->MenuModel.IsEmpty())
        model.Open(type->MenuModel.CharPtr(), OpenCompressed);
    // What is put on the ground.
    isUpright = type && (type->kind == EquipmentKind::Drill || type->kind == EquipmentKind::WeaponTower);
}

// From a little above. It turns once in 2 pi seconds.
void WarePicture::Draw() {
    N5tNode* const root = model.firstRoot;
    window->textures[0] = nullptr;
    // The distance and the clipping planes are multiples of the radius, so a model without extent
    // can't be framed and the window hides.
    if (root && root->radius > 0) {
        constexpr double above = std::numbers::pi / 6, lens = std::numbers::pi / 4;
        const double turn = std::fmod(ClockSeconds(), 2 * std::numbers::pi);
        const auto x = static_cast<float>(std::cos(above) * std::cos(turn)),
                   y = static_cast<float>(std::cos(above) * std::sin(turn)),
                   z = static_cast<float>(std::sin(above));
        // The same circle with its axes rotated: the height z, 0.5 at 30 degrees, lands on
        // whichever axis is up.
        const N5mVector towards = isUpright ? N5mVector{x, y, z} : N5mVector{y, z, x},
                        up = isUpright ? N5mVector{0, 0, 1} : N5mVector{0, 1, 0};
        const N5wRectangle& place = window->GetRectangle();
        const float radius = root->radius, away = 4.7f * radius; // the picture is wider than high
        N5mMatrix camera, projection;
        N5mMatrix::LookAt(camera, root->centre + towards * away, root->centre, up);
        // The planes enclose the model's sphere with a tenth to spare: a radius of 2 gives a
        // distance of 9.4 and planes at 7.2 and 11.6.
        N5mMatrix::PerspectiveFov(projection, lens, place.Width() / place.Height() * 4 / 3,
                                  away - 1.1f * radius, away + 1.1f * radius);
        window->textures[0] = render.Render(*root, camera, projection);
    }
    window->textures[0] ? window->Show() : window->Hide();
}
