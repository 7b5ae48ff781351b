/*
 * Draws a waving curtain over a planet as a strip of triangles. Read takes the settings, makes the
 * vertex buffer and calls Build, which lays pairs of points along Curve. Update moves the texture
 * and, when deformSpeed is set, changes form and builds the strip anew. Render stands the curtain
 * upright, draws it and hands it to Glow when asked. Without a buffer Build and Render do nothing,
 * and Render does not look at visible: that is left to the caller.
 */
#include "effects/aurora.h"

#include "engine/application/application.h"
#include "engine/core/cross.h"
#include "engine/core/ini_cache.h"

#include <algorithm>
#include <cmath>
#include <vector>

Aurora::Aurora()
    : N5aTask("Aurora", 1, 0)
    , effect(LoadEffect("Aurora")) {}

void Aurora::Read(const std::string& file, const std::string& section, const std::string& prefix) {
    const auto number = [&](const char* key, auto& value) {
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, double>)
            IniGetDouble(value, file, section, prefix + key);
        else if constexpr (std::is_same_v<std::decay_t<decltype(value)>, int>)
            IniGetInt(value, file, section, prefix + key);
        else
            IniGetFloat(value, file, section, prefix + key);
    };
    const auto texture = [&](const char* key) {
        return LoadFlameTexture(IniGetText(file, section, prefix + key).c_str());
    };
    // These go into x, y and z just as they are, without any reckoning with angles.
    number("latitude", position.x);
    number("longitude", position.y);
    number("altitude", position.z);
    double x = 0, y = 0, z = 0;
    number("OrientationX", x);
    number("OrientationY", y);
    number("OrientationZ", z);
    orientation = N5mMatrix().RotationX(x) * N5mMatrix().RotationY(y) * N5mMatrix().RotationZ(z);
    number("Scale", scale);
    number("Width", width);
    number("Height", height);
    number("HorizontalTiles", horizontalTiles);
    number("VerticalTiles", verticalTiles);
    number("HorizontalSpeed", horizontalSpeed);
    number("Divisions", divisions);
    number("GlowOpacity", glowOpacity);
    number("Form", form);
    number("DeformSpeed", deformSpeed);
    horizontalTexture = texture("HorizontalTexture");
    verticalTexture = texture("VerticalTexture");

    // With no divisions no buffer is made, which also keeps Build from dividing by zero.
    divisions = std::clamp(divisions, 0, 10000);
    IDirect3DVertexBuffer9* buffer = nullptr;
    if (divisions > 0)
        DevCreateVertexBuffer(UINT(divisions + 1) * 2 * sizeof(Vertex), Format, buffer, 1);
    strip.reset(buffer);
    Build();
}

// ---- The curtain

namespace {

// Three terms of at most 1 each, so the result stays within 0.375 of zero.
float Wave(float p, float q) {
    return 0.125f * (std::sin(10 * q + 10 * p) * std::sin(45 * p + 2) + std::sin(5 * p + 2.5f) +
                     std::sin(30 * p + 10));
}

} // namespace

N5mVector Aurora::Curve(float along, float up) const {
    const float t = along + 1;
    const float x = 2.5f * (std::sin(2 * t + form) * std::sin(t) + 0.1f * std::sin(10 * t)),
                z = std::sin(3 * t + form) * std::sin(11 * t) + 0.5f * std::sin(4 * t);
    // The number decides, not the edge: Build passes 0 for the lower edge and height for the
    // upper, so a height under 0.5 bends both by the same wave.
    if (up < 0.5f)
        return {x, up - 0.5f - Wave(t, form + 1), z};
    return N5mVector{x, up - 0.5f + Wave(t + 3, form), z} * 1.1f;
}

void Aurora::Build() {
    void* memory = nullptr;
    if (!strip || DevLockBuffer(strip.get(), memory) < 0)
        return;
    const std::size_t count = 2 * std::size_t(divisions + 1);
    const auto getAlong = [&](std::size_t i) { return float(i / 2) / float(divisions); };
    std::vector<N5mVector> points; // above and below by turns
    points.reserve(count);
    for (std::size_t i = 0; i < count; ++i)
        points.push_back(Curve(getAlong(i), i % 2 == 0 ? height : 0));
    auto* vertex = static_cast<Vertex*>(memory);
    for (std::size_t i = 0; i < count; ++i) {
        // Neighbours on the same edge are two steps away. At the ends the point itself stands in,
        // and the slope comes from one side.
        const std::size_t before = i < 2 ? i : i - 2, after = i + 2 < count ? i + 2 : i;
        const N5mVector onward =
            (points[after] - points[before]) * (1 / (getAlong(after) - getAlong(before)));
        const float along = getAlong(i);
        // Full from 0.2 to 0.8 of the length; at 0.1 it is 0.5, an alpha of 127.
        const float seen = std::clamp(5 * std::min(along, 1 - along), 0.0f, 1.0f); // it fades at its ends
        *vertex++ = {points[i], Cross(onward, Normalized(points[i / 2 * 2] - points[i / 2 * 2 + 1])),
                     DWORD(seen * 255) << 24, along, i % 2 == 0 ? 1.0f : 0.0f};
    }
    DevUnlockBuffer(strip.get());
}

void Aurora::Update() {
    const float time = manager->clock.frameTime;
    horizontalOffset += horizontalSpeed * time;
    // Keeps the offset between 0 and 1 for either direction: -0.2 becomes 0.8.
    horizontalOffset -= std::floor(horizontalOffset);
    if (deformSpeed != 0) {
        form += deformSpeed * time;
        Build();
    }
}

// Its X leads to the east there.
static N5mMatrix Upright(const TVector<double>& position) {
    N5mVector up, east, ahead;
    if (position.Length() == 0)
        return {};
    NormalizeFloatVector(up, position.ToFloat());
    N5mVector{0, 1, 0}.Cross(east, up);
    // Over a pole, up runs along the Y axis and the cross product vanishes, so a fixed east stands
    // in before it is normalized.
    if (east.LengthSquared() < 1e-6f)
        east = {1, 0, 0};
    NormalizeFloatVector(east, east);
    east.Cross(ahead, up);
    return {east, up, ahead, {}};
}

void Aurora::Render(const TVector<double>& reference, bool withGlow) {
    if (!strip || !effect || brightness <= 0)
        return;
    // The difference is taken in doubles: at 6400 kilometres a float moves in steps of half a
    // metre. Scale and tilt come first, about the curtain's own origin, then the upright stand and
    // last the place.
    const WorldPlace place(ScalingMatrix(scale) * orientation * Upright(position) *
                           TranslationMatrix((position - reference).ToFloat()));
    RenderGlowSource();
    if (withGlow && glowOpacity > 0)
        Glow::RenderGlowable(*this, glowOpacity);
    DevApplyStagePreset(0);
}

void Aurora::RenderGlowSource() {
    effect->SetTexture("HorizontalTexture", horizontalTexture);
    effect->SetTexture("VerticalTexture", verticalTexture);
    effect->SetVector("Horizontal", {float(horizontalTiles), horizontalOffset, 0, 0});
    effect->SetFloat("VerticalTiles", float(verticalTiles));
    effect->SetFloat("Brightness", brightness);
    DevSetVertexStream(strip.get(), sizeof(Vertex), Format);
    // A strip has two triangles fewer than points, and there are 2 * (divisions + 1) points.
    effect->ForEachPass([&] { DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, UINT(2 * divisions)); });
}
