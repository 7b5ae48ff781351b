/*
 * Gives a window its look, tooltip and sounds. PushOrigin and PushSize make the unit square cover
 * the window's rectangle; in it OnDraw tidies the state, advances the tooltip and draws the
 * support frame, and ApplyMaterial hands colours and textures to the effects before a quad is
 * drawn. The tooltip has no timer of its own: the mouse handlers note when the mouse came or
 * moved, and OnDraw compares the times.
 */
#include "engine/gui/drawn_window.h"

#include "engine/gui/hint.h"
#include "platform/clock.h"

namespace {

constexpr DWORD TooltipDelay = 500, TooltipTime = 5000; // milliseconds

} // namespace

D3DCOLORVALUE N5wColorToFloats(DWORD colour) {
    // The lowest byte comes first: 0x800000FF gives red 1, green and blue 0 and an alpha of about
    // 0.5.
    const auto part = [&](int shift) { return static_cast<float>(colour >> shift & 0xFF) / 255; };
    return {part(0), part(8), part(16), part(24)};
}

D3DMATERIAL9 N5wMakeMaterial(DWORD colour) {
    D3DMATERIAL9 material = {};
    material.Diffuse = material.Emissive = N5wColorToFloats(colour);
    return material;
}

void N5wSetMaterial(N5xEffect* effect, const D3DMATERIAL9& material) {
    effect->SetColor("MaterialAmbient", material.Ambient);
    effect->SetColor("MaterialDiffuse", material.Diffuse);
    effect->SetColor("MaterialSpecular", material.Specular);
    effect->SetColor("MaterialEmissive", material.Emissive);
    effect->SetFloat("MaterialPower", material.Power);
}

N5wgWindow::N5wgWindow(int identifier, const char* name, const N5wRectangle& place)
    : N5wWindow(identifier, name, place)
    , material(N5wMakeMaterial(0xFFFFFFFF)) {
    SetSkin("N5wDefault");
}

N5wgWindow::~N5wgWindow() = default;

// ---- The skin

void N5wgWindow::SetSkinEffect(N5xEffect* effect) {
    // Held before the old one is let go, as both may be the same effect.
    if (effect)
        effect->AddRef();
    skin.reset(effect);
}

void N5wgWindow::SetSkin(const char* effectName) { skin.reset(LoadEffect(effectName)); }

IDirect3DTexture9* N5wgWindow::GetStateTexture() const {
    // For state 2 it tries texture 2, then 3, then 0.
    for (const DWORD like : {state, state | Focused})
        if (IDirect3DTexture9* texture = textures[like % textures.size()])
            return texture;
    return textures[0];
}

int N5wgWindow::ApplyMaterial() {
    static constexpr const char* names[] = {"Texture0", "Texture1", "Texture2", "Texture3",
                                            "Texture4", "Texture5", "Texture6", "Texture7"};
    if (support && support->effect) {
        N5wSetMaterial(support->effect.get(), support->material);
        support->effect->SetTexture("Texture0", textures[0]);
    }
    if (skin) {
        N5wSetMaterial(skin.get(), material);
        for (std::size_t i = 0; i < textures.size(); ++i)
            skin->SetTexture(names[i], textures[i]);
        skin->SetTexture("TextureState", GetStateTexture());
    }
    // DrawSupportFrame calls this method too, so the hook can run more than once in a frame.
    return materialHook ? materialHook(this) : 0;
}

void N5wgWindow::DrawQuad(const N5wStrip& quad) { quad.DrawTriangles(skin.get(), quadFormat, quadFlags); }

// ---- Transforms

void N5wgWindow::PushOrigin(int relative) {
    N5mMatrix matrix;
    DevPushWorldMatrix(matrix.TranslationXYZ(GetRectangle().left, GetRectangle().top, 0), relative);
}

void N5wgWindow::PopOrigin() { DevPopWorldMatrix(); }

void N5wgWindow::PushSize() {
    N5mMatrix matrix;
    // Relative to the origin pushed before: in a window 40 wide, x = 0.5 lies 20 from the left
    // edge.
    DevPushWorldMatrix(matrix.Scaling(GetRectangle().Width(), GetRectangle().Height(), 0), 1);
}

void N5wgWindow::PopSize() { DevPopWorldMatrix(); }

// ---- Drawing

void N5wgWindow::OnDraw() {
    // Cleared directly, so no sounds are played for these bits.
    if (state & Disabled)
        state &= ~DWORD(Focused | Pressed);
    UpdateTooltip();
    if (support)
        DrawSupportFrame();
}

void N5wgWindow::SetLines(std::span<const N5wLineVertex> points) {
    lineEffect.reset(LoadEffect("N5wLines"));
    lines.Fill(points);
}

