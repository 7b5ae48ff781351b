/*
 * Draws quads with the named window effects and compares single pixels. SetUp sets the states that
 * the effects start from, DrawWith runs an effect and then checks that depth, culling and blending
 * are as the next one needs them. Textures and colours are chosen so that the result tells which
 * of them an effect has used.
 */
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

namespace {

// The windows' effects, drawn as the menus draw them: no depth, both sides, blended.
class Skins : public Drawing {
protected:
    struct Vertex {
        float x, y, z, u, v;
        static constexpr DWORD format = VertexPosition | VertexTexture1;
    };
    struct LineVertex {
        float x, y, z;
        D3DCOLOR colour;
        static constexpr DWORD format = VertexPosition | VertexDiffuse;
    };

    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        DevApplyStagePreset(0);
        DevSetRenderState(StateLighting, 0);
        DevSetDepthTest(0);
        DevSetRenderState(StateCull, D3DCULL_NONE);
    }

    static void DrawWith(N5xEffect& effect, auto draw) {
        const unsigned passes = effect.Begin();
        ASSERT_EQ(passes, 1u);
        effect.Pass(0);
        draw();
        effect.End();
        // The next window needs the others as they were.
        DWORD depth = 1, cull = 0, blend = 0;
        // The variables start at values other than the expected ones, so a query that writes
        // nothing fails the checks.
        DevGetDevice()->GetRenderState(D3DRS_ZENABLE, &depth);
        DevGetDevice()->GetRenderState(D3DRS_CULLMODE, &cull);
        DevGetDevice()->GetRenderState(D3DRS_ALPHABLENDENABLE, &blend);
        EXPECT_EQ(depth, 0u);
        EXPECT_EQ(cull, D3DCULL_NONE);
        EXPECT_EQ(blend, 1u);
    }

    static void DrawQuad() {
        // The corners go zigzag, left top, left bottom, right top, right bottom, as a strip of two
        // triangles needs them.
        Draw<Vertex>(Vertex::format,
                     {{-1, 1, 0, 0, 0}, {-1, -1, 0, 0, 1}, {1, 1, 0, 1, 0}, {1, -1, 0, 1, 1}});
    }
};

} // namespace

TEST_F(Skins, DrawWindowsByTheirTexturesAndColours) {
    // Each texture has another colour in its left half and in its right one. The windows are half as bright
    // and half covered by their alpha, on black.
    const TestTexture window(8, 1, {0xFFFF0000, 0xFF00FF00}), state(8, 1, {0xFF0000FF, 0xFFFFFFFF}),
        frame(8, 1, {0xFFFFFF00, 0xFF00FFFF});
    // Half brightness times half coverage leaves 255 / 4, about 0x40. Red and green come from
    // window, blue and white from state, yellow and cyan from frame; 0x404040 in both halves means
    // that no texture shows. The progress bar shows state moved by half, so white comes first and
    // blue wraps round to the right.
    const struct {
        const char* name;
        D3DCOLOR left, right;
    } skins[] = {
        {"N5wDefault", 0x400000, 0x004000}, {"N5wHintBG", 0x400000, 0x004000},
        {"N5wTexture", 0x000040, 0x404040}, {"N5wProgressBar", 0x404040, 0x000040},
        {"N5wSupport", 0x404000, 0x004040}, {"N5wLining", 0x404040, 0x404040},
        {"N5wEditBox", 0x404040, 0x404040},
    };
    N5mMatrix moved; // by half a texture, for the progress bar
    DevSetTransform(TransformTexture0, moved.Set(1, 0, 0, 0, 1, 0, 0.5f, 0, 0, 0, 0, 0));
    for (const auto& skin : skins) {
        SCOPED_TRACE(skin.name);
        DevClear(ClearTarget, 0);
        const EffectHolder effect(LoadEffect(skin.name));
        ASSERT_TRUE(effect);
        effect->SetTexture("Texture0", window);
        effect->SetTexture("TextureState", state);
        effect->SetColor("MaterialDiffuse", {1, 1, 1, 0.5f});
        // The brightness of one half stands here and the coverage in the diffuse alpha above. An
        // effect that took its brightness from the diffuse colour alone would give 0x80.
        effect->SetColor("MaterialEmissive", {0.5f, 0.5f, 0.5f, 1});
        DevSetTexture(frame, 0);
        DrawWith(*effect, DrawQuad);
        EXPECT_PRED2(IsNearly, Read().At(16, 32), skin.left);
        EXPECT_PRED2(IsNearly, Read().At(48, 32), skin.right);
    }
}

TEST_F(Skins, DrawLinesAndTheCursorWithoutLight) {
    const TestTexture arrow(8, 1, {0xFF102030, 0x00FFFFFF});
    DevSetTexture(arrow, 0);
    DrawWith(*EffectHolder(LoadEffect("N5wCursor")), DrawQuad);
    EXPECT_EQ(Read().At(16, 32), 0x102030u);
    EXPECT_EQ(Read().At(48, 32), 0u);

    DrawWith(*EffectHolder(LoadEffect("N5wLines")), [] {
        Draw<LineVertex>(
            LineVertex::format,
            {{-1, 1, 0, 0x80FF0000}, {1, 1, 0, 0x80FF0000}, {-1, -1, 0, 0x80FF0000}, {1, -1, 0, 0x80FF0000}});
    });
    // Red with alpha 0x80 over black gives 0x80. The pixel lies on the right, where the cursor's
    // clear half left black; on the left 0x102030 would shine through.
    EXPECT_EQ(Read().At(48, 32), 0x800000u);
}
