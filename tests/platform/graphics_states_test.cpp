/*
 * Draws plain quads under Direct3D 9 render states and compares single pixels with colours worked
 * out beforehand. Each test has its own Canvas, so its states don't reach the next test. Within a
 * test they stay set, and later draws build on the stencil, depth and planes left by earlier ones,
 * so the order of calls matters.
 */
#include "tests/platform/canvas.h"

// Stencil, depth, clip planes, blending and masks.

// Counts where the left half was drawn, then fills only what was not.
TEST(GraphicsStates, StencilKeepsWhatWasCounted) {
    Canvas canvas;
    canvas->SetRenderState(D3DRS_STENCILENABLE, 1);
    // The left half rises from 0 to 1 in the stencil; with colour writes off it stays black.
    canvas->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_INCRSAT);
    canvas->SetRenderState(D3DRS_COLORWRITEENABLE, 0);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 8, 16, red));
    canvas->SetRenderState(D3DRS_COLORWRITEENABLE, 15);
    canvas->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_KEEP);
    // The reference value is still its default of 0: column 7 holds 1 and fails, column 8 holds 0
    // and passes.
    canvas->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_EQUAL);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, green));
    EXPECT_EQ(canvas.At(7, 8), 0u);
    EXPECT_EQ(canvas.At(8, 8), 0x00FF00u);

    canvas->Clear(0, nullptr, D3DCLEAR_STENCIL, white, 0, 0); // alone, and in spite of the masks
    // EQUAL is still in force, so red reaches column 7 only if the clear took its count back to 0.
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, red));
    EXPECT_EQ(canvas.At(7, 8), 0xFF0000u);
}

// Planes stand in the world for fixed vertices and in clip space for programs.
TEST(GraphicsStates, ClipPlanesCutWorldOrClipSpace) {
    Canvas canvas;
    const ShaderResult code =
        AssembleShader("vs_1_1\ndcl_position v0\ndcl_color v1\nmov oPos, v0\nmov oD0, v1\n");
    IDirect3DVertexShader9* made = nullptr;
    ASSERT_EQ(canvas->CreateVertexShader(code.code, &made), D3D_OK);
    const auto shader = Held<IDirect3DVertexShader9>::Adopt(made);
    // World units run from 0 to 100, as in the windows of the game.
    D3DMATRIX projection;
    D3DXMatrixIdentity(&projection);
    // x becomes 0.02 * x - 1, so 0, 50 and 100 land on -1, 0 and 1.
    projection._11 = 0.02f;
    projection._41 = -1;
    canvas->SetTransform(D3DTS_PROJECTION, &projection);
    const std::vector<SpaceVertex> windowQuad = {
        {0, 1, 0, red, 0, 0}, {100, 1, 0, red, 0, 0}, {0, -1, 0, red, 0, 0}, {100, -1, 0, red, 0, 0}};

    // A point stays where the plane times (x, y, z, 1) isn't negative. fromFifty keeps x >= 50 and
    // fromMiddle x >= 0; unused gives -1 everywhere and would cut away the whole quad if it were
    // applied.
    const float fromFifty[4] = {1, 0, 0, -50}, fromMiddle[4] = {1, 0, 0, 0}, unused[4] = {0, 0, 0, -1};
    canvas->SetClipPlane(0, unused);
    canvas->SetClipPlane(1, fromFifty);
    // A bit mask: 2 turns on plane 1 and leaves plane 0 off.
    canvas->SetRenderState(D3DRS_CLIPPLANEENABLE, 2);
    canvas.Draw(SpaceVertex::format, windowQuad);
    EXPECT_EQ(canvas.At(7, 8), 0u);
    EXPECT_EQ(canvas.At(9, 8), 0xFF0000u);

    canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0);
    canvas->SetVertexShader(shader.Get());
    // The program copies positions to oPos, so the projection plays no part and the middle is now
    // 0 instead of 50.
    canvas->SetClipPlane(1, fromMiddle);
    canvas.Draw(SpaceVertex::format, SpaceQuad(green));
    EXPECT_EQ(canvas.At(6, 8), 0u);
    EXPECT_EQ(canvas.At(9, 8), 0x00FF00u);

    canvas->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
    canvas.Draw(SpaceVertex::format, SpaceQuad(green));
    EXPECT_EQ(canvas.At(6, 8), 0x00FF00u);
}

