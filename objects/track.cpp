/*
 * Reads a race course from its record and draws it: gates at the flags, and rings that lead from
 * one flag to the next. InitFromDescription fills the flags and their colours side by side, so one
 * index serves both. CreateShadow gets the gate models from the model store, and ReleaseShadow
 * gives them back. Flags are kept in the track's own frame; ToCourse and GetFlagPosition convert
 * between it and the location.
 */
#include "objects/track.h"

#include "effects/drawing.h"
#include "engine/render/material.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "engine/render/state_scope.h"
#include "objects/physics/body_frame.h"
#include "world/track.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>

namespace {

// In the order of Colour, since names and colours are turned into each other by index.
constexpr const char* ColourNames[] = {"other", "red", "green", "yellow"};

}

Track::Colour Track::FindColour(std::string_view name) {
    const auto found = std::ranges::find(ColourNames, name);
    return found != std::end(ColourNames) ? static_cast<Colour>(found - ColourNames) : Other;
}

const char* Track::GetColourName(Colour colour) { return ColourNames[colour]; }

void Track::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    const auto* track = dynamic_cast<const dmTrack*>(record);
    if (!track)
        return;
    gateFiles = {track->StartModel, track->CheckPointModel, track->FinishModel};
    course.flags.clear();
    colours.clear();
    constexpr int mostRings = 200; // each is drawn, and searched for ships
    for (const dmTrack::Flag& flag : track->Flags) {
        course.flags.push_back({Widen(flag.Position), flag.Radius, std::clamp(flag.WayPoints, 0, mostRings),
                                flag.DeadZone, flag.FadeZone});
        colours.push_back(FindColour(flag.Color.View()));
    }
}

TVector<double> Track::ToCourse(const TVector<double>& place) const {
    // The difference is taken in doubles: a float near 6,000,000 has steps of 0.5, one for a short
    // way from the track far finer ones.
    return Widen(ToBody(GetOrientation(), (place - GetPosition()).ToFloat()));
}

TVector<double> Track::GetFlagPosition(std::size_t index) const {
    return GetPosition() + Widen(ToWorld(GetOrientation(), course.flags[index].position.ToFloat()));
}

// ---- Drawing

void Track::CreateShadow() {
    ArtificialObject::CreateShadow();
    ResourceCache* const store = GetModelStore();
    for (std::size_t i = 0; store && i < gates.size(); ++i)
        if (!gateFiles[i].IsEmpty())
            store->ReleaseModel(std::exchange(gates[i], store->AcquireModel(gateFiles[i].CharPtr())));
}

void Track::ReleaseShadow() {
    ArtificialObject::ReleaseShadow();
    for (N5tNode*& gate : gates)
        if (ResourceCache* store = GetModelStore())
            store->ReleaseModel(std::exchange(gate, nullptr));
}

void Track::Render(DWORD flags, DrawExtra extra) {
    if (!GetModelNode() || IsInstantiating() || !IsVisible())
        return;
    DrawGates(flags, extra);
    if (!(flags & DrawWithCallback))
        DrawRings();
}

namespace {

// Where something stands that is flown through along its Z axis.
N5mMatrix Across(const N5mVector& way, const TVector<double>& place) {
    N5mMatrix frame;
    // The way must not be zero, which DrawGates sees to. For (0, 0, 5) Z is (0, 0, 1), up becomes
    // Y, and the frame isn't turned at all.
    frame.z = WithLength(way, 1);
    // An up that is nearly along Z would make a cross product close to zero, with no usable
    // direction.
    const N5mVector up = std::abs(frame.z.z) > 0.99f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1};
    frame.x = WithLength(Cross(up, frame.z), 1);
    frame.y = Cross(frame.z, frame.x);
    frame.t = place.ToFloat();
    return frame;
}

// Its lamps are nodes with the names of colours: only one of them shines.
void DrawInColour(N5tNode& gate, std::span<const char* const> lamps, const char* colour, DWORD flags,
                  DrawExtra extra) {
    // With a colour that matches none of the names, such as "other", all of these lamps are dark.
    for (const char* name : lamps)
        if (N5tNode* lamp = gate.FindByName(name))
            lamp->enabled = std::string_view(name) == colour;
    gate.Draw(flags, extra);
    for (const char* name : lamps) // other tracks share the model
        if (N5tNode* lamp = gate.FindByName(name))
            lamp->enabled = 1;
}

} // namespace

