/*
 * Adds moving textures to the builder's parent window: two texts, a wave over the full screen and
 * two small waves. Each helper reads a texture, a place and a speed from the layout under its own
 * prefix, then passes on a function that turns seconds into a shift. Fraction makes that shift
 * start over again and again.
 */
#include "mainmenu/decorations.h"

#include "windows/menu_builder.h"
#include "windows/moving_texture.h"

namespace {

using MovingPicture = MovingTexture<N5wTextureText>;

void AddMovingPicture(MenuBuilder& build, const char* name, const char* skin, int element,
                      MovingPicture::Shift shift, const N5wRectangle& place, const N5wRectangle& part,
                      IDirect3DTexture9* texture) {
    build.parent.AddChild(new MovingPicture(skin, element, std::move(shift), 0, name, place, part, texture));
}

void AddDynamicText(MenuBuilder& build, const std::string& prefix) {
    IDirect3DTexture9* texture = build.GetTexture(prefix + "Texture_name");
    // In rounds a second: at 0.25 a round takes four seconds, and after five the shift is
    // Fraction(1.25) = 0.25.
    const float speed = build.layout.GetNumber(prefix, "speed");
    AddMovingPicture(
        build, "DynamicText", "MainMenuDynamicText", 4,
        [speed](double seconds) { return Fraction(speed * seconds); }, build.layout.GetPlace(prefix),
        build.layout.GetTextureRectangle(prefix, texture), texture);
}

// Comes in at one end of the screen and leaves it at the other before it comes again.
void AddFullScreenWave(MenuBuilder& build) {
    const std::string prefix = "fs_wave_";
    IDirect3DTexture9* texture = build.GetTexture(prefix + "texture_name");
    const N5wRectangle part = build.layout.GetTextureRectangle(prefix, texture);
    // With part.top 0 and part.bottom 3, way is -2, so the shift runs from -1 to -3 and then
    // starts again at -1.
    const float speed = build.layout.GetNumber(prefix, "speed"), way = part.top - part.bottom + 1;
    AddMovingPicture(
        build, "MainMenu", "MainMenuWave", 4,
        [=](double seconds) { return Fraction(speed * seconds) * way - 1; }, build.layout.GetPlace(prefix),
        part, texture);
}

// Shifts from 0 towards -1, against the direction of the texts for the same speed. Its place comes
// from PlaceOnPixels, which needs the texture and its part as well, so both are fetched first.
void AddSmallWave(MenuBuilder& build, const std::string& prefix) {
    IDirect3DTexture9* texture = build.GetTexture(prefix + "Texture_name");
    const N5wRectangle part = build.layout.GetTextureRectangle(prefix, texture);
    const float speed = build.layout.GetNumber(prefix, "speed");
    AddMovingPicture(
        build, "Small Wave", "MainMenuSmallWave", 3,
        [speed](double seconds) { return -Fraction(speed * seconds); },
        build.PlaceOnPixels(prefix, part, texture), part, texture);
}

} // namespace

void AddMenuDecorations(MenuBuilder& build) {
    for (int i = 0; i < 2; ++i)
        AddDynamicText(build, Numbered("Dynamic_text%d_", i));
    AddFullScreenWave(build);
    for (int i = 0; i < 2; ++i)
        AddSmallWave(build, Numbered("wave%d_", i));
}
