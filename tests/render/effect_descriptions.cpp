/*
 * Tests the script language that describes effects, from single statements to whole techniques.
 * The fixture runs text on a script machine of its own; a statement outside an effect changes the
 * device at once, while a finished description becomes an effect that LoadEffect() finds by name.
 * Tests then read states, shader constants or the chosen technique back from the device and the
 * effect. Wrong text has to end in an exact message. Since effects outlive the run that made them,
 * tests that describe the same name repeatedly release them between cases.
 */
#include "engine/render/effect_script.h"
#include "engine/script/parser.h"
#include "engine/script/stdlib.h"
#include "engine/script/vm.h"
#include "platform/system.h"
#include "tests/support/drawing.h"

#include <bit>

namespace {

// Statements run as the description of an effect does.
class Descriptions : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        // Made here and not with the fixture, so that Drawing is set up first; TearDown() destroys
        // it before Drawing goes down.
        machine.emplace(N5cVM::Visibility::ThisThread);
        RegisterStdlib(*machine);
        previous = SetMessageBoxHook([](const auto&, const auto&, auto) { return IDOK; });
    }
    void TearDown() override {
        machine.reset();
        ReleaseAllEffects();
        SetMessageBoxHook(previous);
        Drawing::TearDown();
    }

    // The message of the error that ended it, or nothing.
    std::string Run(const std::string& text) {
        // A fresh object for each run. Many wrong cases stop between begin and end, and the next
        // one must not find that effect or technique still open.
        machine->GetGlobalTable().Member("d3d").Set(N5cHandle::New<N5xScript>());
        try {
            machine->RunString(text);
        } catch (const N5cException& error) {
            // Errors of running come back as they are and errors of parsing with a prefix, so a
            // test that expects the one can't be satisfied by the other.
            return error.what();
        } catch (const N5cParser::Exception& error) {
            return "syntax: " + error.message;
        }
        return {};
    }

    // An effect of one technique and one pass, and what it does then.
    static std::string Pass(const std::string& statements, const std::string& parameters = "") {
        return "d3d.effect.begin('Test', {" + parameters +
               "}); d3d.technique.begin('t'); d3d.pass.begin('p');" + statements +
               "; d3d.pass.end(); d3d.technique.end(); d3d.effect.end()";
    }

    static DWORD Bits(float number) { return std::bit_cast<DWORD>(number); }

    std::optional<N5cVM> machine;
    MessageBoxHook previous;
};

enum Kind { Render, Stage, Sampler };

// Index is the stage or the sampler and is ignored for render states. The value stays 0 if the
// device refuses the question.
DWORD ReadState(Kind kind, DWORD index, DWORD state) {
    DWORD value = 0;
    IDirect3DDevice9* device = DevGetDevice();
    kind == Render  ? device->GetRenderState(state, &value)
    : kind == Stage ? device->GetTextureStageState(index, state, &value)
                    : device->GetSamplerState(index, state, &value);
    return value;
}

} // namespace

