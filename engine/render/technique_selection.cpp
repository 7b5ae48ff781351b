/*
 * Decides whether a technique can run on the device at hand. MatchesHardware settles the card
 * lists first, then builds the shaders of each pass and checks its states against the caps,
 * stopping at the first pass that fails. The defaults are collected after that, when every pass
 * has been accepted. Shaders that were made stay in their ShaderUse, so a repeated call doesn't
 * make them again.
 */
#include "engine/render/described_technique.h"

#include "engine/render/device.h"
#include "engine/render/load_log.h"
#include "engine/render/state_support.h"
#include "platform/files.h"

#include <algorithm>

// Whether this device can draw a technique. On the way its shaders are made, and the states are listed that
// its end puts back.

using Technique = N5xcEffect::Technique;

Technique::Technique(N5String name)
    : name(std::move(name)) {}

Technique::~Technique() = default;

bool Technique::Cards::Match(const D3DADAPTER_IDENTIFIER9& card) const {
    // A name decides alone: the ids beside it are then ignored, and so is `card`.
    if (name)
        return DevAdapterNameContains(name->CharPtr());
    // An id that isn't given is replaced by the card's own and so matches. An entry without a name
    // and ids therefore matches every card.
    return vendorId.value_or(card.VendorId) == card.VendorId &&
           deviceId.value_or(card.DeviceId) == card.DeviceId &&
           subSysId.value_or(card.SubSysId) == card.SubSysId &&
           revision.value_or(card.Revision) == card.Revision;
}

namespace {

void RecordDefaults(Technique::States& defaults, const Technique::States& states, auto usual) {
    // Each state gets one entry, however many passes set it. The value is the usual one, not the
    // one the pass sets, and a state without a usual value is left out.
    for (const Technique::RenderState& state : states)
        if (std::ranges::find(defaults, state.state, &Technique::RenderState::state) == defaults.end())
            if (const std::optional<DWORD> value = usual(state.state))
                defaults.push_back({state.state, *value});
}

} // namespace

bool Technique::MatchesHardware(IDirect3DDevice9& device, const D3DCAPS9& caps,
                                const D3DADAPTER_IDENTIFIER9& card) {
    const auto matches = [&](const Cards& cards) { return cards.Match(card); };
    // Acceptance wins: an accepted card skips both the refusal list and the check of the caps, but
    // its shaders must still build.
    const bool accepted = std::ranges::any_of(acceptCards, matches);
    if (!accepted && std::ranges::any_of(refuseCards, matches))
        return false;
    for (const auto& pass : passes)
        if (!pass->BuildShaders(device) || (!accepted && !pass->Validate(caps)))
            return false;

    // Starts afresh, so a second call doesn't keep states from the first. A refusal returns
    // earlier and leaves the former defaults in place.
    defaults = {};
    for (const auto& pass : passes) {
        RecordDefaults(defaults.render, pass->states.render, UsualRenderState);
        for (DWORD i = 0; i < 8; ++i) {
            // The usual value of a stage state depends on the stage, so the lambda carries its
            // number along. That of a sampler state doesn't.
            RecordDefaults(defaults.stages[i], pass->states.stages[i],
                           [i](DWORD state) { return UsualStageState(i, state); });
            RecordDefaults(defaults.samplers[i], pass->states.samplers[i], UsualSamplerState);
        }
    }
    return true;
}

// ---- States

bool Technique::Pass::Validate(const D3DCAPS9& caps) const {
    // A parameter's value isn't known yet.
    const auto supported = [&](const States& list, auto supports) {
        return std::ranges::all_of(list, [&](const RenderState& state) {
            return state.parameter != NoParameter || supports(caps, state.state, state.value);
        });
    };
    if (!supported(states.render, SupportsRenderState))
        return false;
    for (DWORD i = 0; i < 8; ++i) {
        // With a limit of 4, stages 0 to 3 may have states, and stages 4 to 7 pass only when both
        // of their lists are empty.
        if (i >= caps.MaxTextureBlendStages && !(states.stages[i].empty() && states.samplers[i].empty()))
            return false;
        if (!supported(states.stages[i], SupportsStageState) ||
            !supported(states.samplers[i], SupportsSamplerState))
            return false;
    }
    return true;
}

// ---- Shaders

namespace {

// The two overloads differ in the type of `made`, which lets Build be one template for both kinds
// of shader.
HRESULT Create(IDirect3DDevice9& device, std::shared_ptr<const ShaderCode> code,
               IDirect3DVertexShader9** made) {
    return device.CreateVertexShader(std::move(code), made);
}
HRESULT Create(IDirect3DDevice9& device, std::shared_ptr<const ShaderCode> code,
               IDirect3DPixelShader9** made) {
    return device.CreatePixelShader(std::move(code), made);
}

// A text that begins with "//vs" or "//ps" is high-level source, and its first word names the profile, as in
// "//vs_2_0".
std::string_view Profile(std::string_view text) {
    if (!text.starts_with("//vs") && !text.starts_with("//ps"))
        return {};
    // Seven characters after the slashes are looked at, then cut at the first white space:
    // "//vs_2_0" and a line end give "vs_2_0". The result is a view into `text`, which has to
    // outlive it.
    text = text.substr(2, 7);
    return text.substr(0, text.find_first_of(" \t\r\n"));
}

template <class Shader>
bool Build(IDirect3DDevice9& device, Technique::Pass::ShaderUse<Shader>& use, const N5String& pass) {
    // No source, or a shader made earlier, counts as success.
    if (!use.source || use.shader)
        return true;
    // An empty source differs from a missing one: it sets `none` and nothing is compiled.
    if (use.source->IsEmpty()) {
        use.none = true;
        return true;
    }
    // The source may be a file's name or the shader itself: what can't be read as a file is taken
    // as the text.
    const std::string text = ReadWholeText(*use.source).value_or(std::string(*use.source));
    const std::string_view profile = Profile(text);
    // Text without a profile is taken for assembly.
    const ShaderResult result = profile.empty() ? AssembleShader(text) : CompileShader(text, "main", profile);
    Shader* made = nullptr;
    // The result is tested first, so the device is asked only when there is code.
    if (!result || Create(device, result.code, &made) < 0) {
        LogText("[LOAD EFFECT] Error: Shader of pass " + std::string(pass) + ": " + result.errors + "\n");
        return false;
    }
    use.shader = graphics::Held<Shader>::Adopt(made);
    if (!profile.empty())
        use.code = result.code;
    return true;
}

} // namespace

bool Technique::Pass::BuildShaders(IDirect3DDevice9& device) {
    return Build(device, vertexShader, name) && Build(device, pixelShader, name);
}
