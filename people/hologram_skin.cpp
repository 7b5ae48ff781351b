/*
 * Gives certain materials of a scene a hologram effect and hands that effect its parameters
 * whenever drawing with it begins. The constructor walks the node tree once and swaps the effects.
 * From then on Draw tells holograms from other materials by the name of their effect, so no list
 * of them is kept; the others pass through Draw as well and apply their own passes.
 */
#include "people/hologram_skin.h"

#include "engine/render/device.h"
#include "engine/render/material_matrices.h"
#include "engine/render/scene.h"
#include "platform/clock.h"

#include <cmath>
#include <string>
#include <string_view>

namespace {

constexpr std::string_view EffectNames = "GoloTV";

void ChooseEffects(N5tNode* node) {
    for (; node; node = node->next) {
        ChooseEffects(node->firstChild);
        N5tMaterial* const material = node->GetMaterial();
        const std::string_view name = material ? material->name.View() : std::string_view();
        if (name.find("SKINDF") == name.npos && name.find("COVERING_BUMP") == name.npos)
            continue;
        // The last digit counts: "SKINDF_2_A3" gets GoloTV3, and a name without digits gets
        // GoloTV0. If that effect can't be loaded, the material keeps the one that it had.
        const std::size_t digit = name.find_last_of("0123456789");
        const char number = digit == name.npos ? '0' : name[digit];
        if (N5xEffect* const effect = LoadEffect((std::string(EffectNames) + number).c_str()))
            material->effect.reset(effect);
    }
}

bool IsHologram(const N5tMaterial& material) {
    return material.effect && material.effect->Name().View().starts_with(EffectNames);
}

const N5tAnimation* FindBones(const N5tNode* node) {
    // Climbs from the node itself to the nearest animation; with none above it the result is null
    // and the palette is left as it is.
    while (node && node->kind != NodeKind("GANI"))
        node = node->parent;
    return dynamic_cast<const N5tAnimation*>(node);
}

D3DMATRIX GetViewProjection(const MaterialMatrices& place) {
    N5mMatrix projection;
    int perspective = 0;
    DevGetTransform(TransformProjection, projection, &perspective);
    const D3DMATRIX view = DevExpandMatrix(place.view),
                    fromCamera = DevExpandMatrix(projection, perspective != 0);
    D3DMATRIX both;
    return *D3DXMatrixMultiply(&both, &view, &fromCamera);
}

} // namespace

HologramSkin::HologramSkin(const N5tScene& scene)
    : lamp(scene.FindNode("Lamp")) {
    ChooseEffects(scene.firstRoot);
}

void HologramSkin::SetParameters(const N5tMaterial& material, const N5tNode& node) const {
    N5xEffect& effect = *material.effect;
    const MaterialMatrices place;
    effect.SetMatrix("g_mWorld", place.world);
    effect.SetMatrix("g_mViewProj", GetViewProjection(place));
    if (const N5tAnimation* const bones = FindBones(&node))
        effect.SetMatrixArray("amPalette", bones->palette.data(),
                              static_cast<unsigned>(bones->palette.size()));
    effect.SetTexture("texDiffuse", material.textures[0]);
    effect.SetTexture("texBump", material.textures[1]);

    N5mVector light{-1, -1, 1.5f}; // the way that it goes
    // The lamp's place, negated, points from it to the world's origin: from (0, 0, 5) the light
    // goes along (0, 0, -1) once normalized.
    if (lamp)
        light = ComputeNodeWorldTransform(lamp).t * -1;
    N5mVector::Normalize(light, light);
    effect.SetVector("g_vLightDir", place.ToObject(light, 0));
    effect.SetVector("g_vLightDiffuse", {1, 1, 1, 1});
    effect.SetVector("mulVectorCoef", {2 / 3.f, 0.5f, 0.5f, 0});
    effect.SetFloat("alpha", material.name.View().find("GLASS") == std::string_view::npos ? 1 : 0.8f);
    effect.SetVector("g_vCameraPosition", place.ToObject(place.eye, 1));
    constexpr double longest = 1000; // seconds, then it begins anew
    // The remainder is taken in double before the cast, 1234.5 becoming 234.5, so that a float
    // still has fine steps after a long run.
    effect.SetFloat("g_fTime", static_cast<float>(std::fmod(ClockSeconds(), longest)));
}

int HologramSkin::Draw(N5tNode& node, int code, int pass) const {
    N5tMaterial* const material = node.GetMaterial();
    if (!material)
        return 0;
    const auto number = static_cast<unsigned>(pass);
    const bool isHologram = IsHologram(*material);
    if (code == 2)
        return isHologram ? material->effect->Pass(number) : material->ApplyPass(number, &node);
    if (code == 0) {
        // The parameters go in before Begin, since the passes that follow draw with them.
        if (isHologram)
            SetParameters(*material, node);
        return static_cast<int>(material->Begin());
    }
    material->EndEffect();
    return 0;
}