// What was drawn to the back buffer hides what is drawn to another target with the same depth surface.
TEST(GraphicsStates, TargetsShareTheDepthSurface) {
    Canvas canvas;
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 4, 16, red, 0.2f));
    const auto small = Canvas::SurfaceOf(canvas.TargetTexture(8));
    canvas->SetRenderTarget(0, small.Get());
    // Colour only: clearing depth as well would wipe out the 0.2 of the red quad, which must stop
    // green at 0.6 in columns 0 to 3.
    canvas->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF0000FF, 1, 0);
    canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 16, 16, green, 0.6f));
    const auto pixels = canvas.Read(small.Get());
    EXPECT_EQ(pixels[3], 0xFF0000FFu);
    EXPECT_EQ(pixels[4], green);
}

// In "alpha", 0x80 weighs about 0.502: red 0xFF becomes 0x80, blue 0xFF becomes 0x7F, and alpha is
// 128 * 0.502 + 255 * 0.498, about 191 or 0xBF. In the last case the bias is given as float bits,
// and 10 read so is about 1.4e-44, too little to move the quad.
TEST(GraphicsStates, BlendingAndTests) {
    struct State {
        DWORD state, value;
    };
    const struct {
        const char* name;
        std::vector<State> states;
        D3DCOLOR under, over, expected;
    } cases[] = {
        {"alpha",
         {{D3DRS_SRCBLEND, D3DBLEND_SRCALPHA}, {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA}},
         0xFF0000FF,
         0x80FF0000,
         0xBF80007F},
        {"least", {{D3DRS_BLENDOP, D3DBLENDOP_MIN}}, 0xFF402010, 0xFF103050, 0xFF102010},
        {"what is there less the new",
         {{D3DRS_BLENDOP, D3DBLENDOP_REVSUBTRACT}, {D3DRS_DESTBLEND, D3DBLEND_ONE}},
         0xFF404040,
         0x00102030,
         0xFF302010},
        {"alpha alone",
         {{D3DRS_COLORWRITEENABLE, D3DCOLORWRITEENABLE_ALPHA}},
         0x11223344,
         0x55667788,
         0x55223344},
        {"equal alpha passes",
         {{D3DRS_ALPHATESTENABLE, 1}, {D3DRS_ALPHAREF, 0x77}, {D3DRS_ALPHAFUNC, D3DCMP_EQUAL}},
         0,
         0x77010203,
         0x77010203},
        {"other alpha fails",
         {{D3DRS_ALPHATESTENABLE, 1}, {D3DRS_ALPHAREF, 0x78}, {D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL}},
         0x01020304,
         0x77FFFFFF,
         0x01020304},
        {"depth bits that are no number", {{D3DRS_DEPTHBIAS, 10}}, 0, 0xFF010203, 0xFF010203},
    };
    Canvas canvas;
    const auto target = Canvas::SurfaceOf(canvas.TargetTexture(4));
    canvas->SetRenderTarget(0, target.Get());
    canvas->SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    // Makes the vertex alpha the source alpha, on which the blend and alpha test cases depend.
    canvas->SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_DIFFUSE);
    for (const auto& blend : cases) {
        std::vector<State> before;
        // A case may name a state only once: values are put back in forward order, so a second
        // entry would restore what the first had set.
        for (const State& state : blend.states) {
            before.push_back({state.state, 0});
            canvas->GetRenderState(state.state, &before.back().value);
            canvas->SetRenderState(state.state, state.value);
        }
        // Must fill all channels even under a case's write mask: "alpha alone" expects 0x223344
        // from here, not the 0x302010 left by the case before.
        canvas->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, blend.under, 1, 0);
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 4, 4, blend.over));
        EXPECT_EQ(canvas.Read(target.Get())[5], blend.expected) << blend.name;
        for (const State& state : before)
            canvas->SetRenderState(state.state, state.value);
    }
}