void Track::DrawGates(DWORD flags, DrawExtra extra) const {
    constexpr const char* lamps[] = {"red", "green", "yellow", "ray"};
    constexpr std::size_t lampCounts[GateCount] = {4, 2, 0}; // whatever else they have shines always
    const std::size_t count = course.flags.size();
    for (std::size_t i = 0; i < count; ++i) {
        const Gate kind = i == 0 ? Start : i + 1 == count ? Finish : CheckPoint;
        // A gate faces from the flag before it to the one after, round the ends: of four flags,
        // the first gate faces from flag 3 to flag 1. If those two are in one place there is no
        // direction, and the gate is left out.
        const N5mVector way =
            (course.flags[(i + 1) % count].position - course.flags[(i + count - 1) % count].position)
                .ToFloat();
        if (!gates[kind] || way.LengthSquared() == 0)
            continue;
        // Only red and green lamps are switched at a checkpoint, so a yellow one shows red.
        const Colour colour = kind == CheckPoint && colours[i] == Yellow ? Red : colours[i];
        const WorldPlace placed(Across(way, course.flags[i].position));
        DrawInColour(*gates[kind], std::span(lamps).first(lampCounts[kind]), ColourNames[colour], flags,
                     extra);
    }
}

// Faint rings lead from each flag to the next one. They flicker, and their colours run from one to the other.
void Track::DrawRings() const {
    N5tNode* const ring = GetModelNode()->FindByName("Donut01_OBJT");
    const N5tMaterial* const material = ring ? ring->GetMaterial() : nullptr;
    if (!material)
        return;
    constexpr float modelled = 300; // metres
    // Indexed by Colour, so yellow shines in the same green as green.
    constexpr N5mVector light[] = {{0.27f, 0.27f, 1}, {1, 0, 0}, {0, 0.53f, 0}, {0, 0.53f, 0}};
    constexpr float opacity[] = {0.55f, 0.69f, 0.69f, 0.69f};
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    DevSetRenderState(StateLighting, 0);
    // The texture factor feeds both colour and opacity, the latter multiplied by the texture's
    // alpha, so that one render state sets them for each ring.
    device.SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    device.SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_MODULATE);
    device.SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TEXTURE);
    device.SetTextureStageState(0, D3DTSS_ALPHAARG2, D3DTA_TFACTOR);
    DevSetTexture(material->textures[0], 0);
    ring->BindStreams();
    // No rings lead on from the last flag. With size() - 1 the limit would wrap round for a course
    // without flags.
    for (std::size_t flag = 0; flag + 1 < course.flags.size(); ++flag) {
        const int count = course.flags[flag].wayPoints;
        for (int i = 1; i <= count; ++i) {
            // Three rings stand at 0.25, 0.5 and 0.75 of the way: none is at a flag itself.
            const float part = static_cast<float>(i) / static_cast<float>(count + 1);
            const N5mVector colour = light[colours[flag]] * (1 - part) + light[colours[flag + 1]] * part;
            const float alpha = std::lerp(opacity[colours[flag]], opacity[colours[flag + 1]], part) *
                                (0.7f + 0.3f * RandomFraction());
            const auto byte = [](float value) { return static_cast<DWORD>(255 * value); };
            device.SetRenderState(D3DRS_TEXTUREFACTOR, byte(alpha) << 24 | byte(colour.x) << 16 |
                                                           byte(colour.y) << 8 | byte(colour.z));
            const auto at = static_cast<double>(part);
            // Scaled before it is placed, or the place would be scaled, too. A course radius of
            // 150 halves the ring.
            const WorldPlace placed(ScalingMatrix(course.GetRadius(flag, part) / modelled) *
                                    Across(-course.GetDirection(flag, at), course.GetPoint(flag, at)));
            ring->Draw(DrawWithCallback);
        }
    }
    // Lighting and the stages were set outside of states, so they are put back by hand.
    DevSetRenderState(StateLighting, 1);
    DevApplyStagePreset(0);
}
