/*
 * Draws stations with their neon letters apart from the house: Render hides the node "neon", draws
 * the house without lighting, and has RenderGlowSource add the letters one by one. Each kind of
 * bar decides in DrawLetter how a letter is shown. Turning letters take their angle from the game
 * time, so no angle is kept between frames.
 */
#include "stations/bars.h"

#include "effects/drawing.h"
#include "engine/render/node.h"
#include "engine/render/node_pose.h"
#include "engine/render/state_scope.h"
#include "objects/game_scene.h"

namespace {

void DrawMoved(N5tNode& letter, const N5mMatrix& motion) {
    NodePose pose;
    pose.node = &letter;
    pose.Apply(motion);
    letter.Draw();
    // Has to follow the draw, or the motion would stay on the node.
    pose.Restore();
}

} // namespace

NeonBar::~NeonBar() {
    LeaveList();
    Unload();
}

void NeonBar::Render(DWORD flags, DrawExtra extra) {
    N5tNode* const model = IsInstantiating() ? nullptr : GetModelNode();
    N5tNode* const neon = model && IsVisible() ? model->FindByName("neon") : nullptr;
    if (!neon)
        return DrawHouse(flags, extra);
    DevSetRenderState(StateLighting, 0);
    // Keeps the letters out of the house's drawing, else they would also appear there, unmoved. It
    // must be enabled again before any return.
    neon->enabled = 0;
    DrawHouse(flags, extra);
    neon->enabled = 1;
    if (!(flags & DrawWithCallback)) {
        RenderGlowSource();
        constexpr float halo = 0.5f;
        if (!game.details.IsEnabled(Details::Bloom)) // else the whole picture has one
            Glow::RenderGlowable(*this, halo);
    }
    DevSetRenderState(StateLighting, 1);
}

void NeonBar::DrawHouse(DWORD flags, DrawExtra extra) { Exterior::Render(flags, extra); }

// Needs a model with a node "neon" and doesn't check for it: Render calls this after it has found
// both.
void NeonBar::RenderGlowSource() {
    N5tNode* const neon = GetModelNode()->FindByName("neon");
    const WorldPlace placed(ComputeNodeWorldTransform(neon));
    StateScope states;
    states.Render(D3DRS_ZWRITEENABLE, 0);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_ONE);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    for (N5tNode* letter = neon->firstChild; letter; letter = letter->next)
        if (letter->GetLocalMatrix())
            DrawLetter(*letter);
}

void BarBH::DrawLetter(N5tNode& letter) const {
    constexpr double turn = 0.6; // radians per second
    if (letter.name.View().find('b') == std::string_view::npos)
        return;
    // Must come before the general case, as "best" has a "b" too and would be drawn twice. A full
    // turn takes about 10.5 seconds.
    if (letter.name.CompareCString("best") == 0)
        return DrawMoved(letter, RotationZMatrix(turn * game.clock.gameTime));
    letter.Draw();
    DrawMoved(letter, TranslationMatrix({0, 0, 3}));
}

void BarBottle::DrawHouse(DWORD flags, DrawExtra extra) {
    N5tNode* const model = GetModelNode();
    if (!model || IsInstantiating() || !IsVisible())
        return;
    model->Draw(flags, extra);
}

void BarBottle::DrawLetter(N5tNode& letter) const {
    constexpr double turn = 1.0 / 3; // radians per second
    const bool turns = letter.name.CompareCString("welcome") == 0;
    DrawMoved(letter, N5mMatrix().RotationY(turns ? turn * game.clock.gameTime : 0));
}