TEST_F(Descriptions, ReadTheValuesOfStates) {
    // Names are taken in any case, and numbers are converted to suit the state: 128.7 is cut to
    // 128, -1 sets all 32 bits, 5 as a switch becomes 1, and 10 for the fog is stored as the bits
    // of a float. A colour of 0.5 becomes 127, and a missing alpha becomes 255. Arguments add up
    // from their parts: '-Texture.a' is 2 for the texture, 16 for the complement and 32 for the
    // alpha, together 50. Likewise 'count4Projected' is 4 + 256.
    const struct {
        const char* statement;
        Kind kind;
        // The value is what the device holds as a DWORD, so floats appear as their bits: -0.5 is
        // 0xBF000000.
        DWORD index, state, value;
    } cases[] = {
        {"d3d.CullMode = 'NONE'", Render, 0, D3DRS_CULLMODE, 1},
        {"d3d.AlphaRef = 128.7", Render, 0, D3DRS_ALPHAREF, 128},
        {"d3d.TextureFactor = 4294967295", Render, 0, D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
        {"d3d.TextureFactor = -1", Render, 0, D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
        {"d3d.TextureFactor = d3d.colorRGBX(1, 0.5, 0)", Render, 0, D3DRS_TEXTUREFACTOR, 0xFFFF7F00},
        {"d3d.TextureFactor = d3d.colorRGBX(0, 0, 1, 0.5)", Render, 0, D3DRS_TEXTUREFACTOR, 0x7F0000FF},
        {"d3d.FogStart = 10", Render, 0, D3DRS_FOGSTART, 0x41200000},
        {"d3d.ZEnable = 'usew'", Render, 0, D3DRS_ZENABLE, 2},
        {"d3d.ZEnable = 5", Render, 0, D3DRS_ZENABLE, 1},
        {"d3d.DestBlend = 'invSrcAlpha'", Render, 0, D3DRS_DESTBLEND, 6},
        {"d3d.StencilPass = 'IncrSat'", Render, 0, D3DRS_STENCILPASS, 4},
        {"d3d.Wrap15 = 'uv'", Render, 0, D3DRS_WRAP15, 3},
        {"d3d.Wrap0 = 3", Render, 0, D3DRS_WRAP0, 8},
        {"d3d.ColorWriteEnable = 'rgb'", Render, 0, D3DRS_COLORWRITEENABLE, 7},
        {"d3d.ColorWriteEnable = 15", Render, 0, D3DRS_COLORWRITEENABLE, 0},
        {"d3d.VertexBlend = '0weights'", Render, 0, D3DRS_VERTEXBLEND, 256},
        {"d3d.AddressU[2] = 'clamp'", Sampler, 2, D3DSAMP_ADDRESSU, 3},
        {"d3d.MinFilter[7] = 'Anisotropic'", Sampler, 7, D3DSAMP_MINFILTER, 3},
        {"d3d.MipMapLodBias[0] = -0.5", Sampler, 0, D3DSAMP_MIPMAPLODBIAS, 0xBF000000},
        {"d3d.ColorOp[1] = 'modulate2X'", Stage, 1, D3DTSS_COLOROP, 5},
        {"d3d.ColorArg1[0] = '-Diffuse.A'", Stage, 0, D3DTSS_COLORARG1, 48},
        {"d3d.ColorArg1[0] = '-Texture.a'", Stage, 0, D3DTSS_COLORARG1, 50},
        {"d3d.ColorArg2[0] = 'tfactor.a'", Stage, 0, D3DTSS_COLORARG2, 35},
        {"d3d.ColorArg2[0] = 'Textures'", Stage, 0, D3DTSS_COLORARG2, 2},
        {"d3d.TexCoordIndex[1] = 1", Stage, 1, D3DTSS_TEXCOORDINDEX, 1},
        {"d3d.TexCoordIndex[1] = 'CameraSpaceReflectionVector1'", Stage, 1, D3DTSS_TEXCOORDINDEX, 0x30001},
        {"d3d.TextureTransformFlags[0] = 'count4Projected'", Stage, 0, D3DTSS_TEXTURETRANSFORMFLAGS, 260},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.statement);
        EXPECT_EQ(Run(std::string(c.statement) + ";"), "");
        // No effect is open, so the statement has already reached the device and can be read back
        // without drawing.
        EXPECT_EQ(ReadState(c.kind, c.index, c.state), c.value);
    }
}

TEST_F(Descriptions, SayWhatIsWrong) {
    const char* const outside = "variable parameters are allowed inside effect definitions only";
    // The cases go from calls in the wrong order, through values that a state doesn't know, to
    // parameters. A name in parentheses, such as '(ref)', refers to a parameter of the open
    // effect, so it fails outside of one, when the effect doesn't declare it, and when its type
    // doesn't suit the state. Indices have limits too: texture stage 8 and vertex constant 256 are
    // refused.
    const struct {
        std::string text;
        const char* message;
    } cases[] = {
        {"x = d3d.CullMode", "invalid index operation"},
        {"d3d.cullmode = 'none'", "invalid index operation"},
        {"d3d.effect = 1", "invalid assignment"},
        {"d3d.effect.finish()", "invalid effect member"},
        {"d3d.effect.begin()", "invalid parameter count for effect.begin"},
        {"d3d.effect.begin('A'); d3d.effect.begin('B')", "call to effect.begin without effect.end"},
        {"d3d.technique.begin('t')", "call to technique.begin without effect.begin"},
        {"d3d.pass.begin('p')", "call to pass.begin without technique.begin"},
        {"d3d.colorRGBX(1, 1)", "invalid parameter count for d3d.colorRGBX"},
        {"d3d.effect.begin('A'); d3d.technique.begin('t', { 'UseOn' => { { 'x' => 1 } } })",
         "invalid UseOn member"},
        {"d3d.effect.begin('A'); d3d.technique.begin('t'); d3d.restore.begin(); d3d.restore.end();"
         "d3d.restore.begin()",
         "the technique already has a restore pass"},

        {"d3d.ColorOp[0] = 4", "invalid texture operation"},
        {"d3d.ColorOp[8] = 'Add'", "invalid index operation"},
        {"d3d.ColorOp = 'Add'", "invalid assignment"},
        {"d3d.SrcBlend = 'BlendFactor'", "invalid blend"},
        {"d3d.AddressU[0] = 'Repeat'", "invalid texture wraping mode"},
        {"d3d.TextureTransformFlags[0] = 'ProjectedCount4'", "invalid texture transform flags"},
        {"d3d.AlphaRef = '(ref)'", outside},
        {Pass("d3d.AlphaRef = '(ref)'", "'ref' => 'float'"), "invalid parameter type for render state"},
        {Pass("d3d.AlphaRef = '(other)'", "'ref' => 'dword'"), "unknown parameter name"},

        {"d3d.Texture[0] = '(map)'", outside},
        {Pass("d3d.Texture[0] = 'map'"), "texture accepts variable parameters only"},
        {Pass("d3d.Texture[0] = '(map)'", "'map' => 'float'"), "invalid parameter type for texture"},
        {Pass("d3d.TextureTransform = '(m)'", "'m' => 'matrix'"), "TextureTransform index needed"},
        {Pass("d3d.TextureTransform[1] = '(m)'", "'m' => 'float'"), "invalid parameter type for transform"},
        {"d3d.MaterialPower = 1", "material and light are accessible inside effect definition only"},
        {Pass("d3d.MaterialDiffuse = 1"), "material chanel expected"},
        {Pass("d3d.MaterialDiffuse.red = 1"), "invalid index operation"},
        {Pass("d3d.MaterialPower.r = 1"), "invalid assignment"},
        {"d3d.PixelShader = 0", "PixelShader can be used inside effect declaration only"},
        {Pass("d3d.VertexShaderConstant[4] = 1"), "invalid assignment"},
        {Pass("d3d.VertexShaderConstant[256] = { 1 }"), "invalid index operation"},
        {Pass("d3d.VertexShaderConstant[4][0] = '(x)'"), "unknown parameter"},
        {"d3d.FVF = {}", "FVF can be used inside effect declaration only"},
        {"d3d.effect.begin('A'); d3d.FVF = { { 0, 0, 'Float5', 'Default', 'Position', 0 } }",
         "invalid FVF type"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        // The whole message is compared, so its wording and spelling have to match the engine's to
        // the letter.
        EXPECT_EQ(Run(c.text + ";"), c.message);
    }
}

TEST_F(Descriptions, PutUsualStatesBackAtTheEnd) {
    struct State {
        Kind kind;
        // What the device should hold while the pass is active, and what End() should leave when
        // the usual states are put back.
        DWORD index, state, during, after;
    };
    const std::string set =
        "d3d.ZEnable = false; d3d.CullMode = 'ccw'; d3d.AlphaRef = '(ref)'; d3d.FogEnable = 1;"
        "d3d.ColorOp[0] = 'Add'; d3d.ColorArg1[1] = 'TFactor'; d3d.ColorOp[1] = 'Add';"
        "d3d.AddressU[3] = 'Clamp';";
    // Not everything returns: fog stays as the pass left it, and so does the argument of stage 1,
    // whose operation is disabled anyway. Stage 0 goes back to modulating, but the stage after it
    // is switched off.
    const State states[] = {
        {Render, 0, D3DRS_ZENABLE, 0, 1},
        {Render, 0, D3DRS_CULLMODE, 3, 2},
        {Render, 0, D3DRS_ALPHAREF, 77, 0},
        {Render, 0, D3DRS_FOGENABLE, 1, 1}, // the scene's
        {Stage, 0, D3DTSS_COLOROP, D3DTOP_ADD, D3DTOP_MODULATE},
        {Stage, 1, D3DTSS_COLOROP, D3DTOP_ADD, D3DTOP_DISABLE},
        {Stage, 1, D3DTSS_COLORARG1, D3DTA_TFACTOR, D3DTA_TFACTOR},
        {Sampler, 3, D3DSAMP_ADDRESSU, 3, 1},
    };
    // A restore pass stands in for all that, unless it is switched off.
    const struct {
        const char* restore;
        bool usual;
    } cases[] = {{"", true},
                 {"d3d.restore.begin(); d3d.LastPixel = 0; d3d.restore.end();", false},
                 {"d3d.restore.begin(1); d3d.LastPixel = 0; d3d.restore.end();", true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.restore);
        // Set anew for each case, because a restore pass that ran in an earlier one has left 0
        // here.
        DevGetDevice()->SetRenderState(D3DRS_LASTPIXEL, 1);
        ASSERT_EQ(Run("d3d.effect.begin('Test', { 'ref' => 'dword' }); d3d.technique.begin('t');"
                      "d3d.pass.begin('p');" +
                      set + "d3d.pass.end();" + c.restore + "d3d.technique.end(); d3d.effect.end();"),
                  "");
        // The description said 'Test': names of effects ignore case, unlike those of techniques
        // and parameters.
        const EffectHolder effect(LoadEffect("test"));
        effect->SetDword("ref", 77);
        ASSERT_EQ(effect->Begin(), 1u);
        EXPECT_TRUE(effect->Pass(0));
        // There is no second pass. Asking for it must fail and leave the states of the first in
        // place, which the loop below reads.
        EXPECT_FALSE(effect->Pass(1));
        for (const State& s : states)
            EXPECT_EQ(ReadState(s.kind, s.index, s.state), s.during) << s.state;
        effect->End();
        for (const State& s : states)
            EXPECT_EQ(ReadState(s.kind, s.index, s.state), c.usual ? s.after : s.during) << s.state;
        // Shows whether the restore pass ran: it would set 0, and where the usual states are
        // restored instead the 1 remains.
        EXPECT_EQ(ReadState(Render, 0, D3DRS_LASTPIXEL), c.usual);
        // Otherwise the next case could be given this effect instead of its own. The holder still
        // lives here and lets go afterwards.
        ReleaseAllEffects();
    }
}

TEST_F(Descriptions, ChooseTheFirstTechniqueThatTheCardCanDraw) {
    DWORD vendor = 0;
    DevGetAdapterId(&vendor, nullptr);
    // Built from the number of the card that runs the test, so the conditions match or miss on any
    // machine.
    const std::string thisCard = "{ { 'VendorId' => " + std::to_string(vendor) + " } }";
    const std::string otherCards = "{ 'RADEON', { 'VendorId' => " + std::to_string(vendor + 1) + " } }";
    const std::string impossible = "d3d.MipFilter[0] = 'Anisotropic'";
    const struct {
        std::string conditions, pass;
        // Index of the technique expected: 0 for the first, 1 for the second, whose empty pass
        // suits any card.
        int chosen; // before a technique that always works
    } cases[] = {
        {"", "d3d.CullMode = 'cw'", 0},
        {"", impossible, 1},
        {"", "d3d.MipFilter[0] = '(filter)'", 0}, // nobody knows yet what it will be
        {"", "d3d.PixelShader = 'ps_1_1 nonsense'", 1},
        {"'FailOn' => " + thisCard, "d3d.CullMode = 'cw'", 1},
        {"'FailOn' => " + otherCards, "d3d.CullMode = 'cw'", 0},
        {"'UseOn' => " + thisCard, impossible, 0},
        {"'UseOn' => " + otherCards, impossible, 1},
        {"'UseOn' => " + thisCard + ", 'FailOn' => " + thisCard, "d3d.CullMode = 'cw'", 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.conditions + " " + c.pass);
        ASSERT_EQ(Run("d3d.effect.begin('Test', { 'filter' => 'dword' }); d3d.technique.begin('first', {" +
                      c.conditions + "}); d3d.pass.begin('p');" + c.pass +
                      "; d3d.pass.end(); d3d.technique.end(); d3d.technique.begin('second');"
                      "d3d.pass.begin('p'); d3d.pass.end(); d3d.technique.end(); d3d.effect.end();"),
                  "");
        const EffectHolder effect(LoadEffect("Test"));
        EXPECT_EQ(int(effect->GetCurrentTechnique()), c.chosen);
        EXPECT_TRUE(effect->SetTechniqueByName("second"));
        EXPECT_EQ(int(effect->GetCurrentTechnique()), 1);
        // Names of techniques are compared with their case, and 2 is one past the last index. Both
        // calls have to fail.
        EXPECT_FALSE(effect->SetTechniqueByName("Second"));
        EXPECT_FALSE(effect->SetTechnique(2));
        ReleaseAllEffects();
    }
}

// Constants reach the shaders from numbers and from parameters of every kind.
TEST_F(Descriptions, GiveConstantsToShaders) {
    ASSERT_EQ(Run(Pass("d3d.VertexShader = 'vs_1_1\ndcl_position v0\nmov oPos, v0';"
                       "d3d.VertexShaderConstant[0] = '(row)';"
                       "d3d.VertexShaderConstant[1] = { 1, '(part)' };"
                       "d3d.VertexShaderConstant[3] = '(place)';"
                       "d3d.VertexShaderConstant[4][2] = 1.5;"
                       "d3d.VertexShaderConstant[4][3] = '(part)'",
                       "'row' => 'float4', 'part' => 'float', 'place' => 'float4', 'matrix' => 'matrix'") +
                  ";"),
              "");
    const EffectHolder effect(LoadEffect("Test"));
    const float before[4] = {9, 9, 9, 9};
    // No statement mentions register 2, so these nines must survive the pass. They would reveal
    // constants written as one block across the gap.
    DevSetVertexShaderConstants(2, before, 1);
    effect->SetVector("row", {1, 2, 3, 4});
    effect->SetFloat("part", 5);
    effect->SetVector3("place", {6, 7, 8}, 0.5f);
    // The parameter is called 'row', and the case of the letters counts here.
    EXPECT_FALSE(effect->IsParameterValid(effect->GetParameterByName("Row")));
    effect->Begin();
    effect->Pass(0);
    // One row for each register from 0 to 4. The table { 1, '(part)' } is filled up with zeros,
    // giving 1, 5, 0, 0. Register 3 ends in 1, not in the 0.5 handed to SetVector3(). Register 4
    // is set by single components, so the two that are not named are 0.
    const float expected[5][4] = {{1, 2, 3, 4}, {1, 5, 0, 0}, {9, 9, 9, 9}, {6, 7, 8, 1}, {0, 0, 1.5f, 5}};
    float registers[5][4];
    // Read before End(), while the constants of the pass are in force.
    DevGetDevice()->GetVertexShaderConstantF(0, registers[0], 5);
    for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 4; ++j)
            EXPECT_EQ(registers[i][j], expected[i][j]) << i << "." << j;
    effect->End();
}

TEST_F(Descriptions, OfTheManualWork) {
    const std::string page = ReadWholeText(TEST_DATA "/../../docs/shaders.md").value_or("");
    // Skips the six characters of the opening fence and takes the text up to the next fence. The
    // first such example in the manual is therefore part of this test: it must run without error
    // and describe an effect Glow with one pass.
    const std::size_t begin = page.find("```ef\n") + 6;
    ASSERT_EQ(Run(page.substr(begin, page.find("```", begin) - begin)), "");
    EXPECT_EQ(EffectHolder(LoadEffect("Glow"))->Begin(), 1u);
}
