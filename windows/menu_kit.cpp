#include "windows/menu_kit.h"

#include "engine/core/file_trouble.h"

#include <algorithm>
#include <cmath>

void LoadMenuFont(N5fFont& font, const std::string& name) {
    static constexpr struct {
        float screenHeight;
        const char* ending;
    } versions[] = {{480, "_640"},   {600, "_800"},   {768, ""},       {900, "_900"},
                    {1080, "_1080"}, {1200, "_1200"}, {1440, "_1440"}, {2160, "_2160"}};
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    const float screen = static_cast<float>(height);
    const auto& nearest =
        *std::min_element(std::begin(versions), std::end(versions), [&](const auto& a, const auto& b) {
            return std::abs(a.screenHeight - screen) < std::abs(b.screenHeight - screen);
        });
    const std::string file = "Fonts\\" + name + nearest.ending + ".fnt";
    if (FAILED(font.Load(File(file, "rb"))))
        ReportMissingFile(file);
    constexpr float nearEnough = 0.08f; // to keep each texel on a pixel, where letters are sharp
    const float zoom = screen / nearest.screenHeight;
    font.SetZoom(std::abs(zoom - 1) < nearEnough ? 1 : zoom);
}

IDirect3DTexture9* MenuKit::GetTexture(const std::string& name) {
    if (name.empty())
        return nullptr;
    IDirect3DTexture9* texture = textures.GetAs(name.c_str(), 0, 1, "./");
    if (!texture)
        ReportMissingFile(name);
    return texture;
}
