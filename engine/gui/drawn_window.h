#pragma once

#include "engine/gui/sound.h"
#include "engine/gui/strip.h"

class N5wgHint;

// A window that is drawn: by an effect, its skin, that gets the window's colours and textures.
//
// OnDraw draws into the unit square. A derived class calls the one of its base first, then ApplyMaterial, and
// draws its own.
class N5wgWindow : public N5wWindow {
public:
    N5wgWindow(int identifier, const char* name, const N5wRectangle& place);
    ~N5wgWindow() override;

    // ---- The look. All of it may be changed at any time. Textures belong to who made them.

    // Bits of the state, which is also the number of the texture that the skin gets as "TextureState". A
    // state without a texture gets that of the same state with the focus, or else the first one.
    enum State : DWORD { Focused = 1, Pressed = 2, Disabled = 4 }; // a switch that is on counts as pressed
    DWORD state = 0;
    void SetStateBit(State bit, bool on) { state = on ? state | bit : state & ~DWORD(bit); }
    std::array<IDirect3DTexture9*, 8> textures = {}; // the skin's "Texture0" to "Texture7"
    D3DMATERIAL9 material;                           // white at first
    DWORD quadFormat = N5wQuadVertex::Format;
    DWORD quadFlags = 0; // of DevDrawVertexBuffer

    // Called last before the window is drawn, for states of the owner's own. What it answers is lost.
    int (*materialHook)(N5wgWindow*) = nullptr;
    int hookValue = 0; // for the hook to read

    N5xEffect* GetSkinEffect() const { return skin.get(); }
    void SetSkinEffect(N5xEffect* effect); // holds it too
    void SetSkin(const char* effectName);

    virtual int ApplyMaterial(); // gives what the hook answered

    // ---- What lies below and above the window

    // A strip of lines from point to point, relative to the left upper corner.
    void SetLines(std::span<const N5wLineVertex> points);
    void DrawLines();
    bool linesVisible = true;

    // A frame below the window that reaches beyond it by the margins. Colours are those of DevMakeColor.
    void SetSupportFrame(float marginX, float marginY, DWORD colour, IDirect3DTexture9* texture,
                         const N5wRectangle& textureRectangle);

    // ---- The tooltip: shown once when the mouse has rested on the window. It becomes a child.

    void SetTooltip(N5wgHint* window);

    // ---- Sounds, for the bits of the state. They belong to who made them and must outlive the window.

    enum Phase { BitSet = 0, BitCleared = 1 };
    void SetSound(unsigned stateBit, Phase phase, N5wSound* sound); // bit 0 to 7
    void PlayStateSounds(DWORD oldState, DWORD newState);

    // The last visible child of a window (null: of this one) at a point that is relative to it, or null.
    N5wWindow* FindChildAt(float x, float y, N5wWindow* window = nullptr);

    void PushOrigin(int relative) override;
    void PopOrigin() override;
    void PushSize() override;
    void PopSize() override;
    void OnDraw() override;
    void OnMouseEnter(float x, float y) override;
    void OnMouseLeave(float x, float y) override;
    void OnMouseMove(float x, float y) override;

protected:
    void DrawQuad(const N5wStrip& quad); // with the skin

    DWORD hoverStart = 0, tooltipStart = 0; // milliseconds

private:
    IDirect3DTexture9* GetStateTexture() const;
    void UpdateTooltip();
    void DrawSupportFrame();

    EffectHolder skin;

    struct SupportFrame {
        float marginX, marginY;
        N5wStrip quad;
        EffectHolder effect;
        D3DMATERIAL9 material;
        IDirect3DTexture9* texture;
    };
    std::unique_ptr<SupportFrame> support;

    EffectHolder lineEffect;
    N5wStrip lines;

    WeakReference<N5wgHint> tooltip;
    bool hovering = false;
    enum class TooltipState { Waiting, Shown, Over } tooltipState = TooltipState::Waiting;

    std::array<std::array<N5wSound*, 2>, 8> sounds = {};
};

// The parameters of an effect that draws windows.
void N5wSetMaterial(N5xEffect* effect, const D3DMATERIAL9& material);
D3DCOLORVALUE N5wColorToFloats(DWORD colour); // of DevMakeColor
// Black in any light but for this colour.
D3DMATERIAL9 N5wMakeMaterial(DWORD colour);
