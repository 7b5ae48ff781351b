/*
 * Puts together the kinds of globes from their shaders, textures and constants. Textures are added
 * in the order of the pixel shader's samplers, and constants in the order it counts them, so
 * neither can be rearranged without changing the shader. What depends on the moment is set
 * afterwards: planes, the map's light and the look of a giant.
 */
#include "planets/globe_kinds.h"

#include "planets/sea_colours.h"

#include <algorithm>

namespace {

constexpr float GrainOnHalf = 32; // repeats of the fine texture

// Turns a value into 0 below and 1 above an edge. x and y for "mad_sat".
struct Edge {
    float sharpness, offset;
};
// The result is 0.5 at the value itself, and the slope is 1 / sharpness wide: 0.5 with 14 gives an
// offset of -6.5, which is 0 up to 0.464 and 1 from 0.536 on.
constexpr Edge EdgeAt(float value, float sharpness) { return {sharpness, 0.5f - value * sharpness}; }

D3DXVECTOR4 MapConstant(float light) {
    constexpr float lines = 18;
    return {light, HeightColourScale, lines, 0};
}

} // namespace

std::unique_ptr<Globe> MakeLandGlobe(const std::string& folder, double radius, TextureHolder land) {
    auto globe = std::make_unique<Globe>(folder, "vsh\\Planet.vsh", "psh\\Planet.psh", radius);
    globe->AddTexture(std::move(land), Globe::Map);
    globe->AddTexture(LoadNoiseTexture(folder), Globe::Tile);
    constexpr std::uint32_t noAir = 0xFF000000;
    globe->AddTexture(LoadAirTexture(folder, "AtmTex1", {1, 1, 1}, noAir), Globe::Air);
    globe->AddTexture(LoadPoleTextures(folder), Globe::Table);
    globe->SetRepeats(GrainOnHalf);
    // The fine texture moves the coast to and fro; its middle changes nothing.
    constexpr float coastGrain = 0.30f;
    const Edge coast = EdgeAt(0.5f, 14);
    const N5mVector sea = SeaColours(folder).deep;
    globe->SetConstants(
        {{sea.x, sea.y, sea.z, ReadWaterGlint(folder)}, {coastGrain, coast.sharpness, coast.offset, 0}});
    return globe;
}

void ShowPlanes(Globe& landGlobe, const PlanetPlanes& planes) {
    landGlobe.ShowPlanes(planes, "vsh\\PlanetPlane.vsh", "psh\\PlanetPlane.psh");
}

std::unique_ptr<Globe> MakeMapGlobe(const std::string& folder, double radius, TextureHolder land) {
    auto globe = std::make_unique<Globe>(folder, "vsh\\Planet.vsh", "psh\\geo.psh", radius);
    globe->AddTexture(std::move(land), Globe::Map);
    globe->AddTexture(LoadHeightColours(), Globe::Table);
    globe->SetConstants({MapConstant(1)});
    return globe;
}

// Replaces the whole vector, so the other numbers are repeated with the light. MakeMapGlobe has to
// have set it first, as SetConstant only writes over what is there.
void SetMapLight(Globe& mapGlobe, float light) { mapGlobe.SetConstant(0, MapConstant(light)); }

// Sets no constants: the caller gets them from GetGasLook, since they change with the height.
std::unique_ptr<Globe> MakeGasGlobe(const std::string& folder, double radius) {
    auto globe =
        std::make_unique<Globe>(folder, "vsh\\Gigant.vsh", "psh\\Gigant.psh", radius, LargeBillowsFrom);
    globe->AddTexture(LoadGasTexture(folder), HasGlobalMap(folder) ? Globe::Map : Globe::Tile);
    globe->AddTexture("RingsTex0", Globe::Table);
    globe->AddTexture("AtmTex1", Globe::Table);
    globe->AddTexture("NoiseTex", Globe::Tile);
    globe->AddTexture(LoadPoleTexture(folder), Globe::Table);
    return globe;
}

std::vector<D3DXVECTOR4> GetGasLook(double height, double radius, const N5mVector& air, const Ring& ring,
                                    bool hasBillows) {
    // The height is divided by below, so it mustn't be 0 or less.
    height = std::max(height, 1.0);
    // All of them up to a height, none from another one on: else one would see how they are repeated.
    const auto seen = [&](double all, double none) {
        // Even in 1 / height, not in height: between 1000 and 9000, a height of 3000 gives (3 - 1)
        // / (9 - 1) = 0.25.
        return hasBillows ? static_cast<float>(std::clamp((none / height - 1) / (none / all - 1), 0.0, 1.0))
                          : 0;
    };
    // Without a ring the scale stays 0, which also avoids dividing by 0. With one, distance *
    // scale + offset runs from 0 at its inner edge to 1 at the outer: 1.2 to 2.2 gives a scale of
    // 1 and an offset of -1.2.
    const bool isRinged = ring.outer > ring.inner;
    const auto scale = isRinged ? static_cast<float>(1 / (ring.outer - ring.inner)) : 0;
    // The middle billows end at LargeBillowsFrom, which MakeGasGlobe also hands to its globe, so
    // both follow that one number.
    return {{scale, -static_cast<float>(ring.inner) * scale, isRinged ? 0.85f : 0.0f, 0},
            {1.15f, 0.05f, 0, 0},
            {0.25f * seen(1000, 9000), 0.5f * seen(100, LargeBillowsFrom), 0.35f * seen(40, 400), 0},
            {air.x, air.y, air.z, static_cast<float>(std::min(height / (0.25 * radius), 1.0))}};
}

// Adds no textures or constants; whoever makes it has to.
std::unique_ptr<Globe> MakeRockGlobe(const std::string& folder, double radius) {
    return std::make_unique<Globe>(folder, "vsh\\Small.vsh", "psh\\mountains.psh", radius, 0);
}
