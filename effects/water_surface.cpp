/*
 * Draws a planet's sea as a flat grid laid over the picture, from which the effect makes the
 * water. The constructor reads pictures and colours from planet.ini; the setters keep light, sky
 * and reach until Render hands them to the effect. Render first takes the camera's place and axes
 * from the view matrix and gives up when no ray through the picture can meet height 0.
 */
#include "effects/water_surface.h"

#include "engine/application/application.h"
#include "engine/core/ini_cache.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int GridSize = 16;

// Covers the picture from its left upper corner. The effect finds the water behind each point.
const MeshData& Grid() {
    // Each of the 16 by 16 cells gives two triangles, 1536 vertices in all. A vertex is two
    // floats, 8 bytes, each from 0 to 1.
    return GetSharedMesh(
        {"WaterSurface", VertexTexture1, 8, D3DPT_TRIANGLELIST, 2 * GridSize * GridSize, 1, [] {
             std::vector<float> vertices;
             for (int y = 0; y < GridSize; ++y)
                 for (int x = 0; x < GridSize; ++x)
                     for (const auto& [right, down] :
                          {std::pair{0, 0}, {1, 0}, {0, 1}, {0, 1}, {1, 0}, {1, 1}})
                         vertices.insert(vertices.end(),
                                         {float(x + right) / GridSize, float(y + down) / GridSize});
             return vertices;
         }});
}

// The colour passed in uses the file's scale, 0 to 255. The division comes last, so that it covers
// defaults and read values alike: 127.5 becomes 0.5.
D3DXVECTOR4 ReadColour(const std::string& file, const std::string& name, D3DXVECTOR4 colour) {
    IniGetFloat(colour.x, file, "Water", name + "_r");
    IniGetFloat(colour.y, file, "Water", name + "_g");
    IniGetFloat(colour.z, file, "Water", name + "_b");
    IniGetFloat(colour.w, file, "Water", name + "_a");
    return {colour.x / 255, colour.y / 255, colour.z / 255, colour.w / 255};
}

D3DXVECTOR4 ReadShallow(const std::string& file) {
    return ReadColour(file, "Color0", {67.5f, 127.5f, 139.5f, 255});
}

D3DXVECTOR4 ReadDeep(const std::string& file) { return ReadColour(file, "Color1", {36, 76.5f, 93, 255}); }

// The constructor picks these by index, so their order must match its three lines.
constexpr const char* PictureKeys[] = {"ReflectionTexture", "EMBMTexture", "SunTexture"};

} // namespace

WaterSurface::WaterSurface(const std::string& planetFolder)
    : effect(LoadEffect("Water")) {
    const DeviceScope scope("Water");
    const std::string file = planetFolder + "planet.ini";
    const auto texture = [&](const char* key) {
        return LoadEffectTexture(IniGetText(file, "Water", key).c_str());
    };
    reflectionTexture = texture(PictureKeys[0]);
    embmTexture = texture(PictureKeys[1]);
    sunTexture = texture(PictureKeys[2]);
    shallow = ReadShallow(file);
    deep = ReadDeep(file);
}

// Needs no WaterSurface. Alpha is left out; the default greens, 0.5 and 0.3, give 0.4.
N5mVector WaterSurface::ReadMeanColour(const std::string& planetFolder) {
    const std::string file = planetFolder + "planet.ini";
    IniExpect(file, "Water", PictureKeys); // they are seen from near by
    const D3DXVECTOR4 shallow = ReadShallow(file), deep = ReadDeep(file);
    return N5mVector{shallow.x + deep.x, shallow.y + deep.y, shallow.z + deep.z} * 0.5f;
}

// Turned round and made a unit vector, so that GetGlitter can take its z as the sine of the sun's
// height.
void WaterSurface::SetSunDirection(const N5mVector& light) { towardsSun = Normalized(-light); }

float WaterSurface::GetGlitter() const {
    // Two straight slopes meet at the horizon with 0.5: 11.25 degrees above it gives 0.75, 4.5
    // degrees below gives 0.25.
    constexpr float full = std::numbers::pi_v<float> / 8, none = -std::numbers::pi_v<float> / 20;
    // Rounding can push z just past 1, where asin would give NaN.
    const float height = std::asin(std::clamp(towardsSun.z, -1.0f, 1.0f));
    return std::clamp(0.5f + 0.5f * height / (height < 0 ? -none : full), 0.0f, 1.0f);
}

void WaterSurface::Render(const N5mMatrix& view, const N5mMatrix& projection) {
    if (!effect)
        return;
    N5mMatrix eye;
    N5mMatrix::Inverse(eye, view);
    const float across = 1 / projection.x.x,
                up = 1 / projection.y.y; // of the picture's edges, at a distance of 1
    // The steepest rise and fall among the rays through the corners. A level, upright camera with
    // up = 0.5 gets 0.5 and -0.5.
    const float highest = eye.z.z + std::abs(eye.x.z) * across + std::abs(eye.y.z) * up;
    const float lowest = eye.z.z - std::abs(eye.x.z) * across - std::abs(eye.y.z) * up;
    // From above, a ray must fall to meet the water; from below, it must rise. At 0 it runs level
    // and never does.
    if (eye.t.z > 0 ? lowest >= 0 : highest <= 0)
        return; // it looks away from the water
    DWORD fogColour = 0;
    float fogStart = 0, fogEnd = 0;
    DevGetFog(fogColour, fogStart, fogEnd);

    effect->SetVector3("ViewPosition", eye.t);
    effect->SetVector3("Ahead", eye.z);
    effect->SetVector3("Across", eye.x * across);
    effect->SetVector3("Up", eye.y * up);
    // A reach that was set wins over the fog's end; 50000 serves when there is neither.
    effect->SetFloat("Farthest", reach > 0 ? reach : fogEnd > 0 ? fogEnd : 50000);
    effect->SetFloat("Fade", reach > 0 ? 1.0f : 0.0f);
    effect->SetFloat("Bend", bend);
    // Wrapped while still a double: a float loses its fine fractions as the seconds grow.
    effect->SetFloat("Time", float(std::fmod(N5aGameTime(), 1000)));
    effect->SetVector("Color0", shallow);
    effect->SetVector("Color1", deep);
    effect->SetVector3("SunDirection", towardsSun);
    effect->SetVector3("SkyAway", skyAway);
    effect->SetVector3("SkySunward", skySunward);
    effect->SetFloat("fOpacity", opacity);
    effect->SetFloat("fIntencity", intensity);
    effect->SetFloat("fSunIntencity", GetGlitter());
    effect->SetTexture("TextureEMBM", embmTexture);
    effect->SetTexture("TextureReflection", reflectionTexture);
    effect->SetTexture("TextureSun", sunTexture);
    DrawWithEffect(effect.get(), Grid());
}