void N5wgWindow::DrawLines() {
    const N5wRectangle& place = GetRectangle();
    // A side of 0 would be divided by below.
    if (!linesVisible || lines.IsEmpty() || place.Width() == 0 || place.Height() == 0)
        return;
    N5mMatrix matrix;
    // Undoes PushSize: a point at 10 in a window 40 wide becomes 0.25, which the scale of 40
    // brings back to 10.
    DevPushWorldMatrix(matrix.Scaling(1 / place.Width(), 1 / place.Height(), 0), 1);
    lines.DrawLines(lineEffect.get());
    DevPopWorldMatrix();
}

void N5wgWindow::SetSupportFrame(float marginX, float marginY, DWORD colour, IDirect3DTexture9* texture,
                                 const N5wRectangle& textureRectangle) {
    support = std::make_unique<SupportFrame>();
    support->marginX = marginX;
    support->marginY = marginY;
    support->quad.Fill(N5wMakeQuad(N5wUnitSquare, textureRectangle));
    support->effect.reset(LoadEffect("N5wSupport"));
    support->material = N5wMakeMaterial(colour);
    support->texture = texture;
}

void N5wgWindow::DrawSupportFrame() {
    const N5wRectangle& place = GetRectangle();
    if (place.Width() == 0 || place.Height() == 0)
        return;
    DevSetTexture(support->texture, 0);
    DevSetMaterial(support->material);
    // In parts of the window, in whose unit square this is drawn.
    const float x = support->marginX / place.Width(), y = support->marginY / place.Height();
    N5mMatrix matrix;
    // With a margin of 5 and a width of 50, x is 0.1 and the quad goes from -0.1 to 1.1, that is
    // from -5 to 55.
    DevPushWorldMatrix(matrix.Set(1 + 2 * x, 0, 0, 0, 1 + 2 * y, 0, 0, 0, 0, -x, -y, 0), 1);
    ApplyMaterial();
    support->quad.DrawTriangles(support->effect.get());
    DevPopWorldMatrix();
}

// ---- The tooltip

void N5wgWindow::SetTooltip(N5wgHint* window) {
    tooltip = window;
    window->Hide();
    AddChild(window);
}

void N5wgWindow::UpdateTooltip() {
    if (!tooltip)
        return;
    const DWORD now = TickCount();
    // Waiting becomes Shown after more than 500 ms, and Shown becomes Over after more than 5000.
    // From Over it takes the mouse leaving or entering to get back to Waiting, so the tooltip
    // shows once a visit. The unsigned differences stay right when the tick count wraps.
    if (hovering && tooltipState == TooltipState::Waiting && now - hoverStart > TooltipDelay) {
        tooltip->LayOut();
        tooltip->Show();
        tooltipStart = now;
        tooltipState = TooltipState::Shown;
    }
    if (tooltipState == TooltipState::Shown && now - tooltipStart > TooltipTime) {
        tooltip->Hide();
        tooltipState = TooltipState::Over;
    }
}

void N5wgWindow::OnMouseEnter(float, float) {
    hovering = true;
    // OnMouseMove sets this anew, so the delay counts from the last move and not from the entry.
    hoverStart = TickCount();
    tooltipState = TooltipState::Waiting;
}

// A captor gets the mouse's moves too, wherever it is: they don't tell that it is here.
void N5wgWindow::OnMouseMove(float, float) { hoverStart = TickCount(); }

void N5wgWindow::OnMouseLeave(float, float) {
    hovering = false;
    tooltipState = TooltipState::Waiting;
    if (tooltip)
        tooltip->Hide();
}

// ---- Sounds

void N5wgWindow::SetSound(unsigned stateBit, Phase phase, N5wSound* sound) {
    sounds[stateBit][phase] = sound;
}

void N5wgWindow::PlayStateSounds(DWORD oldState, DWORD newState) {
    for (std::size_t bit = 0; bit < sounds.size(); ++bit) {
        // From state 1 to 3 just bit 1 differs, and sounds[1][BitSet] is played.
        if (((oldState ^ newState) >> bit & 1) == 0)
            continue;
        if (N5wSound* sound = sounds[bit][newState >> bit & 1 ? BitSet : BitCleared]) {
            // It starts from the beginning even if it is still playing.
            sound->Stop();
            sound->Rewind();
            sound->Play();
        }
    }
}

// ---- Children

N5wWindow* N5wgWindow::FindChildAt(float x, float y, N5wWindow* window) {
    // Backwards, so that where children overlap or share an edge the later one is found. Children
    // of children are not searched.
    for (N5wWindow* child = (window ? window : this)->GetLastChild(); child; child = child->GetPrevious()) {
        const N5wRectangle& place = child->GetRectangle();
        if (child->IsVisible() && x >= place.left && x <= place.right && y >= place.top && y <= place.bottom)
            return child;
    }
    return nullptr;
}
