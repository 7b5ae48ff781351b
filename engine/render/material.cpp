/*
 * Prepares the device and an effect for drawing a mesh, guided by the material's name. Parse loads
 * the effect and picks the texture formats; Begin sets lights and colours, and ApplyPass hands
 * over the parameters that the name calls for. Begin has to come before ApplyPass, because it
 * leaves the light directions in `lights`, which some parameters are made from.
 */
#include "engine/render/material.h"

#include "engine/render/device.h"
#include "engine/render/material_matrices.h"
#include "engine/render/scene_lights.h"

#include <algorithm>
#include <string>

namespace {

bool Contains(std::string_view name, std::string_view part) { return name.find(part) != name.npos; }

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
    return std::ranges::find(names, name) != names.end();
}

N5String UpperCase(std::string_view text) {
    std::string upper(text);
    for (char& c : upper)
        if (c >= 'a' && c <= 'z')
            c = static_cast<char>(c - 'a' + 'A');
    return upper;
}

int VariantOf(std::string_view name) {
    // The lowest number found wins: "GLASS_S3" gives 3.
    for (int variant = 1; variant <= 8; ++variant)
        if (Contains(name, "_S" + std::to_string(variant)))
            return variant;
    return 0;
}

// The slots that hold colours, for materials whose textures can be compressed.
std::initializer_list<unsigned> ColourSlots(std::string_view name) {
    // An initializer_list only points to its elements. They are static so that the returned list
    // stays valid after the call.
    static constexpr std::initializer_list<unsigned> none, first = {0}, second = {1}, firstTwo = {0, 1},
                                                           firstAndThird = {0, 2};
    if (Contains(name, "COVERING") || Contains(name, "SKIN") || Contains(name, "GLASS") || name == "DEFAULT")
        return first;
    if (IsOneOf(name, {"LIGHTMAP6", "LIGHTMAP7"}))
        return firstAndThird;
    if (name == "ASTEROID")
        return second;
    return name == "LIGHTMAP" ? firstTwo : none;
}

bool IsSkin(std::string_view name) {
    return name.size() == 5 && name.starts_with("SKIN") && name[4] >= '1' && name[4] <= '8';
}

D3DCOLOR ToWord(const D3DCOLORVALUE& colour) {
    // Clamping comes first, so that a part can't spill into its neighbour; the fraction is cut
    // off, and 0.5 gives 127.
    const auto part = [](float value) { return static_cast<DWORD>(std::clamp(value, 0.0f, 1.0f) * 255); };
    return D3DCOLOR_ARGB(part(colour.a), part(colour.r), part(colour.g), part(colour.b));
}

} // namespace

void N5tMaterial::Parse(const char* newName, const char*, DWORD openFlags) {
    name = UpperCase(newName);
    effect.reset(LoadEffect(name.CharPtr()));
    variant = VariantOf(name);
    // Cleared first, so that a second Parse keeps no formats from the one before. "LIGHTMAP6"
    // opened with OpenCompressed then gets DXT5 in slots 0 and 2.
    std::ranges::fill(formatCodes, ImageNone);
    if (openFlags & OpenCompressed)
        for (const unsigned slot : ColourSlots(name))
            formatCodes[slot] = ImageDXT5;
}

unsigned N5tMaterial::Begin(DWORD, const char* technique) {
    const SceneLights& scene = CurrentSceneLights();
    N5mMatrix world, toObject;
    DevGetTransform(TransformWorld, world);
    N5mMatrix::Inverse(toObject, world);
    // Shaders compare the lights with normals in object space. The inverse of a scaling world
    // matrix changes their length, hence the normalising.
    for (int i = 0; i < 2; ++i) {
        scene.towards[i].TransformDirection(lights[i], toObject);
        N5mVector::Normalize(lights[i], lights[i]);
    }
    // Works on a copy: multiplying `colours` itself would fade the material further with each
    // draw.
    D3DMATERIAL9 drawn = colours;
    drawn.Diffuse.a *= scene.ambientFactor;
    DevSetMaterial(drawn);
    DevSetRenderState(StateAmbient, ToWord(scene.ambient));
    // Without an effect there is still one pass, with the material and ambient light just set.
    if (!effect)
        return 1;
    // The technique is chosen before the effect begins, and the passes are counted after.
    if (technique)
        effect->SetTechniqueByName(technique);
    effect->Begin();
    return effect->GetPassCount();
}

void N5tMaterial::EndEffect() {
    if (effect)
        effect->End();
}

bool N5tMaterial::ApplyPass(unsigned pass, N5tNode* node) {
    if (!effect)
        return pass == 0;
    const auto set = [&](const char* parameter, unsigned slot) {
        effect->SetTexture(parameter, textures[slot]);
    };
    // The first match wins, so the order matters: names that only contain a word are tested before
    // the exact ones. "SKINSHADOW" must precede the other skins, as its passes 0 to 2 are handled
    // elsewhere.
    if (Contains(name, "SKINSHADOW")) {
        if (pass <= 2)
            return ApplySoftShadowPass(pass, node);
    } else if (Contains(name, "COVERING") || Contains(name, "SKINDF") || Contains(name, "GLASS")) {
        // Set once in the first pass and relied on in the later ones, so pass 0 must not be left
        // out.
        if (pass == 0)
            SetHullParameters();
    } else if (IsOneOf(name, {"LIGHTMAP6", "LIGHTMAP7"})) {
        if (pass == 0)
            SetBumpyLightMapParameters();
    } else if (IsSkin(name)) {
        SetScreenRows(*effect, MaterialMatrices());
        effect->SetVector("m_size", {3, 0, 0, 1});
        effect->SetColor("color", {1, 1, 1, 1});
    } else if (IsOneOf(name, {"LIGHTMAP3", "LIGHTMAP4", "LIGHTMAP4SHADOW"})) {
        set("diffuse", 0);
        set("lightmap", 1);
    } else if (name == "LIGHTMAP") {
        effect->SetDword("index", 0);
        SetNumberedTextures("tex", 2);
    } else if (name == "ASTEROID") {
        SetAsteroidParameters();
    } else if (name == "LIGHTMAP5") {
        SetNumberedTextures("tex", 3);
    } else if (name == "DEFAULT") {
        DevSetPixelShader(0);
        set("tex", 0);
    } else {
        // Only the textures before the first empty slot count: with slots 0, 1 and 3 filled, the
        // effect gets "texture0" and "texture1".
        const auto* end = std::ranges::find(textures, nullptr);
        SetNumberedTextures("texture", static_cast<unsigned>(end - textures));
    }
    effect->NoteEmptyParameters();
    return effect->Pass(pass);
}
