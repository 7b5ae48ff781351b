/*
 * Chooses among the size versions of a font that exist as files the one nearest to the back
 * buffer's height, and zooms it where the difference is large. Textures come by name from the
 * kit's cache. A file that fails to load is reported and the code goes on, with a null texture for
 * instance.
 */
#include "windows/menu_kit.h"

#include "engine/core/file_trouble.h"
#include "platform/files.h"

#include <cmath>

namespace {

struct FontVersion {
    float screenHeight;
    const char* ending;
};
constexpr FontVersion plainVersion = {768, ""};
constexpr FontVersion fontVersions[] = {{480, "_640"},   {600, "_800"},   plainVersion,    {900, "_900"},
                                        {1080, "_1080"}, {1200, "_1200"}, {1440, "_1440"}, {2160, "_2160"}};

std::string GetFontFile(const std::string& name, const FontVersion& version) {
    return "Fonts\\" + name + version.ending + ".fnt";
}

// Authors with letters of their own may have one or two sizes of them only. Null when there are none.
const FontVersion* FindFontVersion(const std::string& name, float screenHeight) {
    const FontVersion* nearest = nullptr;
    // On a tie the smaller version wins, as it comes first: at a height of 540 both 480 and 600
    // are 60 away, which gives "_640".
    for (const FontVersion& version : fontVersions)
        if (FileExists(GetFontFile(name, version)) &&
            (!nearest ||
             std::abs(version.screenHeight - screenHeight) < std::abs(nearest->screenHeight - screenHeight)))
            nearest = &version;
    return nearest;
}

} // namespace

bool HasMenuFont(const std::string& name) {
    // The height has no influence here, since any version that exists gives a pointer.
    return FindFontVersion(name, plainVersion.screenHeight) != nullptr;
}

void LoadMenuFont(N5fFont& font, const std::string& name) {
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    const float screen = static_cast<float>(height);
    const FontVersion* const found = FindFontVersion(name, screen);
    const FontVersion& nearest = found ? *found : plainVersion;
    const std::string file = GetFontFile(name, nearest);
    if (FAILED(font.Load(File(file, "rb"))))
        ReportMissingFile(file);
    constexpr float nearEnough = 0.08f; // to keep each texel on a pixel, where letters are sharp
    // A height of 720 takes the 768 version, and 0.9375 is near enough to 1 to stay unzoomed. 1600
    // takes 1440 and keeps its 1.11.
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
